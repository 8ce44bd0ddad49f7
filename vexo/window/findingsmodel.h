// Findings as a tree.
#pragma once

#include "vexo/validation/validation.h"

#include <QAbstractItemModel>

class FindingsModel : public QAbstractItemModel
{
public:
    using QAbstractItemModel::QAbstractItemModel;
    void setFindings(const QList<Finding> &findings);
    void rename(FieldPlace list, const QString &from, const QString &to);
    const QList<Finding> &findings() const { return m_findings; }
    // The index has to be a valid one of this model, as its id is used unchecked as a place in the
    // list.
    const Finding &finding(const QModelIndex &index) const { return m_findings.at(int(index.internalId())); }
    int faults() const { return m_faults; } // lines that aren't headings of others

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    QVariant data(const QModelIndex &index, int role) const override;

private:
    // Numbers in here are places in m_lines, except row, which is the place among the siblings. A
    // parent of -1 means a line at the top.
    struct Line
    {
        int parent, row;
        std::vector<int> children;
    };
    const std::vector<int> &childrenOf(const QModelIndex &parent) const;

    QList<Finding> m_findings;
    std::vector<Line> m_lines;
    // The lines without a parent, which childrenOf() returns for the invalid index, the root of
    // the tree.
    std::vector<int> m_sections;
    int m_faults = 0;
};
