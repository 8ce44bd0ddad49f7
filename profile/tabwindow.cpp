#include "profile/tabwindow.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/modulepage.h"
#include "platform/ui/passwordedit.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QRegularExpression>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {
const Texts words("profile.lng");
}

QString portFault(const QString &port)
{
    static const QRegularExpression digits("\\A\\d{1,9}\\z");
    if (!digits.match(port).hasMatch())
        return words("ERR_PORT_NOT_INT");
    return port.toInt() > 65535 ? words("ERR_PORT_INVALID") : QString();
}

TabWindow::TabWindow(const char *form, const char *tabs, const char *ok, const char *cancel)
    : QDialog(Host::instance().explorer ? Host::instance().explorer->window() : nullptr)
{
    setObjectName(form);
    auto *layout = new QVBoxLayout(this);
    m_tabs = named(tabs, new QTabWidget);
    m_tabs->setUsesScrollButtons(false); // all are seen
    layout->addWidget(m_tabs);
    m_buttons = okAndCancel(this, ok, cancel);
    layout->addWidget(m_buttons);
    m_buttons->setMinimumWidth(48 * fontMetrics().height()); // the tabs may need more
}

Form *TabWindow::addTab(const char *name, std::span<const FieldSpec> fields, CodeLists lists)
{
    auto *sheet = named(name, new QWidget);
    m_tabs->addTab(sheet, QString());
    auto *form = new Form(sheet, m_row, fields, std::move(lists));
    static_cast<QVBoxLayout *>(sheet->layout())->addStretch();
    connect(form, &Form::edited, this, [this](const QString &control) {
        edited(control);
        setChanged();
    });
    m_forms << form;
    return form;
}

void TabWindow::addPages(const char *window)
{
    m_pages = ::addPages(window, m_tabs);
    for (ModulePage *page : std::as_const(m_pages))
        connect(page, &ModulePage::changed, this, [this] { setChanged(); });
    orderTabs(this);
}

void TabWindow::setChanged(bool changed)
{
    m_changed = changed;
    okButton(m_buttons)->setEnabled(changed);
    arrange();
}

QString TabWindow::text(const QString &control) const
{
    for (const Form *form : m_forms)
        if (form->control(control))
            return form->text(control).trimmed();
    return {};
}

bool TabWindow::filled(const char *control) const
{
    for (const Form *form : m_forms)
        if (const auto *password = dynamic_cast<PasswordEdit *>(form->control(control)))
            return password->isFilled();
    return !text(control).isEmpty();
}

bool TabWindow::save()
{
    try {
        for (Form *form : std::as_const(m_forms))
            form->flush();
        for (ModulePage *page : std::as_const(m_pages))
            page->validate();
        if (!check())
            return false;
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return false;
    }
    const bool done = action({}, logEntry(), [&](Transaction &t) {
        if (const auto needed = right()) // it may have been withdrawn while the window was open
            requireRight(*needed);
        store(t);
        for (ModulePage *page : std::as_const(m_pages))
            page->save(id());
    });
    if (done)
        setChanged(false);
    return done;
}

void TabWindow::accept()
{
    if (save())
        QDialog::accept();
}

void TabWindow::reject()
{
    if (!m_changed || MessageDlgC(words("MSG_PROFILE_MODIFIED"), mtConfirmation, mbYesNo, this) == mrYes)
        QDialog::reject();
}

void TabWindow::showEvent(QShowEvent *event)
{
    QDialog::showEvent(event);
    if (event->spontaneous()) // a message box that is open keeps its default button
        return;
    for (QPushButton *button : findChildren<QPushButton *>()) { // none looks as if Enter in a field pressed it
        button->setDefault(false);
        button->setAutoDefault(false);
    }
}

// Enter presses a button that has the focus. In a field it goes on to the next one, past all buttons: whatever is entered is
// saved only when the user says so.
void TabWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return QDialog::keyPressEvent(event);
    const auto button = [this] {
        auto *focused = qobject_cast<QAbstractButton *>(focusWidget());
        return qobject_cast<QCheckBox *>(focused) ? nullptr : focused;
    };
    if (button())
        return button()->click();
    setAttribute(Qt::WA_KeyboardFocusChange); // as Tab does: else a check box doesn't show that it has the focus
    QSet<QWidget *> passed; // there may be nothing else
    do {
        passed << focusWidget();
        focusNextChild();
    } while (button() && !passed.contains(focusWidget()));
}

void show(TabWindow &&window)
{
    const QString language = gsUserLang;
    window.exec();
    const Host &host = Host::instance();
    if (host.folders)
        host.folders->refresh();
    if (host.explorer && language != gsUserLang)
        host.explorer->languageChanged();
}
