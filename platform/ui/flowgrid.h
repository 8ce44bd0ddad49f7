// A layout in twelfths of its width: items follow each other in rows, and close up when some of them are hidden.
#pragma once

#include <QLayout>

class FlowGrid : public QLayout
{
public:
    explicit FlowGrid(QWidget *parent = nullptr) : QLayout(parent) { }
    ~FlowGrid() override;

    void add(QWidget *widget, int twelfths, bool low = false); // low: at the foot of its row, beside fields with captions

    void addItem(QLayoutItem *item) override { m_cells << Cell {item, 12}; }
    int count() const override { return int(m_cells.size()); }
    QLayoutItem *itemAt(int index) const override { return m_cells.value(index).item; }
    QLayoutItem *takeAt(int index) override { return index < count() && index >= 0 ? m_cells.takeAt(index).item : nullptr; }
    Qt::Orientations expandingDirections() const override { return Qt::Horizontal; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return place(QRect(0, 0, width, 0), false); }
    QSize sizeHint() const override { return minimumSize(); }
    QSize minimumSize() const override;
    void setGeometry(const QRect &rect) override;

private:
    struct Cell
    {
        QLayoutItem *item = nullptr;
        int span = 12;
        bool low = false;
    };
    int place(const QRect &rect, bool move) const;
    QList<Cell> m_cells;
};
