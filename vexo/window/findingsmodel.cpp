/*
 * Turns the depths of a flat list into parents, rows and children once, in setFindings(), and
 * answers the view from these. An index carries the place of its finding in the list as its
 * internal id, and m_lines has the same order. Both therefore change together, inside a model
 * reset that makes the view drop its old indexes.
 */
#include "vexo/window/findingsmodel.h"
#include "platform/ui/icons.h"

void FindingsModel::setFindings(const QList<Finding> &findings)
{
    beginResetModel();
    m_findings = findings;
    m_lines.assign(findings.size(), {-1, 0, {}});
    m_sections.clear();
    m_faults = 0;
    std::vector<int> open; // the last line of each depth
    for (int i = 0; i < int(findings.size()); ++i) {
        // Closes the lines at this depth and below. A line that is too deep goes under the last
        // open one: after a 0, a 3 is treated as a 1.
        open.resize(qMin<size_t>(qMax(0, findings.at(i).depth), open.size()));
        // The reference holds while children are added, because m_lines already has its full size.
        Line &line = m_lines[i];
        line.parent = open.empty() ? -1 : open.back();
        std::vector<int> &siblings = open.empty() ? m_sections : m_lines[open.back()].children;
        line.row = int(siblings.size());
        siblings.push_back(i);
        open.push_back(i);
    }
    for (const Line &line : m_lines)
        m_faults += line.children.empty();
    endResetModel();
}

void FindingsModel::rename(FieldPlace list, const QString &from, const QString &to)
{
    // Only the position changes, not the text on show, so the view needn't be told.
    for (Finding &finding : m_findings)
        if (finding.position.Action == list && sameText(finding.position.FieldName, from))
            finding.position.FieldName = to;
}

const std::vector<int> &FindingsModel::childrenOf(const QModelIndex &parent) const
{
    return parent.isValid() ? m_lines[parent.internalId()].children : m_sections;
}

QModelIndex FindingsModel::index(int row, int column, const QModelIndex &parent) const
{
    const std::vector<int> &children = childrenOf(parent);
    return row >= 0 && row < int(children.size()) && column == 0 ? createIndex(row, 0, quintptr(children[row])) : QModelIndex();
}

QModelIndex FindingsModel::parent(const QModelIndex &index) const
{
    const int parent = index.isValid() ? m_lines[index.internalId()].parent : -1;
    return parent < 0 ? QModelIndex() : createIndex(m_lines[parent].row, 0, quintptr(parent));
}

int FindingsModel::rowCount(const QModelIndex &parent) const
{
    return int(childrenOf(parent).size());
}

QVariant FindingsModel::data(const QModelIndex &index, int role) const
{
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole)
        return finding(index).text;
    if (role == Qt::DecorationRole && childrenOf(index).empty())
        return icon("error");
    return {};
}
