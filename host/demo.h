// The sample company with its messages, for newcomers and for trying things out.
#pragma once

#include <QString>

QString demoFolder(); // beside the usual data folder
// Fills a new data folder from data/demo/*.txt; one that has the company already stays as it is.
void fillDemo();
QString demoNote(); // the file that holds the pass phrase of the company's signing key
// Nobody has to know the demo's password: each start gives its user a new one.
QString renewDemoPassword(const QString &user);
