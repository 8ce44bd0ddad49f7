// The printed status log of a message: what was changed in Advanced Properties.
#pragma once

class DataSet;
class QWidget;

void CreateRptLogst(const DataSet &log, const QString &umr, QWidget *owner);
