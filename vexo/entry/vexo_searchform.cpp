/*
 * Builds the panel that searches one type of message, and writes the list that was found to a text
 * file. The panel merely reports that an export is wanted, through exportAsked, and leaves the
 * work to whoever listens. exportList makes the folder, proposes a free name, asks for the file
 * and tells the outcome, while ExportSearchResult does the writing and throws when that fails.
 */
#include "vexo/entry/vexo_searchform.h"
#include "commkit/CustDialogs.h"
#include "commkit/filedialog.h"
#include "commkit/progress.h"
#include "platform/ui/tabletext.h"
#include "vexo/entry/messagegrid.h"

#include <QApplication>
#include <QFile>
#include <QPushButton>
#include <QStringEncoder>
#include <numeric>

QPointer<TdckfrmSearch> dckfrmSearch;

namespace {

const Texts texts("vexo_searchform.lng");

// The first name of today that is free: CM2026122301.csv
QString freeName(const QString &messageType)
{
    const QString stem = messageType.mid(2, 2) + QDate::currentDate().toString("yyyyMMdd");
    // The counter is hexadecimal and at least two digits wide: 09 is followed by 0A, and FF by
    // 100.
    for (int n = 1;; ++n)
        if (const QString name = stem + QString::number(n, 16).toUpper().rightJustified(2, '0') + ".csv";
            !QFile::exists(ExportPath + name))
            return name;
}

}

TdckfrmSearch::TdckfrmSearch(const QString &messageType, QWidget *parent)
    : MessageSearchBox(messageType.mid(2, 2), Lists, parent), m_type(messageType)
{
    setObjectName("dckfrmSearch");
    if (messageType == "EMCM01")
        connect(addButton("btbtnExport", texts("CAP_EXPORT")), &QPushButton::clicked, this, &TdckfrmSearch::exportAsked);
    addClose("spdbtnClose");
}

void ExportSearchResult(const MessageGrid &grid, const QString &file)
{
    // A character code: 9 gives tabs; zero, or text that is no number, gives commas.
    const int code = Host::instance().data->parameter("EXPORT_OPTION", "CSV_DELIMITER").toInt();
    const int count = grid.list().rowCount();
    Progress progress(texts("CAP_SAVING"), count, Progress::Unstoppable);
    QString text;
    int done = 0;
    // Tested at the end, so that an empty list still gets one pass and with it the titles, which
    // go with the first part alone. 2500 rows are taken as 1000, 1000 and 500.
    do {
        QList<int> rows(qMin(1000, count - done));
        std::iota(rows.begin(), rows.end(), done);
        text += tableText(grid, rows, code > 0 ? QChar(code) : QChar(','), done == 0);
        done += int(rows.size());
        progress.reach(done);
    } while (done < count);
    QStringEncoder encode(QStringConverter::Utf16LE, QStringConverter::Flag::WriteBom);
    if (const QString failure = saveFile(file, encode(QString(text).replace('\n', "\r\n"))); !failure.isEmpty())
        throw Error(failure);
}

void exportList(const MessageGrid &grid, QWidget *owner)
{
    const QString &type = grid.list().messageType();
    makeFolder(ExportPath);
    const QString file = askForNewFile(owner, texts("CAP_EXPORT_DLG", aVexo_common->GetMsgName(type)), ExportPath, freeName(type),
        texts("CAP_CSV_FILES") + " (*.csv)");
    if (file.isEmpty())
        return;
    QApplication::setOverrideCursor(Qt::WaitCursor);
    // Kept until the waiting cursor is gone, so that the message box appears with the normal one.
    QString failure;
    try {
        ExportSearchResult(grid, file);
    } catch (const Error &error) {
        failure = error.text();
    }
    QApplication::restoreOverrideCursor();
    if (failure.isEmpty())
        MessageDlgC(texts("MSG_EXPORT_COMPLETE", file), mtInformation);
    else
        MessageDlgC(texts("MSG_EXPORT_FAIL", file, failure), mtError);
}
