// Entry of one row of a flat list (a container, forwarder or terminal operator), or of several from company profiles.
#pragma once

#include "commkit/common.h"
#include "platform/ui/form.h"
#include "vexo/dialogs/dialogs.h"

#include <QDialog>

class ProfilePicker;
class QPushButton;
class QTabWidget;

// One line for each list: everything in which they differ.
struct EntryListSpec
{
    const char *form; // object name, and the caption file with its texts
    const char *unit; // language file
    const char *table; // after "M_" or "DELTA_"
    const char *key;
    const char *keyControl;
    FieldPlace place; // of its rows' findings
    bool exactKey; // a row that keeps its key but for letter case counts as renamed
    const char *missing, *exists; // text keys
    std::span<const FieldSpec> fields;
    QList<const char *> mandatory; // controls that always carry the sign
    void (*applyRules)(Form &form) = nullptr; // signs that depend on what is filled in
    const char *deletion; // ends the text keys of a deletion: MSG_ADVDEL_CNTR, SYS_DEL_CNTR
    bool namesMessage = true; // the log texts have places for the message's name; else it follows them
    const char *copied = ""; // begins the key of a log text for each company copied
    // Company profiles: the role, the column that a company already listed is known by, and the columns that a row takes.
    const char *role = "", *known = "";
    QList<QPair<const char *, const char *>> profile = {};
    const char *tabs = "", *entryPage = "", *profilePage = ""; // object names
};
const EntryListSpec &entryListSpec(EntryList list);

class EntryDialog : public QDialog
{
public:
    enum class Mode { Add, Edit, ProfilesOnly };
    EntryDialog(const DialogContext &context, EntryList list, Mode mode, const QString &key = {});

    std::optional<QString> savedKey() const { return m_savedKey; } // of the latest row; nothing when none was saved

    void accept() override;

private:
    void build();
    void startRow();
    bool save(const QStringList &companies);
    void addAnother();
    void checkNew(const QString &key) const;
    QString copyProfile(const QString &company) const; // returns the new row's key
    bool isBlankRow() const;
    void log(const QString &action, const QString &key, const QString &failure = {}) const;
    void focusFirst();

    const DialogContext m_context;
    const EntryListSpec &m_spec;
    const Texts m_texts;
    const Mode m_mode;
    DataSet m_row; // being entered
    bool m_new = true; // it isn't stored yet
    QString m_originalKey; // when it is
    std::optional<QString> m_savedKey;
    QTabWidget *m_tabs = nullptr;
    QWidget *m_entryPage = nullptr;
    ProfilePicker *m_profiles = nullptr;
    Form *m_form = nullptr;
    QPushButton *m_ok = nullptr, *m_more = nullptr;
};

// Copies forwarders from company profiles; true when there were any.
bool loadForwarders(const DialogContext &context);

// What differs between the message types that these dialogs serve.
struct EditorTexts
{
    const char *type;
    const char *log; // ends the keys of log texts that name the message
    const char *ask; // begins the keys of questions before a deletion
    Texts texts; // of the type's editor
};
const EditorTexts &editorTexts(const MessageKey &message);
// The message as its log texts take it.
QVariantList logWords(const MessageKey &message);
// What a message's row takes of a profile: its columns are shorter.
QString profileText(const Row &company, const char *source, const Table &table, const QString &column);
