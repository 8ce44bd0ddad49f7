// Each case of validation_cases.txt is a manifest, changed, and the log that it must give.

#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/preview.h"
#include "tests/support/database.h"
#include "tests/support/edifact.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/validation/formats.h"
#include "vexo/validation/tables.h"
#include "vexo/window/vexo_log_vmcm.h"
#include "vexo_comm/vexo_common.h"

#include <QAction>
#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QMainWindow>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QStringEncoder>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QTreeView>

namespace {

// A sound message of each type: what the cases change. Rows get the message's key by themselves.
struct Fixture
{
    // The tag is what a case's title begins with, up to the colon. The type is the key under which
    // messageType finds the table and key columns.
    const char *tag, *type;
    // The value of the first key column in each row, text or number as that message needs it.
    QVariant key;
    QList<QPair<QString, QString>> rows; // table without its prefix, columns
};
// The first entry is the one in force until load picks another. Rows are inserted in the order
// given here, parents before their children. A row also serves as the pattern for lines that add
// more like it, so a column added here reaches those cases too.
const QList<Fixture> fixtures {
    {"CM", "EMCM01", "5M0ABCDE00001W",
        {{"CM",
             "STATEMENT=1|APP_TYPE=785|VERSION=1|MSG_FUNC=9|COMM_AGREE=ENG|STATEIISENT=False|STORE_HELD_DECLARE=False|"
             "STORE_LOAD_DECLARE=False|CR_BRNO=12345678-001|CR_NAME=DEMO LINE|CR_ADDR1=1 PIER ROAD|MFT_REF_NO=V001|TXPRT_MODE=1|"
             "VESSEL_ID=9123456|IO_BOUND=I|SHIP_DATE=2025/03/01|ACTEST=A|DECLARE_CODE=001"},
            {"MASTER", "MASTER_ID=1|MASTER_REF=BL0001|CONSOLIDATION=False|AMEND=False"},
            {"CNSGNT",
                "MASTER_ID=1|CON_ID=1|CNOR_NAME=SHIPPER|CNOR_ADDR1=A ST|CNEE_NAME=BUYER|CNEE_ADDR1=B ST|LOAD_PORT=CNSHA|"
                "REP_PORT=CNSHA|TXSHIPMENT=False|AMEND=False"},
            {"CARGO",
                "MASTER_ID=1|CON_ID=1|CARGO_ID=1|GOOD_DESC=TOYS|CONTAINERIZED=False|MARKS_NOS=N/M|CAR_PKGTYPE=CT|CAR_PKG=10|"
                "CAR_WGT=100|CAR_WGTUNIT=KGM|CAR_VOL=2|CAR_VOLUNIT=MTQ|AMEND=False"}}},
    {"MT", "EMMT01", 1,
        {{"CM",
             "UMR=5M0ABCDE00001W|STATEMENT=1|APP_TYPE=785|VERSION=2|SEQUENCE=1|MSG_FUNC=4|CR_BR=12345678-001|"
             "MFT_REF_NO=V001|TXPRT_MODE=1|VESSEL_ID=9123456|IO_BOUND=I|SHIP_DATE=2025/03/01"},
            {"MASTER", "MASTER_ID=1|MASTER_REF=BL0001|CONSOLIDATION=False|AMEND_IND=A"},
            {"CNSGNT",
                "MASTER_ID=1|CON_ID=1|CNOR_NAME=SHIPPER|CNOR_ADDR1=A ST|CNEE_NAME=BUYER|CNEE_ADDR1=B ST|LOAD_PORT=CNSHA|"
                "REP_PORT=CNSHA|TXSHIPMENT=False|HDL_LOC=XXXX|HDL_LOC_DESC=PIER"},
            {"CARGO",
                "MASTER_ID=1|CON_ID=1|CARGO_ID=1|GOOD_DESC=TOYS|CONTAINERIZED=False|MARKS_NOS=N/M|CAR_PKGTYPE=CT|CAR_PKG=10|"
                "CAR_WGT=100|CAR_WGTUNIT=KGM|CAR_VOL=2|CAR_VOLUNIT=MTQ"}}},
    {"MA", "EMDL01", 1,
        {{"CM",
             "UMR=5M0ABCDE00001W|STATEMENT=1|APP_TYPE=785|VERSION=2|SEQUENCE=1|MSG_FUNC=4|CR_BR=12345678-001|"
             "MFT_REF_NO=V001|TXPRT_MODE=1|VESSEL_ID=9123456|IO_BOUND=I|SHIP_DATE=2025/03/01"},
            {"MASTER", "MASTER_ID=1|MASTER_REF=BL0001|AMEND_IND=D"}}},
    {"CI", "EMCI01", "DEMO",
        {{"CI",
             "APP_TYPE=10|MSG_FUNC=9|CR_IDTYPE=BR|CR_ID=12345678-001|CR_BRNO=12345678-001|OCEAN_MODE=True|CR_NAME=DEMO LINE|"
             "CR_ADDR1=1 PIER ROAD|CR_CONTACT1=ANN|CR_TEL1=12345678"},
            {"AGENT",
                "AGENT_ITEM=1|AGENT_NAME=AGENT|AGENT_ADDR1=2 PIER ROAD|AGENT_CONTACT_NAME=BOB|AGENT_TEL=87654321|TXPRT_MODE=1|"
                "IO_BOUND=I|VESSEL_ID=9123456|PERMANENT_AGENT=True"}}},
    {"ACK", "EMDR01", "DN1",
        {{"ACK_DR",
            "APP_TYPE=HAH|MSG_FUNC=9|DN_SERIALS=1|CR_BRNO=12345678-001|SID=DEMO|CR_CONTACT=ANN|CR_TEL=12345678|"
            "ACK_DATE=2025/03/01|ACK_TIME=2025/03/01 10:00"}}},
    {"QR", "EMQR01", "Q1",
        {{"QR", "APP_TYPE=22|MSG_FUNC=9|RESPONSE_IND=Q|UMR=5M0ABCDE00001W"}, {"QRDTL", "QUERY_ITEMNO=1|QRY_RESPONSE=YES"}}},
};

// Holds a message in the test database and runs the validation on it. A test first calls load,
// which puts in the rows of a fixture, then change for each deviation, then validate. The language
// is a made-up one whose texts are their own keys, so the expected logs don't depend on the
// wording.
class ValidationTest : public DatabaseTest
{
protected:
    TVexo_common common;
    // The helpers below take their table names, key columns and message key from here, so load has
    // to come before insert or change for another type.
    const Fixture *fixture = &fixtures.first();

    ValidationTest()
    {
        aVexo_common = &common;
        gsUserLang = gsSysLang = "echo"; // texts are kept by language
        echoTexts();
        // These lists carry the codes that the fixtures use, such as CNSHA, CT, KGM, MTQ and 001,
        // and some that only cases use.
        insertRows("PORT", {"LANG_ID", "PORT"}, {{"echo", "CNSHA"}});
        insertRows("IATA", {"LANG_ID", "PORT"}, {{"en", "SHA"}}); // a code counts in whatever language it is listed
        insertRows("COUNTRY", {"LANG_ID", "CODE", "TYPE"}, {{"echo", "CN", "I"}, {"echo", "HK", ""}});
        insertRows("PACKAGE", {"LANG_ID", "CODE", "DESCRIPTION"},
            {{"echo", "CT", "Carton"}, {"echo", "VQ", "Gas"}, {"echo", "NF", "Other"}});
        insertRows(
            "MeasureCode", {"LANG_ID", "CODE", "UNIT"}, {{"echo", "GW", "KGM"}, {"echo", "BW", "KGM"}, {"echo", "GV", "MTQ"}});
        insertRows("CURRENCY_UNIT", {"LANG_ID", "CODE"}, {{"echo", "USD"}});
        insertRows("DECLARATION", {"LANG_ID", "DECLARE_CODE"}, {{"echo", "001"}, {"echo", "002"}});
        insertRows("CHL", {"LANG_ID", "CODE", "DESCRIPTION"}, {{"echo", "XXXX", ""}});
        insertRows("DC_TYPE", {"LANG_ID", "CLASS", "CODE", "DESCRIPTION"},
            {{"echo", "H", "H1", "Oil"}, {"echo", "L", "L1", "Wine"}, {"echo", "M", "M1", "Methyl"},
                {"echo", "T", "T1", "Cigars"}});
        insertRows("DutiableCode", {"LANG_ID", "CLASS", "CODE", "UNIT"}, {{"echo", "H", "H1", "LTR"}});
    }
    ~ValidationTest() override { aVexo_common = nullptr; }

    // Texts that say their own key and arguments.
    void echoTexts()
    {
        QDir().mkpath(folder.filePath("Lang/echo"));
        for (const char *name : {"vexo_vmcm.lng", "vexo_vmci.lng", "vexo_vmack.lng", "vexo_vmqr.lng", "vexo_validator.lng"}) {
            QString echo;
            static const QRegularExpression placeholder("%[sd]");
            for (const QString &line :
                QString(contentOf(QStringLiteral(SOURCE_DIR "/data/lang/en/") + name)).split('\n', Qt::SkipEmptyParts)) {
                // Only the key and the placeholders are kept: a line "1234=Bad %s in %d" becomes
                // "1234=1234 %s %d", so the log shows the key followed by the arguments in their
                // order.
                echo += line.section('=', 0, 0) + "=" + line.section('=', 0, 0);
                // The loop has no step of its own: next() moves the iterator on.
                for (auto it = placeholder.globalMatch(line); it.hasNext();)
                    echo += " " + it.next().captured();
                echo += "\n";
            }
            // The texts of this file are put together with a column's name, so they are fixed here
            // instead: a line feed in an address gives "CNOR_ADDRBad: <ENTER>".
            if (QString(name) == "vexo_validator.lng")
                echo = "ERR_INVALID_CHAR=Bad: \nERR_STR_ENTER=<ENTER>\nERR_NOT_BILINGUAL=NB\n";
            QFile file(folder.filePath(QString("Lang/echo/") + name));
            file.open(QIODevice::WriteOnly);
            QStringEncoder encode(QStringEncoder::Utf16LE);
            file.write(encode(echo));
        }
    }

    // Keeps the message table's name up to its first underscore: with M_CM, CARGO becomes M_CARGO.
    QString table(const QString &name) const { return QString(messageType(fixture->type).table).section('_', 0, 0) + "_" + name; }
    void insert(const QString &name, Fields fields)
    {
        // The key columns come as a list with commas. The first takes the fixture's key. Where
        // there is a second, it is added only if the row doesn't bring its own SID, so no column
        // is given twice.
        const QStringList key = QString(messageType(fixture->type).key).split(',');
        fields << qMakePair(key.first(), fixture->key);
        if (key.size() > 1 && std::none_of(fields.begin(), fields.end(), [](const auto &field) { return field.first == "SID"; }))
            fields << qMakePair(key.last(), QVariant(""));
        insertData(table(name), fields);
    }
    // "COLUMN=value|COLUMN=value"; "~" is a blank, "\n" a line feed, "*350" repeats the character before it, "#" counts.
    Fields fieldsOf(const QString &name, QString text, int number = 1) const
    {
        Fields fields;
        static const QRegularExpression repeated("(.)\\*(\\d+)");
        // Matched from the start again after each replacement, until no repetition is left:
        // "A*3B*2" becomes "AAAB*2", then "AAABB".
        for (auto match = repeated.match(text); match.hasMatch(); match = repeated.match(text))
            text.replace(match.capturedStart(), match.capturedLength(), match.captured(1).repeated(match.captured(2).toInt()));
        // Done after the repetitions, so "~*3" first becomes three tildes and then three blanks.
        text.replace('~', ' ').replace("\\n", "\n").replace("#", QString::number(number));
        for (const QString &field : text.split('|')) {
            const QString column = field.section('=', 0, 0).trimmed();
            // Only the first equals sign divides, so a value may hold others. The column's type in
            // the catalogue decides what the text is turned into, which is why the table has to be
            // known here.
            fields << qMakePair(
                column, valueFromText(field.section('=', 1), Catalogue::instance().table(table(name)).column(column).type));
        }
        return fields;
    }
    void load(const QString &tag)
    {
        // The tag must be one of the list: the result of the search is used without a test for the
        // end.
        const auto named = [&](const Fixture &one) { return one.tag == tag; };
        fixture = &*std::find_if(fixtures.begin(), fixtures.end(), named);
        // Empties all tables of the message's family, not only those with rows in the fixture, so
        // that nothing a former case added stays behind.
        for (const Table *one : Catalogue::instance().family(messageType(fixture->type).table))
            deleteData(one->name, {});
        for (const auto &[name, fields] : fixture->rows)
            insert(name, fieldsOf(name, fields));
    }
    // "M_X COLUMN=value": changes the fixture's rows; "+3 X ..." adds three like its first; "- X" deletes them.
    void change(const QString &line)
    {
        // The second word is the table without its prefix. The rest, blanks included, is the text
        // for fieldsOf.
        const QString name = line.section(' ', 1, 1), text = line.section(' ', 2);
        if (line.startsWith('-')) {
            deleteData(table(name), {});
        } else if (line.startsWith('=')) {
            // No condition is given, so the change reaches all rows of the table.
            updateData(table(name), fieldsOf(name, text), {});
        } else {
            // "+3" gives 3. A bare "+" leaves nothing to convert, which counts as 0 and is raised
            // to 1.
            const int count = qMax(1, line.section(' ', 0, 0).mid(1).toInt());
            const auto &rows = fixture->rows;
            const auto like = std::find_if(rows.begin(), rows.end(), [&](const auto &one) { return one.first == name; });
            for (int i = 1; i <= count; ++i) {
                // A table that the fixture has no row for starts with no columns, so the line has
                // to name all that it needs.
                Fields fields = like == rows.end() ? Fields() : fieldsOf(name, like->second);
                // The number of the row stands for "#": "+3 MASTER MASTER_REF=R#" gives R1, R2 and
                // R3. A column named in the line replaces the one copied from the fixture, which
                // is removed first so that it doesn't occur twice.
                for (const auto &[column, value] : fieldsOf(name, text, i)) {
                    fields.removeIf([&column = column](const auto &field) { return field.first == column; });
                    fields << qMakePair(column, value);
                }
                insert(name, fields);
            }
        }
    }
    ValidationResult validate(const ValidationProgress &progress = {})
    {
        const MessageType &type = messageType(fixture->type);
        MessageKey message {fixture->type, {fixture->key}};
        // A type with two key columns needs the SID as well. It is read back from the main table,
        // so it is right even when a case has set it.
        if (QString(type.key).contains(','))
            message.values << selectRow(type.table, {}).value("SID");
        return validateMessage(message, progress);
    }
};

TEST_F(ValidationTest, CasesGiveTheirLog)
{
    const QScopedValueRollback own(
        ProgramPath, QCoreApplication::applicationDirPath() + "/../tests/"); // tests/support/regcheck.cpp
    int cases = 0;
    // Blank lines divide the cases. A block in which only comment lines stand is passed over.
    for (const QString &part :
        QString(contentOf(SOURCE_DIR "/tests/vexo/validation_cases.txt")).split("\n\n", Qt::SkipEmptyParts)) {
        QStringList lines = part.split('\n', Qt::SkipEmptyParts);
        lines.removeIf([](const QString &line) { return line.startsWith("//"); });
        if (lines.isEmpty())
            continue;
        // "CM: some title" loads the fixture CM. The whole line names the case in a failure.
        const QString title = lines.takeFirst();
        load(title.section(':', 0, 0));
        // Parameters set by a former case must not reach this one. They are cleared before the
        // lines, since those with "?" set them again.
        data.parameters.clear();
        QString expected;
        // The first character decides: "?" sets a parameter, "+", "-" and "=" change rows in the
        // order written, and what remains is the expected log. "clean" adds nothing, so the log
        // must then be empty.
        for (const QString &line : lines) {
            if (line.startsWith('?'))
                data.parameters[line.section(' ', 1, 1)] = line.section(' ', 2);
            else if (QString("+-=").contains(line.at(0)))
                change(line);
            else
                expected += line == "clean" ? QString() : QString(line).replace(QRegularExpression("(?<=^|>)>"), ">") + "\n";
        }
        const ValidationResult result = validate();
        // Tabs in the log are compared as ">", the sign by which the case file shows depth.
        EXPECT_EQ(result.log().replace('\t', '>').toStdString(), expected.toStdString()) << qPrintable(title);
        EXPECT_EQ(result.failure, "") << qPrintable(title);
        EXPECT_EQ(result.clean, expected.isEmpty()) << qPrintable(title);
        ++cases;
    }
    // Without this the test would pass if the file were empty or no longer split into cases.
    EXPECT_GT(cases, 40);
}

TEST_F(ValidationTest, EachRuleHasItsText)
{
    static const QRegularExpression placeholder("%[sd]");
    // For each type, the file its texts are in and the bit by which levels and rules say that they
    // apply to it.
    const struct
    {
        const char *type, *file;
        unsigned who;
    } kinds[] {{"EMCM01", "vexo_vmcm.lng", rules::CM}, {"EMMT01", "vexo_vmcm.lng", rules::MT},
        {"EMDL01", "vexo_vmcm.lng", rules::MA}, {"EMCI01", "vexo_vmci.lng", rules::CI}, {"EMDR01", "vexo_vmack.lng", rules::ACK},
        {"EMQR01", "vexo_vmqr.lng", rules::QR}};
    for (const auto &[type, file, who] : kinds) {
        rules::Run run({type, {1}}, {});
        // The record has no row loaded. A rule's arguments are asked for only to count and format
        // them, and that has to work without data.
        const rules::Record record(run);
        const auto check = [&, file = file](const char *key, const QVariantList &arguments) {
            QString text = Lang_XLat("en", file, key);
            // The fourth character tells the keys apart: "8201" has a digit there and must be in
            // the type's own file, while "CNSGNT_MAX_EXCEED" has a letter and may come from the
            // manifest's.
            if (text.isEmpty() && !QChar(key[3]).isDigit()) // numbers mean other things in other messages
                text = Lang_XLat("en", "vexo_vmcm.lng", key);
            EXPECT_FALSE(text.isEmpty()) << file << " " << key;
            // With too few or too many placeholders an argument would be missing from the text or
            // left over.
            EXPECT_EQ(text.count(placeholder), arguments.size()) << key;
            EXPECT_NO_THROW(formatText(text, arguments)) << key;
        };
        // Levels nest, so the function calls itself. A plain lambda kept by auto couldn't name
        // itself here.
        const std::function<void(const rules::Level &)> checkLevel = [&, who = who](const rules::Level &level) {
            // A level that doesn't apply to this type is left out together with all that it
            // contains.
            if (!(level.who & who))
                return;
            if (level.section)
                check(level.section, {});
            // Any of the lists may be null and then counts as empty. The same goes for a rule's
            // arguments and the inner levels.
            for (const rules::RuleList *list : {level.count, level.rules[0], level.rules[1], level.after})
                for (const rules::Rule &rule : list ? *list : rules::RuleList())
                    if (rule.who & who)
                        check(rule.text.key.text(), rule.text.arguments ? rule.text.arguments(record, rule) : QVariantList());
            for (const rules::Level *inner : level.inner)
                if (inner)
                    checkLevel(*inner);
        };
        for (const rules::Level &section : rules::sections())
            checkLevel(section);
    }
}

TEST_F(ValidationTest, AManifestHasItsLimits)
{
    load("CM");
    // Counts from 2 to 30001, which is 30000 rows. With the fixture's own row, numbered 1, there
    // are 30001, one more than the limit. M_CM has one row, so joining it only supplies the UMR.
    const QString numbers = "WITH RECURSIVE n(i) AS (SELECT 2 UNION ALL SELECT i + 1 FROM n WHERE i < 30001) SELECT UMR, 1, i";
    db.run("INSERT INTO M_CNSGNT (UMR, MASTER_ID, CON_ID) " + numbers + " FROM n, M_CM");
    // One cargo for each consignment, so the limit for cargo is passed by one as well.
    db.run("INSERT INTO M_CARGO (UMR, MASTER_ID, CON_ID, CARGO_ID) " + numbers + ", 1 FROM n, M_CM");
    // The log goes on for long after this. The six lines expected take fewer than 120 characters,
    // so the cut loses none of them.
    EXPECT_EQ(validate().log().left(120).section('\n', 0, 5),
        "NODE_MANIFEST\n\tCNSGNT_MAX_EXCEED 30000\n\tCARGO_MAX_EXCEED 30000\n"
        "NODE_MASTER\n\tBL0001\n\t\tCNSGNT_MMAX_EXCEED 30000");
}

TEST_F(ValidationTest, FindingsLeadToTheirField)
{
    load("CM");
    change("= CARGO CONTAINERIZED=True");
    change("= CM IO_BOUND=");
    change("= CNSGNT CNOR_ADDR3=\\n");
    change("+ FWDR FWDR_ID=F1|FWDR_NAME=ONE|FWDR_ADDR1=ROAD|FWDR_ADDR4=\\n");
    change("+ REF REF_NO=Q1|RESPONSE_IND=Q");
    change("+ QRYDTL QUERY_REF_NO=Q1|QUERY_ITEMNO=7");
    // Gives the reference Q1 its place in the tree, 8 and 3, which is where finding 1261 must
    // lead.
    change("+ TREE L0=8|L1=3|CAPTION=Q1");
    const ValidationResult result = validate();
    // Gives a finding's position as one line: the six levels, then control, action, field name,
    // and form and control of the dialog. A level that isn't used is -1, and empty parts leave
    // only their blank, hence the blanks at the end of some expected lines. A finding that isn't
    // there gives "none", so the comparison fails instead of reading past the end.
    const auto position = [&](const char *text) {
        const auto found = std::find_if(
            result.findings.begin(), result.findings.end(), [&](const Finding &finding) { return finding.text == text; });
        if (found == result.findings.end())
            return QString("none");
        const TNodePosData &at = found->position;
        return QStringLiteral("%1 %2 %3 %4 %5 %6 ").arg(at.L0).arg(at.L1).arg(at.L2).arg(at.L3).arg(at.L4).arg(at.L5)
            + QStringList {at.Control, QString::number(int(at.Action)), at.FieldName, at.Focus.form, at.Focus.control}.join(' ');
    };
    EXPECT_EQ(position("8201"), "2 1 0 1 0 1 wdbedtVolTEU 0   ");
    EXPECT_EQ(position("7351"), "2 1 0 1 0 1 wdbgrdEQ 0   ");
    EXPECT_EQ(position("1950"), "1 -1 -1 -1 -1 -1  5  frmChgVexoKey cmbxIOBound");
    EXPECT_EQ(position("3622"), "7 -1 -1 -1 -1 -1  2 F1 frmNewFwdr wFwdrID");
    // The column is FWDR_ADDR4, but the dialog's field for it is wFwdrCity. Its name can't be
    // derived from the column's.
    EXPECT_EQ(position("FWDR_ADDRBad: <ENTER>"), "7 -1 -1 -1 -1 -1  2 F1 frmNewFwdr wFwdrCity");
    EXPECT_EQ(position("CNOR_ADDRBad: <ENTER>"), "2 1 0 1 -1 -1 wConsignor 7  frmCnorInfo edtCnorAddr3");
    EXPECT_EQ(position("1261"), "8 3 -1 -1 -1 -1  0   ");
}

TEST_F(ValidationTest, OnlyARunToTheEndCounts)
{
    load("CM");
    EXPECT_TRUE(validate().clean);
    EXPECT_EQ(data.entries, QStringList("OPERATION SUCCESS LOG_VALIDATE_SUCCESS 5M0ABCDE00001W"));

    // Stopped by the user: nothing found so far counts, nothing is logged.
    const ValidationResult stopped = validate([&](int) {
        // Called from within a run, so this second one is turned down with a reason. Returning
        // false then stops the outer one.
        EXPECT_NE(validate().failure, ""); // one run at a time
        return false;
    });
    EXPECT_TRUE(stopped.cancelled);
    EXPECT_FALSE(stopped.clean);

    // Failed: the reason goes to the user and into the log.
    db.run("ALTER TABLE M_CARGO RENAME TO M_CARGO_AWAY");
    const ValidationResult failed = validate();
    // Renamed back before the checks: an ASSERT that fails leaves the test at once and would skip
    // it.
    db.run("ALTER TABLE M_CARGO_AWAY RENAME TO M_CARGO");
    EXPECT_FALSE(failed.clean);
    EXPECT_NE(failed.failure, "");
    // One entry from the first run and one from the failed run. A third would mean that the
    // stopped run, or the one refused inside it, had written to the log.
    ASSERT_EQ(data.entries.size(), 2);
    EXPECT_TRUE(data.entries.last().startsWith("OPERATION FAILED LOG_VALIDATE_SUCCESS_FAIL 5M0ABCDE00001W"));
}

// The colleague's own run has set the mark again that his change had taken away.
TEST_F(ValidationTest, AColleaguesChangeMeanwhileCounts)
{
    load("CM");
    const Where manifest {{"UMR", fixture->key}};
    struct Colleague : TestDataManager
    {
        std::function<void()> change; // while the run writes its line in the log
        // Takes the place of the real logging so that another user's change can happen at this
        // very moment, when the findings are complete but the run hasn't yet returned.
        void log(const QString &, const QString &, const QString &, bool) override
        {
            if (change)
                change();
        }
    } colleague;
    // Declared after the colleague and before the editor, so the editor goes first, then the old
    // data manager is put back, and only then is the colleague destroyed. The cast gives both
    // arguments the same pointer type.
    const QScopedValueRollback host(Host::instance().data, static_cast<DataManager *>(&colleague));
    TfrmCargoManifest editor(fixture->key.toString());
    // The editor lives on the stack and must not be deleted when it is closed.
    editor.setAttribute(Qt::WA_DeleteOnClose, false);
    // The second round, without a change, shows that the mark is set when nobody interferes.
    // Without it, a run that never marks a manifest as completed would pass.
    for (const bool changed : {true, false}) {
        colleague.change = {};
        if (changed)
            colleague.change = [&] { updateData("M_CM", {{"MODIFIEDUID", "U2"}, {"VALIDATING", true}}, manifest); };
        // Has the answer ready before the action is triggered, as the message would otherwise wait
        // for a user.
        const MessageAnswers answers {mrOk};
        editor.findChild<QAction *>("tlbtnValidate")->trigger();
        EXPECT_EQ(IsGeneralStatus(gsCompleted, selectRow("M_CM", manifest).toInt("STATUS")), !changed);
    }
}

TEST_F(ValidationTest, TheLogLeadsToTheFaultAndIsKept)
{
    load("CM");
    change("= CARGO CONTAINERIZED=True");
    QMainWindow editor;
    // Given the editor as its parent, which owns it from then on.
    auto *log = new ValidationLog("EMCM01", "5M0ABCDE00001W", &editor);
    editor.addDockWidget(Qt::BottomDockWidgetArea, log);
    editor.show();
    log->setFindings(validate().findings);
    EXPECT_TRUE(log->save());
    // The same finding can be reached by its text later on: the number 8201 stands once in this
    // log, under its cargo.
    EXPECT_EQ(contentOf(LocalPath + "validLog"),
        "NODE_CNTNR\n\t6701\nNODE_MASTER\n\tBL0001\n\t\tCNSGNT [1]\n\t\t\tCARGO 1\n\t\t\t\t8201\n\t\t\t\t7351\n");

    QStringList went;
    QObject::connect(log, &ValidationLog::locate, [&](const TNodePosData &position) { went << position.Control; });
    auto *tree = log->findChild<QTreeView *>("trvwVMErr");
    // Looks through all depths of the tree for the text and presses Return on it. The list of
    // places must be empty before the call, because it is checked to be still empty right after
    // the key. The signal arrives only when the waiting events are processed.
    const auto goTo = [&](const QString &text) {
        const QModelIndexList found =
            tree->model()->match(tree->model()->index(0, 0), Qt::DisplayRole, text, 1, Qt::MatchRecursive);
        ASSERT_EQ(found.size(), 1);
        tree->setCurrentIndex(found.first());
        QTest::keyClick(tree, Qt::Key_Return);
        EXPECT_TRUE(went.isEmpty()) << "dialogs must not open from within the tree's event";
        QCoreApplication::processEvents();
    };
    goTo("8201");
    EXPECT_EQ(went, QStringList("wdbedtVolTEU"));

    QStringList printed;
    // Catches the report in place of a preview. One text may hold several lines, so they are
    // joined and split again to be compared line by line. The hook refers to a local list and is
    // taken out right after the click.
    previewer = [&](const Report &report) { printed = report.texts().join('\n').split('\n'); };
    log->findChild<QToolButton *>("btnPrint")->click();
    previewer = nullptr;
    EXPECT_TRUE(printed.contains("BL0001") && printed.contains("8201"));

    // Floated and put back with nothing in it, it shows the saved log, which leads nowhere.
    log->findChild<QToolButton *>("btnUp")->click();
    EXPECT_FALSE(log->findChild<QToolButton *>("btnUp")->isEnabled());
    log->setFindings({});
    log->findChild<QToolButton *>("btnDown")->click();
    // Emptied because the place found before is still in it, and goTo expects none.
    went.clear();
    goTo("8201");
    // The line is found in the saved log, but a text read from a file carries no position, so
    // nothing is located.
    EXPECT_EQ(went, QStringList());
    log->close();
    EXPECT_EQ(frmLogvmcm, nullptr);
}

}
