// The editor of an empty-container message: bills, consignments and cargo as in a manifest, on tables of its own. The first
// user who opens it has it to themselves.
#pragma once

#include "vexo/bills/billeditor.h"

#include <QPointer>

class TfrmEmptyContainer : public BillEditor
{
    Q_OBJECT
public:
    explicit TfrmEmptyContainer(const MessageKey &message, QWidget *parent = nullptr);
    QString nodeText(const NodePath &node, const QString &caption) const override;

private:
    std::optional<Fields> askNew(int level) override;
    int askDeletion(int level, QList<int> &numbers) override;
    void removeRecords(const QVariantList &above, const QVariantList &numbers) override;
};

extern QPointer<TfrmEmptyContainer> frmEmptyContainer; // null while none is open
