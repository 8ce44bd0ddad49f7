#include "vexo/validation/validation.h"
#include "vexo/validation/engine.h"
#include "vexo_comm/action.h"

#include <QCoreApplication>

namespace {

const Texts texts("vexo_vmcm.lng");

bool running = false;
QList<std::function<void()>> waiting;

struct Turn
{
    Turn() { running = true; }
    ~Turn()
    {
        running = false;
        // Each comes from the event loop, so that the present run's caller finishes first; it may have to wait again.
        for (const auto &work : std::exchange(waiting, {}))
            QMetaObject::invokeMethod(
                qApp, [work] { whenValidationEnds(work); }, Qt::QueuedConnection);
    }
};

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

void whenValidationEnds(std::function<void()> work)
{
    if (running)
        waiting << std::move(work);
    else
        work();
}

ValidationResult validateMessage(const QString &messageType, const QVariant &key, const ValidationProgress &progress)
{
    if (running)
        return {.failure = texts("VALIDATION_RUNNING")};
    const Turn turn;
    const ValidationResult result = rules::Run(messageType, key, progress).execute();
    if (messageType == "EMCM01" && (result.clean || !result.failure.isEmpty()))
        logAction({texts, "LOG_VALIDATE_SUCCESS", {key}}, result.clean, result.failure);
    return result;
}
