// A tab that a module adds to a window of another module: its settings of a company, its options.
//
//     class TfrmVexo_Cmpy : public ModulePage { ... };
//     const PageType page(companyPages, "VEXO", [] { return new TfrmVexo_Cmpy; }); // at namespace scope, as services do
//
// The window adds the pages behind its own tabs and opens them. A save first validates its own fields and every page, and then
// calls save() of each within its transaction: what any of them refuses, none has written. Leaving drops the edits.
#pragma once

#include <QWidget>
#include <functional>

class QTabWidget;
class Report;

class ModulePage : public QWidget
{
    Q_OBJECT
public:
    using QWidget::QWidget;
    virtual void open(const QString &id) = 0; // the company's id; empty for a new one, and for options
    virtual void validate() { } // throws Error; see refuse() in fieldrules.h
    // Writes the edits; throws Error to undo the whole save, and has them still. A DataSet does so by itself.
    virtual void save(const QString &id) = 0;

signals:
    void changed(); // by the user
};

// The windows that take pages.
inline constexpr char companyPages[] = "CMPY", optionPages[] = "OPTIONS";

struct PageType
{
    PageType(const char *window, const char *service, std::function<ModulePage *()> make);
};

// What a module prints of a company, below the rest of its report.
struct ReportPart
{
    explicit ReportPart(std::function<void(Report &report, const QString &company)> print);
};
void printParts(Report &report, const QString &company);

// Makes the pages of all loaded modules, in the order in which the modules were loaded. Each becomes a tab that bears the
// page's name and texts: <objectName>.cap. Call it after applyCaptions(), which would give them the window's texts.
QList<ModulePage *> addPages(const char *window, QTabWidget *tabs);
