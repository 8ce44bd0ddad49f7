// SQL statements by number, for other modules that run a statement themselves: nothing in this program does. See
// data/statements.txt.
#pragma once

#include <QString>
#include <QVariantList>

QString GetVexoResString(int id); // empty for an unknown number
// With its %s and %d filled. Arguments become part of the SQL: names and literals that the program made, nothing typed.
QString GetVexoResString(int id, const QVariantList &arguments);
