// Tables made of cells with texts and signs: the message lists, and what the archive finds.
#pragma once

#include "vexo/message/msgcolumns.h"

#include <QAbstractTableModel>
#include <QStyledItemDelegate>

class CellModel : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;
    virtual Cell cell(const QModelIndex &index) const = 0;
    QVariant data(const QModelIndex &index, int role) const override;
};

// Paints them; a text of several lines begins at the top. Marks take their room from the first line only.
class CellPainter : public QStyledItemDelegate
{
public:
    static constexpr int signSize = 16, gap = 4;

    CellPainter(const CellModel *model, QObject *parent) : QStyledItemDelegate(parent), m_model(model) { }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    // Says what signs mean, and texts that don't fit.
    bool helpEvent(
        QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index) override;

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    static int rowHeight(const QFontMetrics &font, int lines = 1);

private:
    const CellModel *m_model;
};
