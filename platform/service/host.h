// The host's services as the modules see them, and the door through which host and modules call each other.
#pragma once

#include <QDateTime>
#include <QMap>
#include <QString>
#include <QStringList>
#include <QVariantList>
#include <functional>

class QWidget;

// What a user may do with a company's messages.
enum class Right { OpenOrCreate = 1, Delete = 2, Sign = 3 };
// And what they may manage for everybody.
enum class GeneralRight { Companies = 1, Partners = 2, Options = 3, Users = 4, Upgrades = 5 };

// Users, rights, parameters and the system log.
class DataManager
{
public:
    virtual ~DataManager() = default;
    virtual QString userId() const = 0;
    virtual bool login(const QString &user, const QString &password, bool gateway) = 0;
    virtual void setUserLanguage(const QString &user, const QString &language) = 0;
    virtual bool accessAllowed(const QString &service, const QString &company, Right right) const = 0;
    virtual bool generalAccessAllowed(GeneralRight right) const = 0;
    virtual QVariantList hiddenCompanies(const QString &service) const = 0;
    virtual QString parameter(const QString &section, const QString &ident) const = 0; // empty when there is none
    virtual void setParameter(const QString &section, const QString &ident, const QString &value) = 0;
    // The text is in the system's language; the category is "OPERATION", "IMPORT", "EXPORT", "SECURITY", ...
    virtual void log(const QString &text, const QString &service, const QString &category, bool success) = 0;
};

// The commands of the main window that suit the present selection.
enum class Command { Open = 1, Print = 2, Sign = 4, Delete = 8, Undelete = 16, Find = 32 };
Q_DECLARE_FLAGS(Commands, Command)
Q_DECLARE_OPERATORS_FOR_FLAGS(Commands)
using Reasons = QMap<Command, QString>; // why a command isn't possible now

// The main window: its tree, toolbar, menu and status line.
class Explorer
{
public:
    virtual ~Explorer() = default;
    virtual void setStatusText(int pane, const QString &text) = 0;
    virtual void setEnabledCommands(Commands commands, const Reasons &reasons = {}) = 0; // exactly these
    virtual void setPrintEnabled(bool enabled) = 0;
    // "mntmNewCM", "mntmNewMT", ...: a new message of that type. Only the first is enabled until the module says more.
    virtual void setMenuItem(const QString &name, bool shown, bool enabled) = 0;
    virtual void locate(const QString &messageType) = 0; // selects the type in the tree
    virtual QWidget *pane() const = 0; // where a module docks its window
    virtual QWidget *window() const = 0;
    virtual void languageChanged() { } // the user's: builds the window anew, unless an editor stays open
};

// Outbox and trash.
class FolderManager
{
public:
    virtual ~FolderManager() = default;
    virtual void refresh() = 0;
};

class SecurityManager; // platform/service/security.h

// The services at hand. The host sets them before it loads a module; tests set their own.
struct Host
{
    DataManager *data = nullptr;
    Explorer *explorer = nullptr;
    FolderManager *folders = nullptr;
    SecurityManager *security = nullptr;
    static Host &instance();
};

// Modules answer named commands with a list of arguments: "VEXO" (messages), "IMPORT" (manifest files), "ProfileMgr"
// (login, users, companies, options). A module is a shared library in the program's lib folder; it registers itself
// while it is being loaded, with one line at namespace scope:
//
//     static const Service service("VEXO", InitService);
//
// An answer goes back through a pointer in the list, and widgets travel as QWidget *:
//
//     bool allowed = false;
//     callService("VEXO", {"SRVC_ACCESS_ALLOW", "OPEN", sid, rid, type, QVariant::fromValue(&allowed)});
//     *arguments.at(5).value<bool *>() = true;      // and this is how the module answers
using ServiceEntry = std::function<void(const QVariantList &arguments)>;
void registerService(const QString &name, ServiceEntry entry);
bool hasService(const QString &name);
void callService(const QString &name, const QVariantList &arguments); // Error when no module offers it

struct Service
{
    Service(const char *name, ServiceEntry entry) { registerService(name, std::move(entry)); }
};
