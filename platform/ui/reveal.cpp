/*
 * Climbs the field's parents twice, turning tabs first, so that scrolling works on the page shown.
 */
#include "platform/ui/reveal.h"

#include <QScrollArea>
#include <QTabWidget>

void reveal(QWidget *field)
{
    // A page's tab widget stands further up than its parent.
    for (QWidget *page = field; page; page = page->parentWidget())
        for (QWidget *up = page->parentWidget(); up; up = up->parentWidget())
            if (auto *tabs = qobject_cast<QTabWidget *>(up); tabs && tabs->indexOf(page) >= 0)
                tabs->setCurrentWidget(page);
    for (QWidget *up = field; up; up = up->parentWidget())
        if (auto *scroll = qobject_cast<QScrollArea *>(up))
            scroll->ensureWidgetVisible(field);
}
