// Gives a window's controls their texts in the user's language.
#pragma once

#include <QString>

class QAction;
class QWidget;

// Reads <form>.cap: lines "objectName=Caption" and "objectName.hint=Tool tip", for the window itself, its controls, actions and
// the pages of its tabs, and "objectName.CODE=Text" for the items of a drop-down. `form` is the window's objectName unless
// named. Call it again when the language changes.
void applyCaptions(QWidget *window, const QString &form);
void applyCaptions(QWidget *window);

// Tab goes through the window as the eye does, in whatever order its parts were made. applyCaptions() sees to it; whoever adds a
// part later calls it again.
void orderTabs(QWidget *window);

// Gives a new control the name that its caption is found by: layout->addWidget(named("lblTotal", new QLabel)).
template <typename Control>
Control *named(const char *name, Control *control)
{
    control->setObjectName(name);
    return control;
}

void setCommand(QAction &action, const QString &text); // of a toolbar, whose text changes: its key and tip go along
QString tipOf(const QAction &action, const QString &text = {}); // the text, or the caption, with the action's shortcut
