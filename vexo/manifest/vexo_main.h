// The cargo-manifest editor: one window, in which a user fills in one manifest beside their colleagues.
//
//     if (auto *editor = openCargoManifest(umr))
//         editor->LocateCMTreeItem(3, 1, 0); // consignment 1 of bill 3
#pragma once

#include "vexo/bills/billeditor.h"
#include "vexo/manifest/stores.h"

#include <QPointer>

class TfrmCargoManifest : public BillEditor
{
    Q_OBJECT
public:
    explicit TfrmCargoManifest(const QString &umr, QWidget *parent = nullptr);

    QString umr() const { return message().values.first().toString(); }
    // Goes to a bill, a consignment or a cargo item; 0 leaves a number out. The deepest that exists is shown.
    void LocateCMTreeItem(int masterId, int conId, int cargoId);

    void updateDocuments(); // of many cargo items at once

    void recordSaved() override;
    bool isAmendment() const override;
    QString nodeText(const NodePath &node, const QString &caption) const override;

private:
    std::function<void()> unusedRows() override;
    Fields statusColumns(const Row &stored, bool validating) const override;
    void headerChanged(const Row &changed) override;
    QList<FurtherSection> furtherSections() override;
    void validated() override;
    void viewQuery(const MessageKey &query);
    void Export();
    void Import();

    StoreSections m_stores;
};

// The one that was opened last; null while none is open.
extern QPointer<TfrmCargoManifest> frmCargoManifest;
TfrmCargoManifest *openCargoManifest(const QString &umr); // see showMessage()
