/*
 * Lets one validation run at a time and records its outcome in the system log.
 */
#include "vexo/validation/validation.h"
#include "vexo/validation/engine.h"
#include "vexo_comm/action.h"

#include <QScopedValueRollback>

namespace {

const Texts texts("vexo_vmcm.lng");

bool running = false;
}

QString ValidationResult::log() const
{
    QString text;
    for (const Finding &finding : findings)
        text += QString(finding.depth, '\t') + finding.text + '\n';
    return text;
}

bool isValidating()
{
    return running;
}

ValidationResult validateMessage(const MessageKey &message, const ValidationProgress &progress)
{
    if (running)
        return {.failure = texts("VALIDATION_RUNNING")};
    // Takes the flag back however the function is left, even by an exception; otherwise no later
    // run could start.
    const QScopedValueRollback turn(running, true);
    const ValidationResult result = rules::Run(message, progress).execute();
    // A run that ended with findings, and no failure, leaves no entry.
    if (message.type == "EMCM01" && (result.clean || !result.failure.isEmpty()))
        logAction({texts, "LOG_VALIDATE_SUCCESS", {message.text()}}, result.clean, result.failure);
    return result;
}
