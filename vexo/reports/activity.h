// Two reports on what was done with cargo manifests, each behind a window that asks for its criteria.
#pragma once

class QWidget;

void askTransactions(QWidget *parent); // what the customs service acknowledged, by company
void askAuditLog(QWidget *parent); // what was sent, by manifest
