// The import queue: files of the import folder become manifests, validated and on request signed, without a user.
#pragma once

#include "platform/service/commands.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo/validation/validation.h"

#include <chrono>

class QProgressBar;

// Records the new files of the import folder, and takes up again what a crash left half done. False when some files are still
// being written.
bool UpdateImportQ();

// Has a process of its own import one recorded file while the user works on; `done` becomes true when all is over, the row
// included. The process ends with the progress bar.
void ImportMsg(const QString &file, const QString &userKey, QProgressBar *progress, bool sign, bool *done);
void importQueuedFile(const QString &file, bool sign); // what that process does

// Imported manifests that their users might not sign and this one may, by their files: valid as they came in, and open nowhere.
// They are signed as if they were imported again.
QVariantList leftToSign();

// Takes a file out of the queue for the user.
void DeleteImportMsg(const QString &file);

// The whole queue without a screen: one line for each file, "name: reference" or "name: reason". True when all went well.
bool runImportQueue(const std::function<void(const QString &line)> &print);

// What follows the import of a file. Tests set their own.
struct ImportSteps
{
    std::function<ValidationResult(const QString &umr)> validate = [](const QString &umr) {
        return validateMessage({"EMCM01", {umr}});
    };
    std::function<SignResult(const MessageKey &message)> sign = signUnattended;
    std::chrono::milliseconds patience = std::chrono::seconds(30); // with a file that has no end yet but doesn't grow
    std::chrono::milliseconds longestWait = std::chrono::minutes(10); // of runImportQueue() for writers and other imports
};
extern ImportSteps importSteps;
