// A place in a message's outline: the levels L0 to L5 of its row.
//
//     {2}                  section "Master"
//     {2, 3}               bill 3
//     {2, 3, 0}            the folder of its consignments
//     {2, 3, 0, 1, 0, 7}   cargo item 7 of consignment 1
#pragma once

#include "platform/data/rows.h"

#include <QHash>
#include <QVariantList>
#include <array>

// Columns of an outline row that hold its place.
inline constexpr const char *levelColumns[] = {"L0", "L1", "L2", "L3", "L4", "L5"};

struct NodePath
{
    std::array<int, 6> levels {-1, -1, -1, -1, -1, -1};

    NodePath() = default;
    NodePath(std::initializer_list<int> values) { std::copy(values.begin(), values.end(), levels.begin()); }
    static NodePath of(const Row &outlineRow)
    {
        NodePath path;
        for (size_t i = 0; i < path.levels.size(); ++i)
            path.levels[i] = outlineRow.toInt(levelColumns[i]);
        return path;
    }

    int operator[](int at) const { return levels[size_t(at)]; }
    int depth() const // 0 for a section, -1 for no node
    {
        int depth = 5;
        while (depth >= 0 && levels[size_t(depth)] < 0)
            --depth;
        return depth;
    }
    int section() const { return levels[0]; }
    int number() const { return depth() < 0 ? -1 : levels[size_t(depth())]; }
    NodePath parent() const { return cut(depth()); }
    NodePath child(int number) const
    {
        NodePath path = *this;
        path.levels[size_t(depth() + 1)] = number;
        return path;
    }
    // The first levels only: cut(2) of cargo item 7 is bill 3.
    NodePath cut(int count) const
    {
        NodePath path = *this;
        for (int i = qMax(0, count); i < 6; ++i)
            path.levels[size_t(i)] = -1;
        return path;
    }
    bool holds(const NodePath &other) const { return other.cut(depth() + 1) == *this; }
    // Numbers of the records on the way: {3, 1, 7}.
    QVariantList records() const
    {
        QVariantList numbers;
        for (int i = 1; i < 6 && levels[size_t(i)] > 0; i += 2)
            numbers << levels[size_t(i)];
        return numbers;
    }
    bool operator==(const NodePath &other) const = default;
};
inline size_t qHash(const NodePath &path, size_t seed = 0)
{
    return qHashRange(path.levels.begin(), path.levels.end(), seed);
}
Q_DECLARE_METATYPE(NodePath)
