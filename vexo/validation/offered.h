// Operations that other modules call by these names, and nothing in this program.
#pragma once

#include <QString>

bool IsHalfandFullWidth(const QString &text); // only forms of U+FF00 to U+FFEF
QString FromFull2Half(const QString &text); // full-width forms as ASCII
