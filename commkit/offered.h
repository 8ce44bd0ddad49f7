// Operations that other modules of the product family call by these names. Nothing in this program does, so no search finds a
// caller: they stay as they are.
#pragma once

#include "commkit/CustDialogs.h"
#include "commkit/common.h"
#include "commkit/locks.h"

class QPainter;
class QRect;

// ---- Texts
QString Log_Str(const QString &key); // of the system log, in the user's language
QString MapCategoryStrToLngVar(const QString &category);
QString MapStatusStrToLngVar(const QString &status);
bool NotEmpty(const QString &text);
QString PadR(const QString &text, int width);
QString PadL(const QString &text, int width);
QString PadLChar(const QString &text, QChar fill, int width);
QString FillStr(const QString &text, QChar from, QChar to); // with one character in place of another
QString UserTitle(const QString &text, QChar separator, int field); // the field'th piece, counted from 1
QString NewUserTitle(const QString &text, QChar separator, int field); // the same
QString AssignUserTitle(const QString &text, const QString &value, QChar separator, int field);
QString ExplorerBtnToString(Commands commands); // "OPEN;PRINT;..."
// Draws one line of a cell, cut where that ends. "{9}" makes what follows red, "{B,9}" bold as well, "{}" gives it the cell's own
// colour again. The first line, 0, is bold unless it is to be plain.
void MyTextOut(QPainter &painter, const QRect &cell, int line, const QString &marked, bool plain, bool indent);
QString MyTextOutOrgText(const QString &marked); // without these tags
void Msg(const QString &title, const QString &message, TMsgDlgType kind);

// ---- Files and programs. No link is followed: a colleague may have made it.
QString GetTempDirectory(); // ends in "/"
QString GetTmpDir(const QString &prefix, const QString &base); // a new folder for this user alone; empty when none can be made
// Each file is copied whole or not at all; false when one that is missing couldn't be.
bool CopyAFile(const QString &source, const QString &target, bool overwrite);
bool CopyAllFiles(const QString &source, const QString &target, bool = false); // those of a folder; replaces none
void DeleteTree(const QString &path, QString &error); // stops at the first file that resists, and names it
// Both start a program without a shell. Above 30 it runs, else `error` says why it doesn't.
int RunExec(const QString &command, QString &error);
int RunQuickfix(const QString &first, const QString &second, const QString &third, QString &error);
QString GetOSPlatform(); // the system's name

// ---- Locks
void ResetConcurrentRight(Lock &lock);
void DeleteLockFile(const QString &name); // leaves a held lock alone
int MultiUsersExist(); // removes stale files and returns how many locks others hold
