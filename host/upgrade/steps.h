// What a folder of an earlier version lacks beside tables, columns and seed rows, which setUpDatabase() brings by itself. Each step
// has a file of its own; steps.cpp tells their order.
#pragma once

int upgradeSteps(); // how many there are
void goThroughSteps(); // those that the folder hasn't gone through yet

void nameCharacterSets();
void renewAmendments();
void noteFormerReplies();
void renewReceipts();
void renewWhatCustomsWant();
void renewReleases();
