#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "platform/service/host.h"
#include "vexo/transfer/importqueue.h"

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QTime>
#include <QTimer>
#include <QVBoxLayout>

namespace {

// Where the user answers or chooses something. What came up over it would seem to have the keyboard.
bool isDialogOpen()
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    return QApplication::activeModalWidget() || QApplication::activePopupWidget()
        || std::any_of(windows.begin(), windows.end(),
            [](const QWidget *window) { return window->isVisible() && qobject_cast<const TPopForm *>(window); });
}

// One window for all that went wrong. Nobody has asked for it, so it leaves the keyboard where it is.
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
    void comeUp()
    {
        if (isDialogOpen())
            return QTimer::singleShot(300, this, &ImportFailures::comeUp);
        show();
        raise();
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
    window->comeUp();
}
