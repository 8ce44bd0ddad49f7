/*
 * Shows the declaration codes as radio buttons, each beside its text, and stores the chosen one in
 * the manifest's header. The constructor builds the buttons once; load reads the stored code and
 * lets cancel tick the matching one. From then on m_stored is what the choice is compared with,
 * until save replaces it.
 */
#include "vexo/manifest/declaration.h"
#include "commkit/captions.h"
#include "commkit/coderows.h"
#include "platform/ui/ticklabel.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QRadioButton>

DeclarationPage::DeclarationPage(MessageWindow &editor) : EditorPage(editor, "Declaration", "Declaration")
{
    addSaveAndCancel();
    auto *sheet = new QWidget;
    auto *grid = new QGridLayout(sheet);
    grid->setVerticalSpacing(16);
    grid->setColumnStretch(1, 1);
    auto *group = new QButtonGroup(this);
    for (const Row row : codeRows("DECLARATION", {}, "DECLARE_CODE")) {
        const QString code = row.text("DECLARE_CODE");
        auto *choice = new QRadioButton(code, sheet);
        choice->setObjectName("rdbtn" + code);
        auto *text = new TickLabel(row.text("DECLARE_DESC"), sheet);
        text->setWordWrap(true);
        text->setBuddy(choice);
        // The position in m_choices is also the line in the grid, so the pair is appended after
        // both widgets are placed.
        const int line = int(m_choices.size());
        grid->addWidget(choice, line, 0, Qt::AlignTop);
        grid->addWidget(text, line, 1);
        group->addButton(choice);
        connect(choice, &QRadioButton::toggled, &editor, &MessageWindow::showChanges);
        m_choices << qMakePair(code, choice);
    }
    grid->setRowStretch(int(m_choices.size()), 1);
    addScrolled(sheet);
    applyCaptions(this, editor.objectName());
}

void DeclarationPage::load(const NodePath &)
{
    m_stored = m_editor.header().text("DECLARE_CODE");
    cancel();
}

QString DeclarationPage::chosen() const
{
    for (const auto &[code, choice] : m_choices)
        if (choice->isChecked())
            return code;
    return {};
}

bool DeclarationPage::isChanged() const
{
    // No choice counts as no change: a manifest without a code, or with one that is not offered,
    // has nothing to save until the user ticks something.
    return !chosen().isEmpty() && !sameText(chosen(), m_stored);
}

bool DeclarationPage::save()
{
    if (!isChanged())
        return true;
    const QString code = chosen();
    const bool done = action({m_editor.texts, "SYS_SAV_DECL", m_editor.logArguments()}, [&](Transaction &t) {
        updateData(messageType(m_editor.message().type).table, {{"DECLARE_CODE", code}}, m_editor.message().where());
        m_editor.resetStatus(t);
    });
    // m_stored follows only once the action has succeeded; after a failure the choice still counts
    // as changed and can be saved again.
    if (done) {
        m_stored = code;
        m_editor.recordSaved();
    }
    return done;
}

void DeclarationPage::cancel()
{
    for (const auto &[code, choice] : m_choices) {
        choice->group()->setExclusive(false); // or the last choice could not be taken back
        choice->setChecked(sameText(code, m_stored));
        choice->group()->setExclusive(true);
    }
}

QString DeclarationPage::alert() const
{
    return m_editor.texts("ALERT_DECLARATION");
}

void DeclarationPage::applyReadOnly(bool readOnly)
{
    for (const auto &[code, choice] : m_choices)
        choice->setEnabled(!readOnly);
}
