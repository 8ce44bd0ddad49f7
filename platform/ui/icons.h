// The program's own icons: data/icons/*.svg, drawn on a 24 px grid with strokes of 1.5 px in #5f6b7a and one accent.
#pragma once

#include <QIcon>

QIcon icon(const QString &name); // "open" is data/icons/open.svg; an unknown name gives an empty icon

bool isDark(); // the desktop's palette
QColor warningColour(); // of texts, on either palette; never without a sign or a word
