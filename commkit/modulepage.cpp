#include "commkit/modulepage.h"
#include "commkit/captions.h"

#include <QTabWidget>

namespace {

struct Entry
{
    QString window, service;
    std::function<ModulePage *()> make;
};

QList<Entry> &entries()
{
    static QList<Entry> all;
    return all;
}

}

PageType::PageType(const char *window, const char *service, std::function<ModulePage *()> make)
{
    entries() << Entry {window, service, std::move(make)};
}

QList<ModulePage *> addPages(const char *window, QTabWidget *tabs)
{
    QList<ModulePage *> pages;
    for (const Entry &entry : std::as_const(entries()))
        if (entry.window == QLatin1String(window)) {
            ModulePage *page = entry.make();
            tabs->addTab(page, entry.service);
            applyCaptions(page);
            pages << page;
        }
    return pages;
}
