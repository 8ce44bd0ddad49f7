/*
 * Collects what modules register, in two lists: makers of pages, each for a named window, and
 * functions that print. addPages() makes the pages of one window on request, and printParts() runs
 * the printers in the order of their registration.
 */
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
    // Built at the first call, so a registration at namespace scope finds the list ready, whatever
    // the order of initialisation between source files.
    static QList<Entry> all;
    return all;
}

QList<std::function<void(Report &, const QString &)>> &parts()
{
    static QList<std::function<void(Report &, const QString &)>> all;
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
            // Each call makes new pages. addTab() gives them to the tab widget, and the returned
            // pointers are valid no longer than it is.
            ModulePage *page = entry.make();
            tabs->addTab(page, entry.service);
            applyCaptions(page);
            pages << page;
        }
    return pages;
}

ReportPart::ReportPart(std::function<void(Report &report, const QString &company)> print)
{
    parts() << std::move(print);
}

void printParts(Report &report, const QString &company)
{
    for (const auto &print : std::as_const(parts()))
        print(report, company);
}
