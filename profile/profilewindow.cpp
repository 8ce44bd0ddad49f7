#include "profile/profilewindow.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "commkit/modulepage.h"
#include "platform/ui/passwordedit.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {
const Texts words("profile.lng");
}

void requireRight(GeneralRight right)
{
    if (!Host::instance().data->generalAccessAllowed(right))
        throw Error(words("ERR_NOT_ALLOWED"));
}

ProfileWindow::ProfileWindow(const ProfileSpec &spec)
    : QDialog(Host::instance().explorer ? Host::instance().explorer->window() : nullptr), m_texts(spec.texts), m_spec(spec)
{
    setObjectName(spec.form);
    setProperty(importGoesOn, true);
    auto *layout = new QVBoxLayout(this);
    m_tabs = new QTabWidget;
    m_tabs->setObjectName("TbPgCMPY");
    layout->addWidget(m_tabs);
    m_buttons = okAndCancel(this, "ToolButtonSaveC", "ToolButtonClose");
    m_another = addButton(m_buttons, "ToolButtonSaveN");
    connect(m_another, &QPushButton::clicked, this, [this] {
        if (save())
            guarded([this] { open({}); });
    });
    layout->addWidget(m_buttons);
    setMinimumWidth(680);
}

Form *ProfileWindow::addTab(const char *name, std::span<const FieldSpec> fields, CodeLists lists)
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

void ProfileWindow::addPages(const char *window)
{
    m_pages = ::addPages(window, m_tabs);
    for (ModulePage *page : std::as_const(m_pages))
        connect(page, &ModulePage::changed, this, [this] { setChanged(); });
}

void ProfileWindow::open(const QString &id)
{
    m_id = id;
    m_lock.reset();
    if (!isNew()) {
        const Where row = Where().is(m_spec.key, id);
        m_lock.emplace(m_spec.table, row);
        m_row.open(m_spec.table, row);
        if (m_row.isEmpty())
            throw Error(words("MSG_PROFILE_GONE", id));
    } else {
        m_row.open(m_spec.table, Where().raw("1 = 0"));
        m_row.append(newRow());
    }
    loaded();
    for (ModulePage *page : std::as_const(m_pages))
        page->open(id);
    for (Form *form : std::as_const(m_forms))
        form->setReadOnly(isReadOnly());
    for (ModulePage *page : std::as_const(m_pages))
        page->setEnabled(!isReadOnly());
    applyReadOnly(isReadOnly());
    m_tabs->setCurrentIndex(0);
    setChanged(false);
    m_forms.first()->focusFirst();
    if (isReadOnly())
        MessageDlgC(words("MSG_PROFILE_LOCKED", m_lock->holder()), mtWarning);
}

void ProfileWindow::setChanged(bool changed)
{
    m_changed = changed;
    okButton(m_buttons)->setEnabled(changed);
    m_another->setEnabled(changed);
    arrange();
}

QString ProfileWindow::text(const QString &control) const
{
    for (const Form *form : m_forms)
        if (form->control(control))
            return form->text(control).trimmed();
    return {};
}

bool ProfileWindow::filled(const char *control) const
{
    for (const Form *form : m_forms)
        if (const auto *password = dynamic_cast<PasswordEdit *>(form->control(control)))
            return password->isFilled();
    return !text(control).isEmpty();
}

bool ProfileWindow::save()
{
    QString id;
    try {
        for (Form *form : std::as_const(m_forms))
            form->flush();
        for (ModulePage *page : std::as_const(m_pages))
            page->validate();
        if (!check())
            return false;
        id = m_row.text(m_spec.key).trimmed();
        m_row.setText(m_spec.key, id);
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return false;
    }
    const bool done = action({}, logEntry(id), [&](Transaction &t) {
        saving(id);
        m_row.updateBatch();
        saved(id, t);
        for (ModulePage *page : std::as_const(m_pages))
            page->save(id);
    });
    if (done)
        setChanged(false);
    return done;
}

void ProfileWindow::accept()
{
    if (save())
        QDialog::accept();
}

void ProfileWindow::reject()
{
    if (!m_changed || MessageDlgC(words("MSG_PROFILE_MODIFIED"), mtConfirmation, mbYesNo) == mrYes)
        QDialog::reject();
}

void show(ProfileWindow &&window)
{
    const QString language = gsUserLang;
    window.exec();
    const Host &host = Host::instance();
    if (host.folders)
        host.folders->refresh();
    if (host.explorer && language != gsUserLang)
        host.explorer->languageChanged();
}
