// Brings a field into sight: the tab that holds it, and the part of the page on which it lies.
#pragma once

class QWidget;

void reveal(QWidget *field);
