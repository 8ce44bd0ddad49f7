// A report on the screen, from where it is printed or saved as a PDF file.
//
//     Report report(texts("TITLE", umr));
//     report.section(numberedPages(umr));
//     report.row({{texts("UMR"), umr}});
//     preview(report, this);
#pragma once

#include "platform/ui/report.h"

class QWidget;

// At the foot of each page its number, and what the pages belong to.
Report::Section numberedPages(const QString &subject = {});

void preview(const Report &report, QWidget *parent); // returns when the user closes it; without any page at once

// Takes every report in place of the user while it is set: for tests.
extern std::function<void(const Report &report)> previewer;
