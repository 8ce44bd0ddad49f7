/*
 * Adds or edits a row of a flat list, and when adding can also copy company profiles into it; the
 * list's spec supplies table, fields, key and texts. The constructor builds the form, then opens
 * the existing row or lets startRow append a blank one. accept and addAnother both go through
 * save, which checks keys and writes the row and the companies in one transaction. m_row, m_new
 * and m_originalKey belong together: they decide whether a key is checked and a rename reported.
 */
#include "vexo/dialogs/entrydialog.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "vexo/dialogs/profilepicker.h"
#include "vexo_comm/vexo_common.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

EntryDialog::EntryDialog(const DialogContext &context, EntryList list, Mode mode, const QString &key)
    : QDialog(context.owner), m_context(context), m_spec(entryListSpec(list)), m_texts(m_spec.unit), m_mode(mode)
{
    setObjectName(m_spec.form);
    build();
    applyCaptions(this);
    for (const char *control : m_spec.mandatory)
        m_form->setMandatory(control, true);
    // Connected before the row is opened below, so the rules already run on the first load.
    if (m_spec.applyRules) {
        connect(m_form, &Form::loaded, this, [this] { m_spec.applyRules(*m_form); });
        connect(m_form, &Form::edited, this, [this] { m_spec.applyRules(*m_form); });
    }
    if (mode == Mode::Edit) {
        m_row.open(m_context.table(m_spec.table), m_context.message.where().is(m_spec.key, key));
        m_originalKey = m_row.text(m_spec.key);
        m_new = false;
    } else {
        startRow();
    }
    m_form->setReadOnly(context.readOnly);
    m_more->setEnabled(!context.readOnly);
    focusFirst();
    if (QWidget *found = context.markFinding(*m_form, m_spec.form))
        found->setFocus();
}

void EntryDialog::build()
{
    auto *layout = new QVBoxLayout(this);
    m_entryPage = new QWidget;
    m_entryPage->setObjectName(m_spec.entryPage);
    m_form = new Form(m_entryPage, m_row, m_spec.fields);
    static_cast<QVBoxLayout *>(m_entryPage->layout())->addStretch();

    QDialogButtonBox *buttons = okAndCancel(this);
    m_ok = okButton(buttons);
    m_more = addButton(buttons, "btbtnMore");
    connect(m_more, &QPushButton::clicked, this, &EntryDialog::addAnother);

    // Without a role, or when editing, there are no tabs; m_tabs and m_profiles then have to be
    // null, which the other methods test for.
    if (!*m_spec.role || m_mode == Mode::Edit) {
        layout->addWidget(m_entryPage);
    } else {
        m_tabs = new QTabWidget;
        m_tabs->setObjectName(m_spec.tabs);
        layout->addWidget(m_tabs);
        m_tabs->addTab(m_entryPage, QString());
        m_profiles = new ProfilePicker;
        m_profiles->setObjectName(m_spec.profilePage);
        m_tabs->addTab(m_profiles, QString());
        // Connected once both tabs are in, as adding the first one already emits currentChanged.
        // With ProfilesOnly the switch further down does run it, which hides m_more.
        connect(m_tabs, &QTabWidget::currentChanged, this, [this] {
            m_more->setVisible(m_tabs->currentWidget() == m_entryPage);
            focusFirst();
        });
        // A company whose name is listed already isn't offered again.
        const Table &table = Catalogue::instance().table(m_context.table(m_spec.table));
        QStringList known;
        for (const Row row : selectRows(table.name, m_context.message.where()))
            known << row.text(m_spec.known);
        // profileText gets the target table and column here as in copyProfile, so the name is
        // compared in the form a copy would have.
        QList<Row> companies;
        for (const Row company : selectRows("CMPY", companiesOf(m_spec.role), "NAME, SID"))
            if (!known.contains(profileText(company, "NAME", table, m_spec.known)))
                companies << company;
        m_profiles->offer(companies);
        if (m_mode == Mode::ProfilesOnly) {
            m_tabs->setCurrentWidget(m_profiles);
            m_tabs->setTabVisible(0, false);
        }
    }
    layout->addWidget(buttons);
    setMinimumWidth(fontMetrics().averageCharWidth() * 86);
}

void EntryDialog::startRow()
{
    m_row.open(m_context.table(m_spec.table), Where().raw("1 = 0"));
    m_row.append({{m_row.table()->messageKey(), m_context.message.values.first()}});
    m_new = true;
}

void EntryDialog::focusFirst()
{
    if (m_tabs && m_tabs->currentWidget() == m_profiles)
        m_profiles->setFocus();
    else if (m_context.readOnly)
        m_ok->setFocus();
    else
        m_form->control(m_spec.keyControl)->setFocus();
}

void EntryDialog::log(const QString &action, const QString &key, const QString &failure) const
{
    // An empty failure means success, so a failed action has to come with a text.
    const bool success = failure.isEmpty();
    const QVariantList words = logWords(m_context.message);
    QString text;
    if (m_spec.namesMessage) {
        text = m_texts.in(gsSysLang, QString(success ? "SYS_SUCCESS" : "SYS_FAIL") + editorTexts(m_context.message).log,
            success ? QVariantList {action, key} + words : QVariantList {action} + words + QVariantList {failure});
    } else {
        text = aVexo_common->SetSysLogDesc(
            success ? m_texts.log("SYS_ACTION_SUCCESS", action, key) : m_texts.log("SYS_ACTION_FAIL", action),
            words.value(0).toString(), words.value(1).toString(), words.value(2).toString(), failure);
    }
    Host::instance().data->log(text, "VEXO", "OPERATION", success);
}

bool EntryDialog::isBlankRow() const
{
    return std::all_of(
        m_spec.fields.begin(), m_spec.fields.end(), [this](const FieldSpec &field) { return isBlank(m_row.text(field.column)); });
}

void EntryDialog::checkNew(const QString &key) const
{
    if (countRows(m_context.table(m_spec.table), m_context.message.where().is(m_spec.key, key)))
        throw m_texts.error(m_spec.exists, key);
}

QString EntryDialog::copyProfile(const QString &company) const
{
    const Row profile = selectRow("CMPY", {{"SID", company}});
    // The order counts: entry 0 is the message's key and entry 1 the first pair of m_spec.profile,
    // which therefore has to be the list's own key.
    Fields fields {{m_row.table()->messageKey(), m_context.message.values.first()}};
    for (const auto &[column, source] : m_spec.profile)
        fields << qMakePair(QString(column), valueFromText(profileText(profile, source, *m_row.table(), column), Type::Text));
    const QString key = fields.at(1).second.toString();
    fields[1].second = key; // empty for a company without a name, never null
    checkNew(key);
    insertData(m_row.table()->name, fields);
    return key;
}

// Writes the typed row and copies the companies, all or nothing.
bool EntryDialog::save(const QStringList &companies)
{
    const QString action = m_texts.log(m_new ? "ACTION_INSERT" : "ACTION_SAVE");
    QString key, saved;
    try {
        // A field's own error ends here without a log entry, since no write was tried.
        m_form->flush();
    } catch (const Error &error) { // its field has the focus
        MessageDlgC(error.text(), mtWarning);
        return false;
    }
    try {
        // Nothing to write: an existing row without changes, or ProfilesOnly with no company
        // chosen. A blank new row in Mode other than ProfilesOnly goes on and fails for want of a
        // key.
        if (companies.isEmpty() && (m_new ? m_mode == Mode::ProfilesOnly : !m_row.isChanged()))
            return true;
        key = strip(m_row.text(m_spec.key));
        m_row.setText(m_spec.key, key);
        // Declared inside the try, so that an Error destroys it before commit and before the
        // message box appears.
        Transaction transaction;
        if (!key.isEmpty()) {
            // An existing row would find itself in the count, so its key is checked only when
            // changed; exactKey makes a difference count that sameText overlooks.
            if (m_new || (m_spec.exactKey ? key != m_originalKey : !sameText(key, m_originalKey)))
                checkNew(key);
            m_row.updateBatch();
            saved = key;
        } else if (companies.isEmpty() || !isBlankRow()) {
            // Reached when a key is missing from a typed row, or when nothing was entered at all.
            // A blank row beside chosen companies is skipped instead.
            if (m_tabs)
                m_tabs->setCurrentWidget(m_entryPage);
            throw m_texts.error(m_spec.missing);
        }
        // copyProfile runs for each company; the condition guards only what is remembered. After a
        // typed "A", companies B and C leave saved at "A"; with a blank row it becomes "B".
        for (const QString &company : companies)
            if (const QString copied = copyProfile(company); saved.isEmpty())
                saved = copied;
        if (m_context.resetToPrepared)
            m_context.resetToPrepared(transaction);
        transaction.commit();
    } catch (const Error &error) {
        log(action, key, error.log());
        MessageDlgC(error.text(), mtWarning);
        focusFirst();
        return false;
    }
    log(action, key);
    if (*m_spec.copied)
        for (const QString &company : companies)
            Host::instance().data->log(m_texts.in(gsSysLang, QString(m_spec.copied) + editorTexts(m_context.message).log,
                                           QVariantList {company} + logWords(m_context.message)),
                "VEXO", "OPERATION", true);
    m_savedKey = saved;
    // m_originalKey isn't renewed: after this either the dialog closes or startRow turns to a new
    // row.
    if (!m_new && m_context.renamed)
        m_context.renamed(m_spec.place, m_originalKey, key);
    return true;
}

void EntryDialog::accept()
{
    if (m_tabs && m_tabs->currentWidget() == m_profiles && isBlankRow()) // else that is what the user adds
        m_profiles->takeSelected();
    if (m_context.readOnly || save(m_profiles ? m_profiles->chosen() : QStringList()))
        QDialog::accept();
}

void EntryDialog::addAnother()
{
    // Saves only the typed row: companies chosen on the other tab aren't copied, and are unmarked
    // afterwards.
    if (!save({}))
        return;
    startRow();
    if (m_profiles)
        m_profiles->unmark();
    focusFirst();
}
