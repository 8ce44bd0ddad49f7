// The cargo-manifest editor: one window, in which a user fills in one manifest beside his colleagues.
//
//     openCargoManifest(umr);                        shows it, or brings it to the front when it is open
//     if (TfrmCargoManifest *editor = openCargoManifest(umr))
//         editor->LocateCMTreeItem(3, 1, 0);         consignment 1 of bill 3
#pragma once

#include "vexo/manifest/stores.h"
#include "vexo/outline/editor.h"
#include "vexo/validation/validation.h"

#include <QPointer>

class QAction;

class TfrmCargoManifest : public ManifestEditor
{
    Q_OBJECT
public:
    explicit TfrmCargoManifest(const QString &umr, QWidget *parent = nullptr);

    QString umr() const { return message().values.first().toString(); }
    // Goes to a bill, a consignment or a cargo item; 0 leaves a number out. The deepest that exists is shown.
    void LocateCMTreeItem(int masterId, int conId, int cargoId);
    bool LocateCMTreeItem(const TNodePosData &position) { return showFinding(position); }
    void openContainer(const QString &number); // on the page that lists them

    void resetStatus(Transaction &t) override;
    void statusChanged() override;
    bool isAmendment() const override;
    QString nodeText(const NodePath &node, const QString &caption) const override;
    CodeList codes(const QString &list) const override;
    QString title(const char *key) const override;

signals:
    void left(); // the window is closing, its manifest is released

private:
    EditorPage *makePage(const NodePath &node) override;
    std::optional<Fields> askNew(int level) override;
    std::function<void()> unusedRows() override;
    bool mayClose() override;
    void closed() override;
    void openDialog(const TNodePosData &position) override;
    void showHeader(const Row &manifest);
    void readSections(const Row &manifest); // which of them it has
    void Validate();
    void ShowAlertMessages(); // what the user should think of once more, right or wrong as it may be
    void showFindings(const QList<Finding> &findings);
    void Send();
    void Export();
    void Import();
    // Saves the page's edits first. A manifest is handed over as a whole only while nobody else works on it.
    bool mayHandOver(const char *refusal);

    QAction *m_send = nullptr;
    StoreSections m_stores;
    bool m_hasReferences = false;
    bool m_validating = false;
};

// The one editor; null while none is open. It clears itself.
extern QPointer<TfrmCargoManifest> frmCargoManifest;

// Opens a manifest of the list. Another one that is open is closed first, which may ask and may be refused: then the answer
// is null, as for a manifest that doesn't exist. Hold the lock "EMCM_" + UMR around the call.
TfrmCargoManifest *openCargoManifest(const QString &umr);
