#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "platform/service/host.h"
#include "vexo/transfer/importqueue.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QTime>
#include <QVBoxLayout>

namespace {

// One window for all that went wrong. Nobody has asked for it, so it waits for nobody and leaves the keyboard where it is.
class ImportFailures : public QDialog
{
public:
    explicit ImportFailures(QWidget *parent) : QDialog(parent), m_list(named("memFailures", new QPlainTextEdit))
    {
        setObjectName("frmImportFailures");
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_ShowWithoutActivating);
        m_list->setReadOnly(true);
        auto *buttons = new QDialogButtonBox;
        connect(named("btnClose", buttons->addButton("", QDialogButtonBox::RejectRole)), &QPushButton::clicked, this,
            &QDialog::close);
        auto *layout = new QVBoxLayout(this);
        layout->addWidget(m_list);
        layout->addWidget(buttons);
        applyCaptions(this);
        resize(60 * fontMetrics().height() / 2, 16 * fontMetrics().height());
    }
    void add(const QString &text) // the latest at the top
    {
        QTextCursor(m_list->document()).insertText(QTime::currentTime().toString("HH:mm") + "  " + text + "\n\n");
    }

private:
    QPlainTextEdit *m_list;
};

}

void showImportFailure(const QString &text)
{
    static QPointer<ImportFailures> window;
    if (messageResponder) { // there is no screen
        MessageDlgC(text, mtError);
        return;
    }
    if (!window)
        window = new ImportFailures(Host::instance().explorer ? Host::instance().explorer->window() : nullptr);
    window->add(QString(text).replace("\n\r", "\n"));
    window->show();
    window->raise();
}
