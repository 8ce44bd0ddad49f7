/*
 * Edits one table row, under a record lock unless the row is new. open() locks the row, reads it,
 * then fills forms and pages; save() in TabWindow ends in store(), which writes the row between
 * saving() and saved() and hands the latter the transaction. An empty id stands for a new row
 * throughout.
 */
#include "profile/profilewindow.h"
#include "commkit/buttons.h"
#include "commkit/guard.h"
#include "commkit/modulepage.h"

#include <QPushButton>
#include <QTabWidget>

namespace {
const Texts words("profile.lng");
}

ProfileWindow::ProfileWindow(const ProfileSpec &spec)
    : TabWindow(spec.form, "TbPgCMPY", "ToolButtonSaveC", "ToolButtonClose"), m_spec(spec)
{
    m_another = addButton(m_buttons, "ToolButtonSaveN");
    connect(m_another, &QPushButton::clicked, this, [this] {
        if (save())
            guarded([this] { open({}); });
    });
}

void ProfileWindow::open(const QString &id)
{
    m_id = id;
    // Lets go of the former row's lock before another is taken. Without a lock isReadOnly() is
    // false, as a new profile needs.
    m_lock.reset();
    if (!isNew()) {
        const Where row = Where().is(m_spec.key, id);
        m_lock.emplace(m_spec.table, row);
        m_row.open(m_spec.table, row);
        if (m_row.isEmpty())
            throw words.error("MSG_PROFILE_GONE", id);
    } else {
        // No row meets 1 = 0, so this opens an empty set with the table's columns, to append to.
        m_row.open(m_spec.table, Where().raw("1 = 0"));
        m_row.append(newRow());
    }
    loaded();
    for (ModulePage *page : std::as_const(m_pages)) {
        page->open(id);
        page->setEnabled(!isReadOnly());
    }
    for (Form *form : std::as_const(m_forms))
        form->setReadOnly(isReadOnly());
    applyReadOnly(isReadOnly());
    m_tabs->setCurrentIndex(0);
    setChanged(false);
    m_forms.first()->focusFirst();
    if (isReadOnly())
        MessageDlgC(words("MSG_PROFILE_LOCKED", m_lock->holder()), mtWarning);
}

void ProfileWindow::setChanged(bool changed)
{
    TabWindow::setChanged(changed);
    m_another->setEnabled(changed);
}

QString ProfileWindow::id() const
{
    return m_row.text(m_spec.key).trimmed();
}

void ProfileWindow::store(Transaction &t)
{
    m_row.setText(m_spec.key, id());
    saving();
    m_row.updateBatch();
    saved(t);
}
