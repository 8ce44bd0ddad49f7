/*
 * Offers two pages of options, each registered in optionPages by a static object. The first reads
 * the ports into a list of ticks, hides those that don't fit two patterns, and on saving writes
 * only the ticks that differ from what was read. The second edits the folders in the SERVICES row
 * of this module, together with three values that are kept elsewhere. Both remember what open()
 * showed, and save() compares with that, so open() has to run before save().
 */
#include "vexo/entry/vexo_Options.h"
#include "commkit/captions.h"
#include "commkit/checklist.h"
#include "commkit/coderows.h"
#include "commkit/fieldrules.h"
#include "commkit/filedialog.h"
#include "commkit/modulepage.h"
#include "vexo_comm/vexo_common.h"

#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

bool matchesPattern(const QString &name, const QString &pattern)
{
    // "HK*" gives the pieces "HK" and "", and a lone "*" gives two empty ones; every name begins
    // with, ends with and contains an empty piece. Each piece is looked for by itself, so pieces
    // may overlap or stand in another order: "AB*BA" fits "ABA".
    const QStringList pieces = pattern.split('*');
    if (pieces.size() == 1)
        return pattern.isEmpty() || sameText(name, pattern);
    return name.startsWith(pieces.first(), Qt::CaseInsensitive) && name.endsWith(pieces.last(), Qt::CaseInsensitive)
        && std::all_of(
            pieces.begin(), pieces.end(), [&](const QString &piece) { return name.contains(piece, Qt::CaseInsensitive); });
}

namespace {

const Texts texts("vexo_Options.lng");

// ---- The ports that lists offer: one choice for all users. While none is ticked, they offer all.

class TfrmVexoOptions : public ModulePage
{
public:
    // Only builds the controls; the ports come with open(). The edits and the list exist already,
    // made by the initializers of the members.
    TfrmVexoOptions()
    {
        setObjectName("frmVexoOptions");
        auto *layout = new QVBoxLayout(this);
        auto *note = named("lblInstruction", new QLabel);
        note->setWordWrap(true);
        layout->addWidget(note);
        auto *line = new QHBoxLayout;
        layout->addLayout(line);
        // textEdited comes only from the user's typing, and each key narrows the list at once.
        for (const auto &[edit, label] : {std::pair {edtPortCode, "lblPortCode"}, {edtLocation, "lblLocation"}}) {
            auto *caption = named(label, new QLabel);
            caption->setBuddy(edit);
            line->addWidget(caption);
            line->addWidget(edit);
            connect(edit, &QLineEdit::textEdited, this, &TfrmVexoOptions::narrow);
        }
        edtPortCode->setObjectName("edtPortCode");
        edtLocation->setObjectName("edtLocation");
        m_list->setObjectName("wdbgrdPort");
        m_list->setUniformItemSizes(true); // else the text of every port is measured
        layout->addWidget(m_list, 1);
        auto *buttons = new QHBoxLayout;
        layout->addLayout(buttons);
        for (const auto &[name, state] : {std::pair {"btbtnSelectAll", Qt::Checked}, {"btbtnDeselectAll", Qt::Unchecked}}) {
            auto *button = named(name, new QPushButton);
            connect(button, &QPushButton::clicked, this, [this, state = state] { tickShown(state); });
            buttons->addWidget(button);
        }
        buttons->addStretch();
        connect(m_list, &CheckList::edited, this, &ModulePage::changed);
    }

    void open(const QString &) override
    {
        m_ports = codeRows("PORT", Where().isNot("PORT", ""), "PERSONALIZED DESC, PORT"); // what was chosen is seen at once
        QStringList lines;
        // Rows of m_ports, items of the list and characters of m_stored go by the same index.
        // Whoever sorts or leaves out one of them has to do so with all three.
        m_stored.clear();
        for (const Row port : m_ports) {
            lines << port.text("PORT") + "  " + port.text("LOCATION");
            m_stored += port.toBool("PERSONALIZED") ? '1' : '0';
        }
        // The items must be there before they can be ticked, and narrow() reaches them by index.
        // It runs here too because the patterns stay in their boxes when the page is opened again.
        m_list->setItems(lines);
        m_list->setValue(m_stored);
        narrow();
    }

    // A port is chosen in every language.
    void save(const QString &) override
    {
        // One character for each port, hidden ones included, in the order of m_stored.
        const QString ticks = m_list->value();
        Transaction t;
        // One pass for the ports newly ticked and one for those newly cleared. A port goes to
        // others when it must not get this pass's value, to changed when it must and hasn't yet,
        // and to neither when it already has it.
        for (const bool ticked : {true, false}) {
            QVariantList changed, others; // the fewer are named: there may be thousands
            for (int i = 0; i < ticks.size(); ++i)
                if ((ticks.at(i) == '1') != ticked)
                    others << m_ports[i].value("PORT");
                else if (ticks.at(i) != m_stored.at(i))
                    changed << m_ports[i].value("PORT");
            // With ports A to E, stored 10000 and now 11110, the first pass finds B, C and D
            // changed and only E among the others, so it updates all but E. A is written again
            // with the value it has. In the second pass nothing has changed, and no update is
            // made.
            const Where which = changed.size() > others.size() ? Where().notIn("PORT", others) : Where().in("PORT", changed);
            if (!changed.isEmpty())
                updateData("PORT", {{"PERSONALIZED", ticked}}, which);
        }
        t.commit();
    }

private:
    // No key leads to a port that isn't shown: Space would tick it.
    void narrow()
    {
        const QSignalBlocker quiet(m_list->model()); // all are painted anew below
        QListWidgetItem *first = nullptr;
        for (int i = 0; i < m_ports.size(); ++i) {
            // A port has to fit both patterns; an empty box lets all through.
            const bool shown = matchesPattern(m_ports[i].text("PORT"), edtPortCode->text().trimmed())
                && matchesPattern(m_ports[i].text("LOCATION"), edtLocation->text().trimmed());
            QListWidgetItem &port = *m_list->item(i);
            port.setHidden(!shown);
            port.setFlags(port.flags().setFlag(Qt::ItemIsEnabled, shown));
            if (shown && !first)
                first = &port;
        }
        m_list->doItemsLayout(); // else all that appear are painted once in the same place
        // The current port stays while it is shown. Else the first one shown takes its place, or
        // none when nothing fits, as first is then null.
        if (const QListWidgetItem *current = m_list->currentItem(); !current || current->isHidden())
            m_list->setCurrentItem(first);
    }
    // Hidden ports keep their ticks, so a pattern and a button together tick or clear a group:
    // "HK*" and then Select All touches only the ports that begin with HK.
    void tickShown(Qt::CheckState state)
    {
        for (int i = 0; i < m_list->count(); ++i)
            if (!m_list->item(i)->isHidden())
                m_list->item(i)->setCheckState(state);
    }

    Rows m_ports;
    // A '1' or '0' for each of m_ports, as read by open(). save() finds the changes by it.
    QString m_stored;
    QLineEdit *edtPortCode = new QLineEdit, *edtLocation = new QLineEdit;
    CheckList *m_list = new CheckList('1');
};

const PageType ports(optionPages, "VEXO", [] { return new TfrmVexoOptions; });

// ---- Manifest files, and what each message says of this installation

// clang-format off
constexpr FieldSpec fields[] = {
    {.control = "gpbxImport", .kind = FieldKind::Group},
    {.control = "chkAutoImport", .kind = FieldKind::Check, .span = 12, .items = "TRUE,FALSE", .label = "lblAutoImport"},
    {.control = "edtImportDir", .column = "IMPORT_DIR", .span = 12, .label = "lblImportDir", .mark = "lblMD_ImportDir", .button = "btnImportDir"},
    {.control = "edtErrorDir", .column = "ERROR_DIR", .span = 12, .label = "lblErrorDir", .mark = "lblMD_ErrorDir", .button = "btnErrorDir"},
    {.control = "edtExportDir", .column = "EXPORT_DIR", .span = 12, .label = "lblExportDir", .mark = "lblMD_ExportDir", .button = "btnExportDir"},
    {.control = "gpbxMessages", .kind = FieldKind::Group},
    {.control = "cmbxCommId", .kind = FieldKind::Choice, .span = 6, .items = "ENG,BIG5,GBK,GB2312,UNICODE", .label = "lblCommId", .mark = "lblMD_CommId"},
    {.control = "edtCustoms", .span = 6, .ascii = true, .label = "lblCustoms", .mark = "lblMD_Customs"},
};
// clang-format on

bool always(const FormFacts &)
{
    return true;
}

// The control is a template argument, so that each folder gets a plain function of its own to put
// in the constexpr table, where a lambda with captures couldn't stand.
template <const char *control>
QString folderFault(const FormFacts &f)
{
    const QString folder = f.text(control);
    // Tests the folder that serviceFolder() makes of the entry, but the text names the folder as
    // the user typed it.
    return QDir(serviceFolder(folder)).exists() ? QString() : texts("MSG_NO_FOLDER", folder);
}
// Arrays with names, because a string literal can't be a template argument.
constexpr char importDir[] = "edtImportDir", errorDir[] = "edtErrorDir", exportDir[] = "edtExportDir";

QString exportFault(const FormFacts &f)
{
    // A missing folder is reported first. Only an export folder that exists is compared with the
    // import folder.
    const QString fault = folderFault<exportDir>(f);
    return fault.isEmpty() && isSameFolder(f.text(importDir), f.text(exportDir)) ? texts("MSG_SAME_FOLDER") : fault;
}

constexpr RuleOf<FormFacts> rules[] = {
    {.control = importDir, .mandatory = always, .missing = "MSG_EMPTY_FOLDER", .fault = folderFault<importDir>},
    {.control = errorDir, .mandatory = always, .missing = "MSG_EMPTY_FOLDER", .fault = folderFault<errorDir>},
    {.control = exportDir, .mandatory = always, .missing = "MSG_EMPTY_FOLDER", .fault = exportFault},
    {.control = "cmbxCommId", .mandatory = always, .missing = "MSG_EMPTY_CHARACTERS"},
    {.control = "edtCustoms", .mandatory = always, .missing = "MSG_EMPTY_CUSTOMS"},
};

// Controls with a column in fields are bound to the row in m_service. The automatic import, the
// character set and the customs address have no column: open() fills them by hand and save()
// writes them by hand, so a new control of that kind needs a line in both and in the list that
// fills m_shown.
class FilesPage : public ModulePage
{
public:
    FilesPage()
    {
        setObjectName("frmVexoFiles");
        m_form = new Form(this, m_service, fields);
        static_cast<QVBoxLayout *>(layout())->addStretch();
        // No rule here depends on another control to be mandatory, so open() applies them once and
        // an edit needn't do it again.
        connect(m_form, &Form::edited, this, &ModulePage::changed);
        connect(m_form, &Form::buttonClicked, this, [this](const QString &control) {
            // The dialog starts in the present folder: a relative one is taken from
            // ServerBasePath, an absolute one stays as it is. An empty answer leaves the field
            // alone.
            const QString folder = askForFolder(this, texts("CAP_FOLDER"), QDir(ServerBasePath).filePath(m_form->text(control)));
            if (!folder.isEmpty())
                m_form->enter(control, folder);
        });
    }
    void open(const QString &) override
    {
        const DataManager &data = *Host::instance().data;
        m_service.open("SERVICES", {{"SRVC_ID", "VEXO"}});
        // However the switch is spelled in the parameter, the form knows only TRUE and FALSE, the
        // two values in the items of its field.
        m_form->setText("chkAutoImport", isSwitchedOn(data.parameter("AUTOMATION", "AUTOIMPORT")) ? "TRUE" : "FALSE");
        m_form->setText("cmbxCommId", data.parameter("SYSTEM", "COMM_ID"));
        m_form->setText("edtCustoms", selectRow("EMAILS", customs).text("EMAIL"));
        // Remembered as the form gives them back, not as they were stored. Else a mere difference
        // in spelling would look like a change by the user.
        for (const char *control : {"chkAutoImport", "cmbxCommId", "edtCustoms"})
            m_shown[control] = m_form->text(control);
        applyRules<FormFacts>(*m_form, rules, {*m_form});
    }
    void validate() override
    {
        // Comes before the check, which judges what the form holds.
        m_form->flush();
        checkRules<FormFacts>(*m_form, rules, {*m_form}, texts);
    }
    void save(const QString &) override
    {
        DataManager &data = *Host::instance().data;
        // What this user leaves alone, a colleague may have changed meanwhile.
        const auto isChanged = [this](const char *control) { return m_form->text(control) != m_shown.value(control); };
        // The folders and the three other values are written under one transaction, so it must be
        // open before updateBatch().
        Transaction t;
        m_service.updateBatch();
        if (isChanged("chkAutoImport"))
            data.setParameter("AUTOMATION", "AUTOIMPORT", m_form->text("chkAutoImport"));
        if (isChanged("cmbxCommId"))
            data.setParameter("SYSTEM", "COMM_ID", m_form->text("cmbxCommId"));
        if (isChanged("edtCustoms"))
            updateData("EMAILS", {{"EMAIL", m_form->text("edtCustoms").trimmed()}}, customs);
        // Has to be registered before commit(). The import parameters are read again only after
        // it, when the new values can be found.
        t.afterCommit([] { aVexo_common->ReadImportParam(); });
        t.commit();
    }

private:
    // One condition for reading and writing, so that the address goes back to the row it came
    // from.
    const Where customs {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}};
    DataSet m_service;
    Form *m_form;
    QHash<QString, QString> m_shown; // what stands elsewhere, by control
};

const PageType files(optionPages, "VEXO", [] { return new FilesPage; });

}
