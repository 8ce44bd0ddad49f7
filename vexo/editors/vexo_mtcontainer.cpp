/*
 * Edits an empty-container message on top of the general bill editor: the tables here describe its
 * levels, pages and lists, and the class changes how records are named, added and deleted. What
 * sets it apart is AMEND_IND, the mark on each bill. New bills get "I" and can be removed
 * outright, while those marked "A" are kept and turned to "D". That mark then shows in the
 * captions and the tree, and keeps the bill out of further deletions.
 */
#include "vexo/editors/vexo_mtcontainer.h"
#include "commkit/captions.h"
#include "vexo/bills/references.h"
#include "vexo/editors/deltaheader.h"
#include "vexo/outline/records.h"
#include "vexo/validation/formats.h"
#include "vexo/window/msgopen.h"

// Besides being cleared when the editor is left, it becomes null by itself if the window is
// destroyed.
QPointer<TfrmEmptyContainer> frmEmptyContainer;

namespace {

const Texts texts("vexo_mtcontainer.lng");
const WindowType window("EMMT01", [](const MessageKey &message, QWidget *parent) {
    frmEmptyContainer = new TfrmEmptyContainer(message, parent);
    QObject::connect(frmEmptyContainer, &MessageWindow::left, [] { frmEmptyContainer = nullptr; });
    return frmEmptyContainer;
});

// A bill says what this message does to it: "I" adds it, "A" was sent before, "D" was sent before and goes.
constexpr char deleted[] = " (Deleted)";

// The place in this array is the level that askNew() and askDeletion() get: 0 for bills, 1 for
// consignments, 2 for cargo. Captions are built from the row alone, so they have to be updated
// when a column used here changes.
constexpr LevelSpec levels[] = {
    {"MASTER", "Master", "CAP_A_MASTER",
        [](const Row &bill) {
            return billCaption(0, bill.text("MASTER_REF"), bill.text("CONSOLIDATION"))
                + (bill.text("AMEND_IND") == "D" ? deleted : "");
        },
        "MASTER_REF"},
    {"CNSGNT", "Consignment", "CAP_A_CNSGNT",
        [](const Row &row) {
            return joinReferences({row.text("HSE_REF1"), row.text("HSE_REF2"), row.text("HSE_REF3"), row.text("HSE_REF4"),
                       row.text("HSE_REF5")})
                + "[" + row.text("CON_ID") + "]";
        }},
    {"CARGO", "Cargo", "CAP_A_CARGO", [](const Row &cargo) { return cargoCaption(cargo.toInt("CARGO_ID")); }},
};

// clang-format off
const RecordSpec records[] = {
    {.name = "General", .section = General, .depth = 0, .alert = "ALERT_GENERAL", .log = "SYS_SAVE_GENERAL", .fields = deltaHeaderFields,
        .rules = deltaHeaderRules, .loaded = loadDeltaHeader, .arrange = pages::nameVoyage, .saving = pages::dropEstimate, .button = showSender},
    pages::billPage,
    pages::consignmentPage,
    pages::cargoPage,
};
// clang-format on

constexpr GridColumn billColumns[] = {
    {"MASTER_REF", "CAP_MASTER_REF", 30},
    {"CONSOLIDATION", "CONSOLIDATION_DISPLAYLABEL", 22, "CONSOLIDATION"},
    {"PART_SHIPMENT", "PART_SHIPMENT_DISPLAYLABEL", 19, "PART_SHIPMENT"},
    {"TRAFFIC", "TRAFFIC_DISPLAYLABEL", 22},
    {"AMEND_IND", "AMEND_IND_DISPLAYLABEL", 15, "AMEND_IND"},
};
constexpr Criterion billCriteria[] = {
    {"edtSMRef", "CAP_MASTER_REF", "MASTER_REF"},
    {"cmbxConsolidation", "CONSOLIDATION_DISPLAYLABEL", "CONSOLIDATION", Find::Code, "CONSOLIDATION"},
};

// What no bill uses is asked for in manifests only; it is the last criterion of their lists.
ListSpec withoutUnused(ListSpec list)
{
    // Takes off the last criterion of a copy; the list shared with manifests keeps its own. The
    // list must have at least one.
    list.criteria = list.criteria.first(list.criteria.size() - 1);
    return list;
}

// clang-format off
const ListSpec lists[] = {
    {.name = "Master", .grid = "wgMSearch", .find = "btbtnMSSearch", .reset = "btBtnMSReset",
        .close = "spdbtnMSClose", .section = Master, .depth = 0, .table = "MASTER", .actions = "Master", .count = "CAP_MASTER_COUNT",
        .hint = "HINT_NO_BILLS", .columns = billColumns, .criteria = billCriteria},
    consignmentList,
    cargoList,
    withoutUnused(containerList),
    withoutUnused(forwarderList),
    referenceList,
    queryItemList,
};
// clang-format on
constexpr OtherPage others[] = {{"GovQueryItem", ReferenceDetails, 2, makeQueryItemPage}};

const EditorSpec emptyContainers {Master, false, texts, levels, records, lists, others};

}

TfrmEmptyContainer::TfrmEmptyContainer(const MessageKey &message, QWidget *parent) : BillEditor(emptyContainers, message, parent)
{
    setObjectName("frmEmptyContainer");
    applyCaptions(this);
    // Called here and not in the base constructor, where virtual calls wouldn't reach the
    // overrides of this class yet.
    start();
}

// The caption carries a fixed English ending, which is replaced here by the translated one. "AB12
// (Deleted)" goes to the base class as "AB12", and the translation is added to what comes back.
QString TfrmEmptyContainer::nodeText(const NodePath &node, const QString &caption) const
{
    return caption.endsWith(deleted)
        ? BillEditor::nodeText(node, caption.chopped(qsizetype(strlen(deleted)))) + " " + texts("TREE_CAP_DELETED")
        : BillEditor::nodeText(node, caption);
}

std::optional<Fields> TfrmEmptyContainer::askNew(int level)
{
    std::optional<Fields> fields = BillEditor::askNew(level);
    if (level == 0 && fields)
        *fields << qMakePair(QString("AMEND_IND"), QVariant("I"));
    // A closed page means that the bill above is marked as deleted, so it gets no new
    // consignments, whatever was answered before.
    if (level == 1 && page()->isClosed()) {
        MessageDlgC(texts("MSG_MASTER_DELETED"), mtInformation);
        return {};
    }
    if (level == 2)
        *fields += Fields {{"CONTAINERIZED", true}, {"CAR_PKGTYPE", "CN"}, {"GOOD_DESC", "Empty Container"}};
    return fields;
}

// Bills that go already, and those with a mark of others, are left out.
int TfrmEmptyContainer::askDeletion(int level, QList<int> &numbers)
{
    // These serve consignments and cargo; for bills both are replaced below.
    const char *one = level == 1 ? "MSG_DEL_CNSGNT" : "MSG_DEL_CARGO", *several = "MSG_DEL_SELECTED";
    if (level == 0) {
        QList<int> added, sent;
        // Sorts the chosen bills by mark. Of 1, 2 and 3 marked "I", "A" and "D", 1 is added and 2
        // is sent; 3 is left out with a message, and the question is MSG_DEL_MASTER3 for 2 bills.
        for (const Row bill : selectRows("DELTA_MASTER", message().where()))
            if (const int number = bill.toInt("MASTER_ID"); numbers.contains(number))
                if (const QString mark = bill.text("AMEND_IND"); mark == "I" || mark == "A")
                    (mark == "I" ? added : sent) << number;
        if (added.size() + sent.size() < numbers.size())
            MessageDlgC(texts("MSG_MASTER_DELETED"), mtInformation);
        // Changes the caller's list too, so that only the bills asked about are deleted.
        numbers = added + sent;
        if (numbers.isEmpty())
            return 0;
        one = sent.isEmpty() ? "MSG_DEL_MASTER4" : "MSG_DEL_MASTER5";
        several = sent.isEmpty() ? "MSG_DEL_MASTER1" : added.isEmpty() ? "MSG_DEL_MASTER2" : "MSG_DEL_MASTER3";
    }
    const QString question =
        numbers.size() == 1 ? texts(one, recordName(level, numbers.first())) : texts(several, QString::number(numbers.size()));
    return MessageDlgC(question, mtConfirmation, mbOKCancel) == mrOk;
}

// Remarks may say why a bill goes: customs get those that they can read.
static bool canBeSent(const QString &remarks)
{
    // An empty answer of ChkUnicode() means that it found nothing to object to.
    return !remarks.contains('\n') && ChkUnicode(remarks).isEmpty();
}

// A bill that was sent before stays, so that customs learns of its deletion by the reference that they know; all below it goes.
// Its page is closed from then on, and nothing may be left in it that would have to be mended.
void TfrmEmptyContainer::removeRecords(const QVariantList &above, const QVariantList &numbers)
{
    QVariantList sent, faulty, others = numbers;
    // Only bills have nothing above them; consignments and cargo all go the ordinary way.
    if (above.isEmpty())
        for (const Row bill : selectRows("DELTA_MASTER", message().where().is("AMEND_IND", "A").in("MASTER_ID", numbers))) {
            sent << bill.toInt("MASTER_ID");
            if (!canBeSent(bill.text("REMARKS")))
                faulty << sent.last();
        }
    others.removeIf([&](const QVariant &number) { return sent.contains(number); });
    if (!others.isEmpty())
        BillEditor::removeRecords(above, others);
    if (sent.isEmpty())
        return;
    deleteBelow(spec(), message(), {}, sent);
    const Where bills = message().where().in("MASTER_ID", sent);
    updateData("DELTA_MASTER", {{"AMEND_IND", "D"}, {"TRAFFIC", {}}, {"PART_SHIPMENT", {}}}, bills);
    updateData("DELTA_MASTER", {{"REMARKS", {}}}, message().where().in("MASTER_ID", faulty));
    // Takes back a reference that was changed since: with versions 1 and 2 in the history, the one
    // of version 2 counts. A bill without history keeps its present reference.
    Connection::instance().run(
        "UPDATE DELTA_MASTER SET MASTER_REF = COALESCE((SELECT SENT.MASTER_REF FROM DELTA_MASTER_HISTORY SENT"
        " WHERE SENT.ID = DELTA_MASTER.ID AND SENT.MASTER_ID = DELTA_MASTER.MASTER_ID"
        " ORDER BY SENT.VERSION DESC LIMIT 1), MASTER_REF)"
            + bills.clause(),
        bills.values());
    // Has to come last, as the caption is made from the mark and the reference just written.
    for (const QVariant &number : sent)
        updateCaption(spec(), message(), 0, {number});
}
