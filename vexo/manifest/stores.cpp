/*
 * Shows and edits the dutiable stores of a manifest, with one grid for each class of goods, on a
 * page for either the held rows (GOOD_STATUS S) or the loaded ones (E) of M_STRDTL. Held and
 * loaded rows of a class share one sequence of STRDTL_ID, so loading and numbering look at both
 * kinds. load() may first have rows of unknown type deleted and the numbers put in order, then
 * hands each grid its rows. save() tidies loaded rows, then numbers new ones and writes them with
 * the declaration flag in one transaction. storeSections() decides separately which of the two
 * sections a manifest has.
 */
#include "vexo/manifest/stores.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/coderows.h"
#include "platform/ui/groupbox.h"
#include "platform/ui/reveal.h"
#include "vexo_comm/codes.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_main.lng"), words("vexo_editor.lng");

// Everything in which the classes differ.
struct ClassSpec
{
    const char *letter, *heldGrid, *loadedGrid, *title;
};
// The letter is the value of CLASS in M_STRDTL and also selects the type list. The order here is
// the order of the boxes on the page. Each Commodity keeps a reference to its entry, so the array
// has to stay static.
constexpr ClassSpec classes[] = {
    {"H", "wgSOil", "wgSSOil_Temp", "CAP_STORES_OIL"},
    {"L", "wgSLiquor", "wgSSLiquor_Temp", "CAP_STORES_LIQUOR"},
    {"M", "wgSAlcohol", "wgSSAlcohol_Temp", "CAP_STORES_ALCOHOL"},
    {"T", "wgSTobacco", "wgSSTobacco_Temp", "CAP_STORES_TOBACCO"},
};

// Of each type a ship may hold stores, so each has its row, and only unit and quantity are entered. What else a file says of them
// is shown, so that it can be cleared.
constexpr GridColumn heldColumns[] = {
    {.column = "TYPE_CODE", .title = "CAP_STORE_TYPE", .share = 22, .list = "TYPE", .fixed = true},
    {.column = "QTY_UNIT", .title = "CAP_STORE_UNIT", .share = 10, .list = "UNIT"},
    {.column = "QTY", .title = "CAP_STORE_QTY", .share = 9, .picture = "u9(10)"},
    {.column = "PERMIT", .title = "CAP_STORE_PERMIT", .share = 14, .maxLength = 14, .spare = true},
    {.column = "GOOD_DESC", .title = "CAP_STORE_DESC", .share = 14, .maxLength = 70, .spare = true},
};
// Here the user picks the type, and no column is spare, so permit and description are shown even
// when empty.
constexpr GridColumn loadedColumns[] = {
    {.column = "TYPE_CODE", .title = "CAP_STORE_TYPE", .share = 25, .list = "TYPE"},
    {.column = "QTY_UNIT", .title = "CAP_STORE_UNIT", .share = 14, .list = "UNIT"},
    {.column = "QTY", .title = "CAP_STORE_QTY", .share = 10, .picture = "u9(10)"},
    {.column = "PERMIT", .title = "CAP_STORE_PERMIT", .share = 16, .maxLength = 14},
    {.column = "GOOD_DESC", .title = "CAP_STORE_DESC", .share = 25, .maxLength = 70},
};

CodeList typesOf(const char *letter)
{
    return codeList(QStringLiteral("DC_TYPE:") + letter);
}

// Counts on from the highest number of the class, held and loaded together, and doesn't fill gaps:
// after 1, 2 and 5 comes 6.
int nextStoreNumber(const Where &ofClass)
{
    return Connection::instance()
               .read("SELECT MAX(STRDTL_ID) AS N FROM M_STRDTL" + ofClass.clause(), ofClass.values())
               .first()
               .toInt("N")
        + 1;
}

// Each type has a row of what is held, and each class is numbered without gaps, what is held first.
bool isArranged(const Rows &stores)
{
    const RowIndex ofClass(stores, {"CLASS"});
    for (const ClassSpec &spec : classes) {
        QStringList held;
        int number = 0;
        bool loaded = false;
        for (const int at : ofClass.find({spec.letter})) {
            const Row store = stores.at(at);
            const bool isHeld = store.text("GOOD_STATUS") == "S";
            // Held 1, held 2, loaded 3 passes. Held 1, loaded 2, held 3 fails at the third row,
            // because a held one follows a loaded one, and 1, 3 fails at the second, where 2 is
            // expected.
            if (store.toInt("STRDTL_ID") != ++number || (isHeld && loaded))
                return false;
            loaded |= !isHeld;
            if (isHeld)
                held << store.text("TYPE_CODE").toUpper();
        }
        // Only a missing type counts against the class; one that is held in several rows passes.
        // Upper and lower case are taken as equal.
        for (const CodeItem &type : typesOf(spec.letter))
            if (!held.contains(type.code.toUpper()))
                return false;
    }
    return true;
}

// Of a row that was added. Its unit follows from a type.
bool isEmptyRow(const DataSet &stores, int row)
{
    // A half-typed quantity counts as an entry, so it isn't thrown away unnoticed. A row with
    // nothing but a unit, or with quantity 0, is still empty.
    return stores.text("TYPE_CODE", row).isEmpty() && stores.value("QTY", row).toDouble() <= 0
        && stores.unfinished("QTY", row).isEmpty() && stores.text("PERMIT", row).isEmpty()
        && stores.text("GOOD_DESC", row).isEmpty();
}

// Numbers a class from 1, held rows first, by deleting its rows and inserting them again with all
// their columns. Held 1, held 4 and loaded 2 become 1, 2 and 3. It needs the caller's transaction,
// since between the two steps the rows exist only in memory.
void closeGaps(const Where &ofClass)
{
    const Rows stored = selectRows("M_STRDTL", ofClass, "GOOD_STATUS DESC, STRDTL_ID"); // S is held, E loaded
    const int number = stored.indexOf("STRDTL_ID");
    QList<QVariantList> rows;
    bool gaps = false;
    for (const Row row : stored) {
        QVariantList values;
        for (int i = 0; i < stored.names().size(); ++i)
            values << row.value(i);
        // The row isn't in the list yet, so the size plus one is its own new number.
        values[number] = rows.size() + 1;
        gaps |= row.toInt("STRDTL_ID") != rows.size() + 1;
        rows << values;
    }
    if (!gaps)
        return;
    deleteData("M_STRDTL", ofClass);
    insertRows("M_STRDTL", stored.names(), rows);
}
}

StoreSections storeSections(const Row &manifest)
{
    StoreSections sections {manifest.toBool("STORE_HELD_DECLARE"), manifest.toBool("STORE_LOAD_DECLARE")};
    if (manifest.text("STATEMENT") != "2")
        return sections;
    const QString mode = manifest.text("TXPRT_MODE");
    const bool ship = isShip(mode);
    sections.held |= ship || mode == "4";
    sections.loaded |= ship && manifest.text("IO_BOUND") == "O";
    return sections;
}

// The grid and the button handlers keep the address of this object or its rows, so it must not
// move. That is why the page holds it through a unique_ptr: a growing vector then moves only the
// pointers.
struct StoresPage::Commodity
{
    explicit Commodity(const ClassSpec &spec) : spec(spec) { }
    const ClassSpec &spec;
    DataSet rows;
    Grid *grid = nullptr;
    GroupBox *box = nullptr;
};

StoresPage::StoresPage(MessageWindow &editor, Kind kind)
    : EditorPage(editor, kind == Held ? "Dutiable Stores Held" : "Dutiable Stores Load", kind == Held ? "Held" : "Load"),
      m_kind(kind), m_units(codeRows("DutiableCode", {}, "UNIT")), m_declared(new QCheckBox(this))
{
    addSaveAndCancel();
    m_declared->setObjectName(kind == Held ? "chckbxSDeclaration" : "chckbxSSDeclaration");
    m_body->addWidget(m_declared);
    auto *sheet = new QWidget;
    auto *places = new QGridLayout(sheet);
    places->setContentsMargins(0, 0, 6, 0);
    addScrolled(sheet);
    for (const ClassSpec &spec : classes) {
        auto made = std::make_unique<Commodity>(spec);
        Commodity &commodity = *made;
        commodity.box = new GroupBox(texts(spec.title), sheet);
        auto *column = new QVBoxLayout(commodity.box);
        commodity.grid = new Grid(commodity.box);
        commodity.grid->setObjectName(kind == Held ? spec.heldGrid : spec.loadedGrid);
        commodity.grid->setRows(
            &commodity.rows, kind == Held ? std::span<const GridColumn>(heldColumns) : loadedColumns,
            [](const char *key) { return texts(key); },
            [this, &spec](const QString &list) { return list == "TYPE" ? typesOf(spec.letter) : unitsOf(spec.letter); });
        // The list given to setRows() holds all units of the class; this narrows the choice to
        // those of the row's type. While a row has no type, all units of the class are offered.
        commodity.grid->model().choices = [this, &spec](const DataSet &rows, const char *column, int row) {
            return qstrcmp(column, "QTY_UNIT") == 0 ? unitsOf(spec.letter, rows.text("TYPE_CODE", row)) : typesOf(spec.letter);
        };
        commodity.grid->setMinimumHeight(150);
        column->addWidget(commodity.grid);
        if (kind == Loaded) {
            // Both handlers check for read-only themselves, because the grid's own requests reach
            // them too and not just the buttons that applyReadOnly() disables. The flush comes
            // first so that an entry still being typed goes to its own row before the new one
            // becomes current.
            const auto append = [this, &commodity] {
                if (m_editor.isReadOnly())
                    return;
                commodity.grid->flush();
                commodity.rows.append();
                commodity.grid->editRow(commodity.rows.recNo());
            };
            const auto remove = [this, &commodity] {
                if (!m_editor.isReadOnly() && !commodity.rows.isEmpty())
                    removeSelected(*commodity.grid, "CAP_STORE_ROW", [&](int row) { return isEmptyRow(commodity.rows, row); });
            };
            auto *buttons = new QHBoxLayout;
            auto *add = new QPushButton(words("CAP_ADD_ITEM"), commodity.box),
                 *drop = new QPushButton(words("CAP_REMOVE_ITEM"), commodity.box);
            for (QPushButton *button : {add, drop})
                button->setFocusPolicy(Qt::NoFocus); // Insert and Delete do the same from the grid
            clickOnce(drop);
            connect(add, &QPushButton::clicked, this, append);
            connect(drop, &QPushButton::clicked, this, remove);
            connect(commodity.grid, &Grid::appendRequested, this, append);
            connect(commodity.grid, &Grid::removeRequested, this, remove);
            buttons->addWidget(add);
            buttons->addWidget(drop);
            buttons->addStretch();
            column->addLayout(buttons);
        }
        watch(commodity.rows);
        const int place = int(m_commodities.size());
        // Held boxes stand two in a line: places 0 to 3 go to (0,0), (0,1), (1,0) and (1,1).
        // Loaded ones stand below each other.
        places->addWidget(commodity.box, kind == Held ? place / 2 : place, kind == Held ? place % 2 : 0);
        m_commodities.push_back(std::move(made));
    }
    applyCaptions(this, editor.objectName());
    connect(m_declared, &QCheckBox::toggled, &editor, &MessageWindow::showChanges);
}

// Defined here because the unique_ptrs can only destroy a Commodity where its type is complete.
StoresPage::~StoresPage() = default;

// Of a type, or of all types of the class.
CodeList StoresPage::unitsOf(const char *letter, const QString &type) const
{
    CodeList units;
    // Comparing with the last unit is enough to drop duplicates, as m_units is read in the order
    // of UNIT: A, A, B gives A, B.
    for (const Row row : m_units)
        if (row.text("CLASS") == QLatin1String(letter) && (type.isEmpty() || sameText(row.text("CODE"), type))
            && (units.isEmpty() || !sameText(units.last().code, row.text("UNIT"))))
            units << CodeItem {row.text("UNIT"), row.text("UNITDESC")};
    return units;
}

void StoresPage::load(const NodePath &)
{
    const Row &header = m_editor.header();
    const bool outbound = header.text("IO_BOUND") == "O";
    m_declared->setText(
        m_kind == Loaded ? texts("CAP_SSDECLARATION") : texts(outbound ? "CAP_SDECLARATION_O" : "CAP_SDECLARATION_I"));
    m_storedDeclared = header.toBool(m_kind == Held ? "STORE_HELD_DECLARE" : "STORE_LOAD_DECLARE");
    m_declared->setChecked(m_storedDeclared);
    // Reads both statuses, although the page shows one, because isArranged() judges the numbers of
    // the whole class.
    Rows stores = selectRows("M_STRDTL", m_editor.message().where());
    // The order matters: if offerRemoval() has deleted rows, the list is outdated, and
    // isArranged() is then skipped in favour of arranging at once. In read-only mode neither is
    // called, so looking at a manifest changes nothing in it.
    const bool isNumbered = !m_editor.isReadOnly() && (offerRemoval(stores) || !isArranged(stores)); // anew, in the same order
    if (isNumbered) {
        arrange();
        stores = selectRows("M_STRDTL", m_editor.message().where());
    }
    const RowIndex shown(stores, {"CLASS", "GOOD_STATUS"});
    for (const auto &commodity : m_commodities) {
        QList<Row> own;
        for (const int at : shown.find({commodity->spec.letter, status()}))
            own << stores.at(at);
        const Where where = m_editor.message().where().is("CLASS", commodity->spec.letter).is("GOOD_STATUS", status());
        // Remembered before the rows are opened again, which may happen with fewer of them.
        const int place = commodity->rows.isActive() ? commodity->rows.recNo() : 0;
        commodity->rows.open("M_STRDTL", where, own);
        // Keeps the position within the new rows: place 5 with three rows left becomes 2, and with
        // none left -1.
        if (isNumbered)
            commodity->rows.setRecNo(qMin(place, int(own.size()) - 1));
        const GridModel &model = commodity->grid->model();
        // A spare column appears only if some row of this grid has text in it. Held stores
        // normally offer no permit or description, but one that a file brought along must be
        // visible to be cleared.
        for (int i = 0; i < model.columnCount(); ++i)
            if (const char *column = model.column(i).column; model.column(i).spare)
                commodity->grid->showColumn(
                    i, std::any_of(own.begin(), own.end(), [&](const Row &store) { return !store.text(column).isEmpty(); }));
    }
}

// A type that the customs service has withdrawn can't be declared any more, nor can what a file gives no type, which no list
// shows. True: some rows are gone.
bool StoresPage::offerRemoval(const Rows &stores)
{
    const RowIndex types(codeRows("DC_TYPE", {}, "CLASS, CODE"), {"CLASS", "CODE"});
    QList<Where> unknown;
    // Looks at this page's status alone, so each page asks about its own rows. A row that has a
    // class but no type is passed over, since the grid shows it and the user can still complete
    // it.
    for (const Row row : stores)
        if (row.text("GOOD_STATUS") == status() && (!row.text("TYPE_CODE").isEmpty() || row.text("CLASS").isEmpty())
            && !types.first({row.value("CLASS"), row.value("TYPE_CODE")}).exists())
            unknown << Where {{"CLASS", row.value("CLASS")}, {"STRDTL_ID", row.value("STRDTL_ID")}};
    // The flag is set only when there is something to ask, and nothing resets it. After a refusal
    // the page therefore doesn't repeat the question at each load.
    if (unknown.isEmpty() || std::exchange(m_asked, true))
        return false;
    const QString question = texts("MSG_DEL_INVALID_SH1") + "\n" + texts("MSG_DEL_INVALID_SH2");
    return MessageDlgC(question, mtConfirmation, mbYesNo) == mrYes
        && deleteData("M_STRDTL", m_editor.message().where().anyOf(unknown)) > 0;
}

// Adds a held row for each type that has none, then closes the gaps in each class. It works on the
// database and not on the grids' rows, so load() has to read them again afterwards.
void StoresPage::arrange()
{
    const Where manifest = m_editor.message().where();
    Transaction transaction; // whoever numbers stores holds the manifest's row
    // Locking the row of M_CM makes users who number stores wait for each other. If someone else
    // has the manifest open, missing types are still added at the end, but existing numbers stay,
    // as the other user's rows still refer to them.
    const bool shared = aVexo_common->IsViewByOtherUsr(lockRows("M_CM", manifest, "LOCK_USR").first().text("LOCK_USR"));
    for (const ClassSpec &spec : classes) {
        const Where ofClass = Where(manifest).is("CLASS", spec.letter);
        const RowIndex held(selectRows("M_STRDTL", Where(ofClass).is("GOOD_STATUS", "S")), {"TYPE_CODE"});
        int next = 0;
        for (const CodeItem &type : typesOf(spec.letter)) {
            if (!held.find({type.code}).isEmpty())
                continue;
            // Zero means that the database hasn't been asked yet. If the highest number is 7 and
            // two types are missing, they get 8 and 9 with a single query.
            next = next ? next + 1 : nextStoreNumber(ofClass);
            insertData("M_STRDTL",
                {{"UMR", m_editor.message().values.first()}, {"CLASS", spec.letter}, {"STRDTL_ID", next},
                    {"TYPE_CODE", type.code}, {"GOOD_STATUS", "S"}});
        }
        if (!shared)
            closeGaps(ofClass);
    }
    transaction.commit();
}

// New rows get their numbers as they are saved, behind all others of their class: two users may enter some at once.
void StoresPage::number(Commodity &commodity)
{
    static constexpr const char *entered[] {"TYPE_CODE", "QTY_UNIT", "QTY", "PERMIT", "GOOD_DESC"};
    DataSet &rows = commodity.rows;
    const Where ofClass = m_editor.message().where().is("CLASS", commodity.spec.letter);
    const RowIndex stored(selectRows("M_STRDTL", ofClass), {"STRDTL_ID"});
    // A save may have been committed although its answer never arrived, and then the row still
    // counts as new here. If the row stored under its number agrees in all the entered columns, it
    // is taken as saved and keeps that number instead of getting a second one.
    const auto isSaved = [&](int row) { // even when the answer got lost
        const Row there = stored.first({rows.value("STRDTL_ID", row)});
        const auto same = [&](const char *column) { return there.text(column) == rows.text(column, row); };
        return !rows.isNew(row)
            || (rows.toInt("STRDTL_ID", row) > 0 && there.exists() && std::all_of(std::begin(entered), std::end(entered), same));
    };
    int next = nextStoreNumber(ofClass);
    // With 6 as the highest stored number, two new rows get 7 and 8. A number left from a failed
    // attempt is replaced. The status can be fixed to E because only the loaded page lets the user
    // append rows; those of held stores come from arrange().
    rows.changeWhere([&](int row) { return !isSaved(row); },
        [&] {
            rows.setValue("UMR", m_editor.message().values.first());
            rows.setText("CLASS", commodity.spec.letter);
            rows.setText("GOOD_STATUS", "E");
            rows.setValue("STRDTL_ID", next++);
        });
}

bool StoresPage::isChanged() const
{
    return m_declared->isChecked() != m_storedDeclared
        || std::any_of(
            m_commodities.begin(), m_commodities.end(), [](const auto &commodity) { return commodity->rows.isChanged(); });
}

// Finishes open cell edits first, then tidies the rows, and only then asks isChanged(), so that
// the answer covers what was typed last. An entry that can't be finished is reported and nothing
// is written.
bool StoresPage::save()
{
    try {
        for (const auto &commodity : m_commodities)
            commodity->grid->finish();
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return false;
    }
    for (const auto &commodity : m_commodities) {
        // Held rows stay even without a quantity, since each type must keep its row.
        if (m_kind == Held)
            continue;
        DataSet &rows = commodity->rows;
        rows.changeWhere([&](int row) { return isEmptyRow(rows, row); }, [&] { rows.remove(); });
        rows.changeWhere([&](int row) { return rows.isNull("QTY", row); }, [&] { rows.setValue("QTY", 0); });
        rows.changeWhere([&](int row) { return rows.isNull("TYPE_CODE", row) && !rows.isNull("QTY_UNIT", row); },
            [&] { rows.setText("QTY_UNIT", {}); }); // which a type would have given
    }
    if (!isChanged())
        return true;
    const bool declared = m_declared->isChecked();
    const bool done =
        action({texts, m_kind == Held ? "SYS_SAVE_SH" : "SYS_SAVE_SL", m_editor.logArguments()}, [&](Transaction &t) {
            // Stands before the numbering on purpose: the update takes hold of the manifest's row,
            // as arrange() does with its lock, so two users can't work out the same next number.
            updateData(
                "M_CM", {{m_kind == Held ? "STORE_HELD_DECLARE" : "STORE_LOAD_DECLARE", declared}}, m_editor.message().where());
            for (const auto &commodity : m_commodities) {
                number(*commodity);
                commodity->rows.updateBatch();
            }
            m_editor.resetStatus(t);
        });
    if (done) {
        // Only a successful save moves the comparison value; after a failure isChanged() still
        // reports the page as changed.
        m_storedDeclared = declared;
        m_editor.recordSaved();
    }
    return done;
}

void StoresPage::cancel()
{
    m_declared->setChecked(m_storedDeclared);
    for (const auto &commodity : m_commodities)
        commodity->rows.cancelBatch();
}

QString StoresPage::alert() const
{
    return texts(m_kind == Held ? "ALERT_DSH" : "ALERT_DSL");
}

QWidget *StoresPage::focusField(const QString &control)
{
    Grid *found = nullptr;
    // Goes on after a match so that each of the other boxes loses its mark. If no grid has that
    // name, the result is null and the focus stays where it was.
    for (const auto &commodity : m_commodities) {
        const bool here = control == commodity->grid->objectName();
        commodity->box->point(here);
        if (here)
            found = commodity->grid;
    }
    if (found) {
        found->setFocus();
        reveal(found);
    }
    return found;
}

void StoresPage::applyReadOnly(bool readOnly)
{
    m_declared->setEnabled(!readOnly);
    for (const auto &commodity : m_commodities)
        commodity->grid->setEditable(!readOnly);
    // The search is recursive, so it also reaches the add and remove buttons inside the boxes.
    for (QPushButton *button : findChildren<QPushButton *>())
        button->setEnabled(!readOnly);
}
