// Operations that other modules of the product family call by these names. Nothing in this program does, so no search finds a
// caller: they stay as they are.
#pragma once

#include "commkit/CustDialogs.h"
#include "commkit/common.h"
#include "commkit/locks.h"

// ---- Texts
QString Log_Str(const QString &key); // of the system log, in the user's language
QString MapCategoryStrToLngVar(const QString &category);
QString MapStatusStrToLngVar(const QString &status);
bool NotEmpty(const QString &text);
QString PadR(const QString &text, int width);
QString PadL(const QString &text, int width);
QString PadLChar(const QString &text, QChar fill, int width);
QString UserTitle(const QString &text, QChar separator, int field); // the field'th piece, counted from 1
QString AssignUserTitle(const QString &text, const QString &value, QChar separator, int field);
QString ExplorerBtnToString(Commands commands); // "OPEN;PRINT;..."
QString MyTextOutOrgText(const QString &marked); // without its colour and style tags in braces
void Msg(const QString &title, const QString &message, TMsgDlgType kind);

// ---- Locks
void ResetConcurrentRight(Lock &lock);
void DeleteLockFile(const QString &name); // leaves a held lock alone
int MultiUsersExist(); // removes stale files and returns how many locks others hold
