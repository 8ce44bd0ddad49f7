/*
 * Keeps the registered services by name and passes calls on to them; registering a name again
 * replaces its entry.
 */
#include "platform/service/host.h"
#include "platform/data/error.h"

#include <QHash>

namespace {

QHash<QString, ServiceEntry> &services()
{
    // Made at first use, so it is ready for Service objects that register during static
    // initialisation.
    static QHash<QString, ServiceEntry> entries;
    return entries;
}

}

Host &Host::instance()
{
    static Host host;
    return host;
}

void registerService(const QString &name, ServiceEntry entry)
{
    services().insert(name, std::move(entry));
}

bool hasService(const QString &name)
{
    return bool(services().value(name));
}

void callService(const QString &name, const QVariantList &arguments)
{
    const ServiceEntry entry = services().value(name);
    if (!entry)
        throw Error(QStringLiteral("The module %1 isn't loaded.").arg(name));
    entry(arguments);
}
