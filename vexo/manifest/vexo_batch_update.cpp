/*
 * Shows the cargo items of one manifest in a grid, with their document numbers in editable
 * columns, and changes those numbers for many items at once. A search fills DocumentTable, which
 * joins the rows read from the database to a CargoDocuments object holding the edits. Adding,
 * replacing and typing change that object alone; save() writes it in one action and reads the same
 * search again. As reading discards unsaved edits, the ways to a new search or out of the dialog
 * first ask whether to save.
 */
#include "vexo/manifest/vexo_batch_update.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "commkit/progress.h"
#include "commkit/searchbox.h"
#include "platform/ui/binding.h"
#include "platform/ui/grid.h"
#include "platform/ui/icons.h"
#include "vexo/manifest/documents.h"
#include "vexo_comm/action.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSet>
#include <QTableView>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_batch_update.lng");
const Texts changeTexts("vexo_change_licence.lng");

constexpr int numberLength = 20; // of a document's number

// Columns before and behind those of the documents.
struct ItemColumn
{
    const char *column, *title;
    // Width in average characters, which gridOf() turns into pixels: at 7 pixels a character, 18
    // gives 18 * 7 + 12 = 138.
    int share;
};
constexpr ItemColumn before[] = {{"MASTER_REF", "CAP_COL_MAS_NO", 18}, {"HSE_REF1", "CAP_COL_HSE_REF_1", 16},
    {"CNOR_NAME", "CAP_COL_CNSNR_NAME", 18}, {"GOOD_DESC", "CAP_COL_GD_DESC", 26}};
constexpr ItemColumn behind[] = {{"HSE_REF2", "CAP_COL_HSE_REF_2", 12}, {"HSE_REF3", "CAP_COL_HSE_REF_3", 12},
    {"HSE_REF4", "CAP_COL_HSE_REF_4", 12}, {"HSE_REF5", "CAP_COL_HSE_REF_5", 12}};
constexpr int documentShare = 14;

// The condition for edtLicenceNo is made in search(), because the numbers are in M_SD, a table
// that the query of the grid doesn't join.
constexpr Criterion criteria[] = {
    {"edtMasterNo", "CAP_COL_MAS_NO", "M_MASTER.MASTER_REF", Find::Loose},
    {"edtHouseNo", "CAP_HOUSE_NO", "M_CNSGNT.HSE_REF1,M_CNSGNT.HSE_REF2,M_CNSGNT.HSE_REF3,M_CNSGNT.HSE_REF4,M_CNSGNT.HSE_REF5",
        Find::Loose},
    {"edtGoodsDesc", "CAP_COL_GD_DESC", "M_CARGO.GOOD_DESC", Find::Loose},
    {"edtConsignor", "CAP_COL_CNSNR_NAME", "M_CNSGNT.CNOR_NAME", Find::Loose},
    {"edtLicenceNo", "CAP_LICENCE_NO", "", Find::Loose},
};

// The items found, their first documents and what else tells them apart. Only the documents can be typed into.
class DocumentTable : public QAbstractTableModel
{
public:
    DocumentTable(int shown, QObject *parent) : QAbstractTableModel(parent), m_shown(shown) { }

    void read(const QString &umr, const Where &search)
    {
        // The reset makes the views drop their indexes, which would otherwise point into rows and
        // items that are being exchanged.
        beginResetModel();
        // Replaces the former documents together with their unsaved edits, so callers have to save
        // or ask beforehand.
        m_documents.emplace(umr);
        m_rows = Connection::instance().read(
            "SELECT M_CARGO.MASTER_ID, M_CARGO.CON_ID, M_CARGO.CARGO_ID, MASTER_REF, HSE_REF1, HSE_REF2, HSE_REF3, HSE_REF4,"
            " HSE_REF5, CNOR_NAME, GOOD_DESC FROM M_CARGO"
            " JOIN M_CNSGNT ON M_CNSGNT.UMR = M_CARGO.UMR AND M_CNSGNT.MASTER_ID = M_CARGO.MASTER_ID"
            " AND M_CNSGNT.CON_ID = M_CARGO.CON_ID"
            " JOIN M_MASTER ON M_MASTER.UMR = M_CARGO.UMR AND M_MASTER.MASTER_ID = M_CARGO.MASTER_ID"
                + search.clause() + " ORDER BY M_CARGO.MASTER_ID, M_CARGO.CON_ID, M_CARGO.CARGO_ID",
            search.values(), {"M_CARGO", "M_CNSGNT", "M_MASTER"});
        m_items.clear();
        // m_items runs parallel to m_rows: the entry at a row's position is that item's number
        // within m_documents. rowOf() relies on these numbers ascending, hence the ORDER BY on the
        // three ids.
        for (const Row row : m_rows)
            m_items << m_documents->find(row.toInt("MASTER_ID"), row.toInt("CON_ID"), row.toInt("CARGO_ID"));
        endResetModel();
    }

    const CargoDocuments &documents() const { return *m_documents; }
    // -1 for a row that doesn't exist, such as that of an invalid current cell.
    int item(int row) const { return m_items.value(row, -1); }
    int rowOf(int item) const // or of the one that took its place
    {
        // With items 2, 5 and 9, item 5 gives row 1, the absent 6 gives row 2, and 12 is held at
        // the last row, 2. An empty table gives -1.
        return qMin(int(std::lower_bound(m_items.begin(), m_items.end(), item) - m_items.begin()), rowCount() - 1);
    }
    // m_documents is empty until the first read(), and the first search already asks for changes
    // before it reads.
    bool isChanged() const { return m_documents && m_documents->isChanged(); }
    // Items that have as many documents as they may don't get another: their rows stay bold.
    bool add(const QString &number)
    {
        // Bold rows refer to the latest addition, so the marks of the one before go first.
        m_full.clear();
        // A full item doesn't end the loop: the others still get the number, and the result tells
        // whether all of them did.
        for (const int item : std::as_const(m_items))
            if (!m_documents->add(item, number, m_shown))
                m_full << item;
        changed();
        return m_full.isEmpty();
    }
    void replace(const QString &old, const QString &number)
    {
        // Confined to the items of the rows shown; those that the search left out keep their
        // numbers.
        m_documents->replace(m_items, old, number);
        changed();
    }
    void markLong() { m_marksLong = true; } // from now on, items with more documents than columns are red

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_items.size()); }
    int columnCount(const QModelIndex & = {}) const override { return int(std::size(before) + std::size(behind)) + m_shown; }
    int document(int column) const // its place, or -1
    {
        // With 4 columns in front and 10 shown documents, column 4 is place 0, column 13 is place
        // 9, and columns 3 and 14 give -1.
        const int place = column - int(std::size(before));
        return place >= 0 && place < m_shown ? place : -1;
    }
    // Not for document columns, which have no entry in either array. With 10 documents shown,
    // column 14 becomes 14 - 4 - 10 = 0, the first of `behind`.
    const ItemColumn &itemColumn(int column) const
    {
        return column < int(std::size(before)) ? before[column] : behind[column - int(std::size(before)) - m_shown];
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        const int item = m_items.at(index.row()), place = document(index.column());
        // What m_cut has to say about a shortened number goes before the usual answer for the same
        // role.
        if (place >= 0)
            if (const QVariant mark = m_cut.data({item, place}, m_documents->number(item, place), role); !mark.isNull())
                return mark;
        switch (role) {
        case Qt::DisplayRole:
        case Qt::EditRole:
            return place >= 0 ? m_documents->number(item, place) : m_rows[index.row()].text(itemColumn(index.column()).column);
        case Qt::FontRole: {
            QFont font;
            font.setBold(m_full.contains(item));
            return font;
        }
        // Red needs both markLong() and more documents than columns, so long rows stay uncoloured
        // until something has been saved.
        case Qt::ForegroundRole:
            return m_marksLong && hidden(item) > 0 ? QVariant(warningColour()) : QVariant();
        default:
            return {};
        }
    }
    bool setData(const QModelIndex &index, const QVariant &value, int role) override
    {
        const int item = m_items.at(index.row()), place = document(index.column());
        // This role records that a text was shortened and leaves the number itself as it is, which
        // is why it doesn't end in true.
        if (role == GridModel::Loss)
            m_cut.set({item, place}, m_documents->number(item, place), value.toString());
        if (role != Qt::EditRole || place < 0)
            return false;
        m_documents->setNumber(item, place, strip(value.toString()));
        changed();
        return true;
    }
    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        return QAbstractTableModel::flags(index) | (document(index.column()) < 0 ? Qt::NoItemFlags : Qt::ItemIsEditable);
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
            return document(section) < 0 ? texts(itemColumn(section).title) : texts("CAP_COL_SD", document(section) + 1);
        // How many documents the columns have no room for.
        const int more = orientation == Qt::Vertical ? hidden(m_items.at(section)) : 0;
        // An item with 13 documents and 10 columns shows +3; one whose documents all fit has an
        // empty header.
        if (role == Qt::DisplayRole)
            return more > 0 ? "+" + QString::number(more) : QString();
        return role == Qt::ToolTipRole && more > 0 ? texts("HINT_MORE", more) : QVariant();
    }

private:
    // Negative while columns are free: 4 documents in 10 columns give -6. Callers therefore test
    // for more than 0.
    int hidden(int item) const { return m_documents->count(item) - m_shown; }
    // One command can alter many rows and their number of documents, so the whole table and the
    // vertical header are announced. It needs at least one row to form its indexes, which
    // hasItems() checks before an addition or a replacement.
    void changed()
    {
        emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
        emit headerDataChanged(Qt::Vertical, 0, rowCount() - 1);
    }

    int m_shown;
    std::optional<CargoDocuments> m_documents;
    Rows m_rows;
    QList<int> m_items; // of the rows
    CutCells m_cut;
    // Holds item numbers as in m_items, not rows.
    QSet<int> m_full;
    bool m_marksLong = false;
};

class NumberDelegate : public CellDelegate
{
    using CellDelegate::CellDelegate;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        return line(parent, {.maxLength = numberLength});
    }
};

// Says once that the end of a number is missing, before it reaches many items.
bool isWhole(const QLineEdit *number)
{
    try {
        // Relies on the Binding that was created on the edit as its child; an edit without one
        // must not be passed in here. Its Error carries the text for the message.
        number->findChild<Binding *>()->requireWhole();
        return true;
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return false;
    }
}

// Asks for the number to replace and the one to put in its place; an empty one deletes the documents.
class TfrmUpdateLic : public TPopForm
{
public:
    TfrmUpdateLic(QAbstractButton *button, std::function<void(const QString &old, const QString &number)> replace)
        : TPopForm(button->window()), m_replace(std::move(replace))
    {
        setObjectName("frmUpdateLic");
        auto *layout = new QVBoxLayout(this);
        // Goes through the addresses of the two members, as the edits themselves are created in
        // this loop.
        for (const auto &[edit, name, label] : {std::tuple {&edtOrgLicenceNo, "edtOrgLicenceNo", "lblOrgLicenceNo"},
                 {&edtNewLicenceNo, "edtNewLicenceNo", "lblNewLicenceNo"}}) {
            auto *caption = named(label, new QLabel);
            *edit = new QLineEdit;
            (*edit)->setObjectName(name);
            new Binding(*edit, {.maxLength = numberLength});
            caption->setBuddy(*edit);
            layout->addWidget(caption);
            layout->addWidget(*edit);
        }
        layout->addWidget(okAndCancel(this, "btnUpdate", "btnClose"));
        applyCaptions(this);
        setMinimumWidth(360);
        SetSpeedButton(button);
    }
    // Each refusal returns with the form still open and the input kept. The order matters: both
    // numbers are checked before m_replace runs, because the replacement reaches all rows at once.
    void accept() override
    {
        const QString old = strip(edtOrgLicenceNo->text());
        if (old.isEmpty()) {
            MessageDlgC(changeTexts("MSG_BLANK_OLD_SD"), mtInformation);
            edtOrgLicenceNo->setFocus();
            return;
        }
        if (!isWhole(edtOrgLicenceNo) || !isWhole(edtNewLicenceNo))
            return;
        m_replace(old, strip(edtNewLicenceNo->text()));
        TPopForm::accept();
    }

protected:
    // Without a new number the documents are deleted: Enter goes on to it, and from there to the button as long as it is empty.
    void keyPressEvent(QKeyEvent *event) override
    {
        const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        const QWidget *at = focusWidget();
        if (isEnter && (at == edtOrgLicenceNo || (at == edtNewLicenceNo && isBlank(edtNewLicenceNo->text()))))
            focusNextChild();
        else
            TPopForm::keyPressEvent(event);
    }
    // A click or a command elsewhere, such as Save, doesn't pass by what was typed: Replace or Close comes first.
    bool isChanged() const override { return !isBlank(edtOrgLicenceNo->text() + edtNewLicenceNo->text()); }
    bool leave() override { return false; }

private:
    std::function<void(const QString &old, const QString &number)> m_replace;
    QLineEdit *edtOrgLicenceNo, *edtNewLicenceNo;
};

class TfrmBatchUpdateLic : public QDialog
{
public:
    TfrmBatchUpdateLic(const DialogContext &manifest, bool amendment);
    bool hasSaved() const { return m_saved; }
    // Escape comes here directly and close() by way of QDialog's close event, so both ask the same
    // questions.
    void reject() override
    {
        // With no rows, askToAdd() would refuse for want of items and the dialog could not be
        // closed. It goes before mayDrop(), because a number it adds is itself a change to be
        // saved.
        if ((!m_table->rowCount() || askToAdd()) && mayDrop())
            QDialog::reject();
    }

private:
    void search();
    void read();
    void closeCell(); // what was typed there counts, also when a button was pressed by its letter
    bool add();
    void change();
    bool save();
    bool askToAdd(); // what was typed for all items, and not added yet; false: the user wants to go on here
    bool mayDrop(); // asks about what isn't saved yet
    bool hasItems() const;

    // A reference, so the context has to outlive the dialog; updateDocuments() ensures that by
    // waiting in exec().
    const DialogContext &m_manifest;
    const bool m_amendment;
    const int m_shown;
    Search m_search;
    SearchBox *m_box;
    DocumentTable *m_table;
    QTableView *grid;
    QLineEdit *edtAddLicenceNo;
    QPushButton *btbtnChange;
    // Stays true when later edits are dropped, because the caller has to know of the earlier save.
    bool m_saved = false;
};

int shownDocuments()
{
    const QString columns = Host::instance().data->parameter("VEXO", "BATCHUPDATELICENCE");
    // Without the parameter there are 10 columns. A text that is no number converts to 0 and is
    // raised to 1; values above CargoDocuments::most are lowered to it.
    return columns.isEmpty() ? 10 : qBound(1, columns.toInt(), CargoDocuments::most);
}

QTableView *gridOf(DocumentTable *table)
{
    auto *grid = named("grid", new QTableView);
    grid->setModel(table);
    grid->setWordWrap(false);
    grid->setItemDelegate(new NumberDelegate(grid));
    // A click on the current cell would open it only later, and lose what is typed meanwhile.
    QAbstractItemView::EditTriggers triggers = QAbstractItemView::AllEditTriggers;
    grid->setEditTriggers(triggers.setFlag(QAbstractItemView::SelectedClicked, false));
    grid->horizontalHeader()->setSectionsMovable(true);
    grid->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    const int letter = grid->fontMetrics().averageCharWidth();
    for (int column = 0; column < table->columnCount(); ++column)
        grid->setColumnWidth(
            column, letter * (table->document(column) < 0 ? table->itemColumn(column).share : documentShare) + 12);
    return grid;
}

TfrmBatchUpdateLic::TfrmBatchUpdateLic(const DialogContext &manifest, bool amendment)
    : QDialog(manifest.owner), m_manifest(manifest), m_amendment(amendment), m_shown(shownDocuments())
{
    setObjectName("frmBatchUpdateLic");
    auto *layout = new QVBoxLayout(this);
    m_box = new SearchBox({criteria, "", "btbtnGSSearch", "btBtnCargoReset"}, texts);
    layout->addWidget(m_box);
    connect(m_box, &SearchBox::asked, this, &TfrmBatchUpdateLic::search);

    const auto button = [this](const char *name, auto run) {
        auto *made = named(name, new QPushButton);
        // An auto-default button would be pressed by Enter in a field of the dialog, in addition
        // to what the field does with that key.
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, run);
        return made;
    };
    auto *line = new QHBoxLayout;
    layout->addLayout(line);
    auto *caption = named("lblAddLicenceNo", new QLabel);
    edtAddLicenceNo = named("edtAddLicenceNo", new QLineEdit);
    new Binding(edtAddLicenceNo, {.maxLength = numberLength});
    caption->setBuddy(edtAddLicenceNo);
    connect(edtAddLicenceNo, &QLineEdit::returnPressed, this, &TfrmBatchUpdateLic::add);
    line->addWidget(caption);
    line->addWidget(edtAddLicenceNo);
    line->addWidget(button("btbtnAdd", [this] { add(); }));
    line->addSpacing(20);
    btbtnChange = button("btbtnChange", [this] { change(); });
    line->addWidget(btbtnChange);
    line->addStretch();

    m_table = new DocumentTable(m_shown, this);
    grid = gridOf(m_table);
    layout->addWidget(grid, 1);

    auto *buttons = new QDialogButtonBox;
    // Always open: a number that is still being typed reaches the table when the button takes the focus.
    buttons->addButton(button("btbtnSave", [this] { askToAdd() && save(); }), QDialogButtonBox::ActionRole);
    buttons->addButton(button("btbtnClose", [this] { close(); }), QDialogButtonBox::ActionRole);
    layout->addWidget(buttons);
    applyCaptions(this);
    resize(1000, 600);
    // Comes last, as the first search already uses the search box, the table and the grid.
    search();
}

void TfrmBatchUpdateLic::search()
{
    if (!mayDrop())
        return;
    m_search = m_box->search();
    // A lone * adds no condition. As an EXISTS it would drop the items that have no document at
    // all.
    if (const QString document = m_box->text("edtLicenceNo"); !document.isEmpty() && document != "*") {
        // EXISTS keeps an item with two matching documents to one row, where a join would repeat
        // it.
        const Where number = Where().like("M_SD.DOC_REF", likePattern(document));
        m_search.where.raw(
            QStringLiteral("EXISTS (SELECT 1 FROM M_SD WHERE %1 AND %2)").arg(documentsOfCargo, number.sql()), number.values());
    }
    read();
}

void TfrmBatchUpdateLic::read()
{
    const QString umr = m_manifest.message.values.first().toString();
    // The manifest's UMR is part of the condition whatever was searched for. m_search is kept so
    // that save() can read the same selection again.
    m_table->read(umr, Where {{"M_CARGO.UMR", umr}}.all(m_search.where));
}

bool TfrmBatchUpdateLic::hasItems() const
{
    if (!m_table->rowCount())
        MessageDlgC(texts("MSG_NO_SEL_CAR"), mtInformation);
    return m_table->rowCount();
}

// Moving the focus from the cell's editor to the grid makes the editor hand over its text and
// close. With the focus elsewhere nothing happens.
void TfrmBatchUpdateLic::closeCell()
{
    if (grid->isAncestorOf(focusWidget()))
        grid->setFocus();
}

// True: every item has the number.
bool TfrmBatchUpdateLic::add()
{
    closeCell();
    if (!hasItems())
        return false;
    const QString number = strip(edtAddLicenceNo->text());
    if (number.isEmpty()) {
        MessageDlgC(texts("MSG_ASK_NEW_SD"), mtInformation);
        edtAddLicenceNo->setFocus();
        return false;
    }
    if (!isWhole(edtAddLicenceNo))
        return false;
    edtAddLicenceNo->clear(); // Enter again would add it once more
    // False when at least one item was full. askToAdd() passes that on, so Save stops after the
    // warning; pressed again, it finds the field empty and saves.
    const bool all = m_table->add(number);
    if (!all)
        MessageDlgC(texts("MSG_ERR_SD_MODIFIED") + "\n" + texts("MSG_ERR_EXC_99_SD"), mtWarning);
    return all;
}

void TfrmBatchUpdateLic::change()
{
    if (hasItems())
        (new TfrmUpdateLic(btbtnChange, [this](const QString &old, const QString &number) {
            m_table->replace(old, number);
        }))->Show();
}

bool TfrmBatchUpdateLic::save()
{
    grid->setFocus(); // also when the button was pressed by its letter
    if (!m_table->isChanged())
        return true;
    const QStringList items = m_table->documents().changedItems();
    constexpr int named = 50; // in the log
    // With 73 changed items the log gets the first 50 and an ellipsis; the full count goes in
    // separately.
    const QString list = items.mid(0, named).join(", ") + (items.size() > named ? ", ..." : "");
    Progress progress(texts("CAP_SAVING"), 100, Progress::Unstoppable);
    // The documents and the manifest's return to prepared are written within the same action. If
    // it fails, the table keeps its edits and nothing is read again.
    const bool done = action({texts, "LOG_SAV_CAR_INFO", {items.size(), m_manifest.message.text(), list}}, [&](Transaction &t) {
        m_table->documents().save(m_amendment, [&](int percent) { progress.reach(percent); });
        m_manifest.resetToPrepared(t);
    });
    if (!done)
        return false;
    m_saved = true;
    m_table->markLong();
    const QModelIndex cell = grid->currentIndex();
    // Noted before read(), since a changed number may no longer fit the search and rows can move
    // up. If item 5 leaves 2, 5 and 9, the cursor stays in row 1, now on item 9.
    const int item = m_table->item(cell.row());
    read();
    grid->setCurrentIndex(m_table->index(m_table->rowOf(item), cell.column()));
    MessageDlgC(texts("MSG_SD_MODIFIED1") + "\n" + texts("MSG_SD_MODIFIED2", m_shown, m_shown), mtInformation);
    return true;
}

// It may have been meant for one item, and stand in its cell by now. A search leaves it where it is: it may be meant for what will
// be found.
bool TfrmBatchUpdateLic::askToAdd()
{
    const QString number = strip(edtAddLicenceNo->text());
    if (number.isEmpty())
        return true;
    if (!hasItems())
        return false;
    const int answer = MessageDlgC(texts("MSG_ASK_ADD", number, m_table->rowCount()), mtConfirmation, mbYesNoCancel);
    // Cleared, so that the same number isn't asked about at the next Save or Close.
    if (answer == mrNo)
        edtAddLicenceNo->clear();
    // Yes counts only if all items took the number, No lets the caller go on without it, and
    // Cancel stops the caller.
    return answer == mrYes ? add() : answer == mrNo;
}

bool TfrmBatchUpdateLic::mayDrop()
{
    // Has to precede the test for changes, or a number still being typed in a cell would go
    // unnoticed.
    closeCell();
    if (!m_table->isChanged())
        return true;
    const int answer = MessageDlgC(texts("MSG_ASK_SAVE"), mtConfirmation, mbYesNoCancel);
    // After Yes the save must succeed, otherwise the caller stops and the edits remain. After No
    // the caller goes on and they are lost.
    return answer == mrYes ? save() : answer == mrNo;
}

}

bool updateDocuments(const DialogContext &manifest, bool amendment)
{
    TfrmBatchUpdateLic dialog(manifest, amendment);
    dialog.exec();
    // The result of exec() wouldn't tell, since the dialog is also left by reject() after a
    // successful save.
    return dialog.hasSaved();
}
