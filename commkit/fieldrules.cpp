#include "commkit/fieldrules.h"

#include <QTabWidget>

void refuse(QWidget *control, const QString &text)
{
    for (QWidget *page = control; page; page = page->parentWidget())
        for (QWidget *up = page->parentWidget(); up; up = up->parentWidget())
            if (auto *tabs = qobject_cast<QTabWidget *>(up); tabs && tabs->indexOf(page) >= 0)
                tabs->setCurrentWidget(page);
    control->setFocus();
    throw Error(text);
}
