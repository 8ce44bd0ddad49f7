// How a user has arranged the columns of each message list. It is kept in the user's row, as text.
#pragma once

#include "commkit/sectionlist.h"

#include <QHash>

struct ColumnLine
{
    QString field;
    QString caption; // kept for whoever reads the text; the language file names the column
    int width = 0; // in characters
    bool visible = true;
    QString sort; // "ASC" or "DESC" for the column that the list is sorted by
};
using ColumnLines = QList<ColumnLine>;

class ListLayouts
{
public:
    void load();
    // Writes the lists' own sections and the language; whatever else the user's settings hold stays.
    void save() const;

    ColumnLines lines(const QString &messageType) const; // the built-in ones until the user changes something
    void setLines(const QString &messageType, const ColumnLines &lines);
    // Messages in several lines each, in three columns that never change.
    bool isInLines(const QString &messageType) const;
    void setInLines(const QString &messageType, bool inLines);

private:
    QStringList section(const QString &name) const { return m_changed.value(name, m_settings.ReadSection(name)); }

    TSectionList m_settings;
    QHash<QString, QStringList> m_changed; // sections
};
