/*
 * Runs a piece of work in one transaction and reports how it ended. action() commits before it
 * logs, so a success entry stands for changes that are stored. It catches Error alone; other
 * exceptions go on to the caller.
 */
#include "commkit/action.h"

void logAction(const QString &service, const LogEntry &entry, bool success, const QString &reason)
{
    QString text;
    try {
        if (!success)
            text = entry.texts.in(gsSysLang, entry.key + "_FAIL", entry.arguments + QVariantList {reason});
        if (text.isEmpty()) // not every action has a text for its failure
            text = entry.texts.in(gsSysLang, entry.key, entry.arguments) + (reason.isEmpty() ? QString() : ": " + reason);
    } catch (const Error &error) {
        // A text that can't be filled must not cost the log its entry.
        text = entry.key + ": " + error.text();
    }
    if (DataManager *data = Host::instance().data)
        data->log(text, service, entry.category, success);
}

bool action(const QString &service, const LogEntry &entry, const std::function<void(Transaction &)> &work)
{
    try {
        Transaction transaction;
        work(transaction);
        transaction.commit();
    } catch (const Error &error) {
        // The transaction object is gone by now, so this entry isn't rolled back with the work.
        logAction(service, entry, false, error.log());
        MessageDlgC(entry.failure.isEmpty() ? error.text() : entry.failure + "\n" + error.text(), entry.box);
        return false;
    }
    if (!entry.key.isEmpty()) // else the work has found nothing to do
        logAction(service, entry, true);
    return true;
}
