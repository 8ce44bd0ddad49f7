// What the editors of messages with bills share: manifests and empty containers.
#pragma once

#include "vexo/dialogs/dialogs.h"
#include "vexo/outline/editor.h"

class BillEditor : public ManifestEditor
{
    Q_OBJECT
public:
    BillEditor(const EditorSpec &spec, const MessageKey &message, QWidget *parent);

    CodeList codes(const QString &list) const override;
    QString title(const char *key) const override;
    QString nodeText(const NodePath &node, const QString &caption) const override;

protected:
    std::optional<Fields> askNew(int level) override;
    void openDialog(const TNodePosData &position) override;
    void showHeader() override;
    QList<FurtherSection> furtherSections() override;
    void validated() override;

private:
    void showOptionalFields(bool show);
    bool m_hasReferences = false; // the message answers something
    QAction *tlbtnOptional;
};

// codeList(), and the words for codes that no table holds.
CodeList billCodes(const QString &list);
// What a bill is called in this mode of transport: "Bill of Lading", "Air Waybill"; the same for house bills.
QString documentName(const QString &transportMode, bool house = false);

extern const ListSpec consignmentList, cargoList, containerList, forwarderList;

// A list whose rows the entry dialogs of vexo/dialogs edit.
template <EntryList list>
inline constexpr RowActions entryRows {
    .add = [](MessageWindow &editor) { return addEntry(editor.dialogContext(), list); },
    .open = [](MessageWindow &editor, const QString &key) { return editEntry(editor.dialogContext(), list, key); },
    .remove = [](MessageWindow &editor, const QStringList &keys) { return deleteEntries(editor.dialogContext(), list, keys); },
};

// Of numbered columns, and of those that only a search brings, the list shows what is filled.
constexpr GridColumn spare(const char *column, const char *title, int share)
{
    return {.column = column, .title = title, .share = share, .spare = true};
}

// Rows of a manifest's lists that no bill uses, for a search or a deletion in M_CNTNR and M_FWDR; each "?" is its UMR.
inline constexpr char unusedContainers[] =
    "CNTNR_NO NOT IN (SELECT CONTAINER_NO FROM M_EQPT WHERE UMR = ? AND CONTAINER_NO IS NOT NULL)";
inline constexpr char unusedForwarders[] = "FWDR_ID NOT IN (SELECT FWDR1 FROM M_CNSGNT WHERE UMR = ? AND FWDR1 IS NOT NULL"
                                           " UNION ALL SELECT FWDR2 FROM M_CNSGNT WHERE UMR = ? AND FWDR2 IS NOT NULL"
                                           " UNION ALL SELECT FWDR3 FROM M_CNSGNT WHERE UMR = ? AND FWDR3 IS NOT NULL"
                                           " UNION ALL SELECT FWDR4 FROM M_CNSGNT WHERE UMR = ? AND FWDR4 IS NOT NULL"
                                           " UNION ALL SELECT FWDR5 FROM M_CNSGNT WHERE UMR = ? AND FWDR5 IS NOT NULL)";
