#include "host/program.h"
#include "commkit/common.h"
#include "commkit/guard.h"
#include "commkit/locks.h"
#include "commkit/loginpass.h"
#include "commkit/secrets.h"
#include "host/datafolder.h"
#include "host/datamanager.h"
#include "host/demo.h"
#include "host/firstuser.h"
#include "host/folderview.h"
#include "host/help.h"
#include "host/mainwindow.h"
#include "host/security/installkeys.h"
#include "host/security/keystore.h"
#include "host/setupfiles.h"
#include "host/transport.h"
#include "platform/data/routines.h"
#include "platform/ui/icons.h"
#include "platform/ui/wheel.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLibrary>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <iostream>
#include <limits>
#include <sys/resource.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

namespace {

// Modules find the host's services at hand when they are loaded.
constexpr const char *modules[] {"vximp", "vexo", "profile"};

class Application : public QApplication
{
public:
    Application(int &argc, char **argv) : QApplication(argc, argv) { installEventFilter(&m_wheel); }
    // The last resort for an error that a window forgot to catch, and for the help's key, which dialogs keep from the menu.
    bool notify(QObject *receiver, QEvent *event) override
    {
        // A second click on OK, while the first one was at work, finds its window closed. Qt would run the command again.
        if (receiver->isWindowType() && event->isInputEvent() && event->type() != QEvent::MouseButtonRelease
            && !static_cast<QWindow *>(receiver)->isVisible())
            return true;
        if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->matches(QKeySequence::HelpContents)) {
            showHelp();
            return true;
        }
        bool handled = false;
        guarded([&] { handled = QApplication::notify(receiver, event); });
        return handled;
    }

private:
    WheelFilter m_wheel;
};

void loadModules()
{
    for (const char *name : modules) {
        QLibrary library(QStringLiteral("%1lib/lib%2.so").arg(ProgramPath, name));
        library.setLoadHints(QLibrary::PreventUnloadHint);
        if (!library.load())
            throw Error(QStringLiteral("The module %1 can't be loaded: %2").arg(name, library.errorString()));
    }
}

// Each message that is signed or exported has its lock file open until it is done, and thousands are chosen at once.
void raiseFileLimit()
{
    rlimit files {};
    if (getrlimit(RLIMIT_NOFILE, &files) == 0) {
        files.rlim_cur = files.rlim_max;
        setrlimit(RLIMIT_NOFILE, &files);
    }
}

void print(const QString &line)
{
    std::cout << qPrintable(line) << std::endl;
}

Login loginFromEnvironment()
{
    return {qEnvironmentVariable("OVRA_USER"), qEnvironmentVariable("OVRA_PASSWORD")};
}

// Asks on the terminal, without showing what is typed when it is secret.
QString ask(const char *question, bool secret)
{
    termios shown {};
    const bool terminal = isatty(STDIN_FILENO) && tcgetattr(STDIN_FILENO, &shown) == 0;
    if (terminal && secret) {
        termios hidden = shown;
        hidden.c_lflag &= ~tcflag_t(ECHO);
        tcsetattr(STDIN_FILENO, TCSANOW, &hidden);
    }
    std::cout << question << std::flush;
    std::string answer;
    const bool answered = bool(std::getline(std::cin, answer));
    if (terminal && secret)
        tcsetattr(STDIN_FILENO, TCSANOW, &shown);
    if (secret || !answered)
        std::cout << std::endl;
    if (!answered)
        throw Error("There was no answer. Run this on a terminal, or give the answers on the standard input.");
    return QString::fromStdString(answer);
}

void createFirstUser()
{
    const Login given = loginFromEnvironment();
    const QString user = given.user.isEmpty() ? ask("User ID of the first user: ", false) : given.user;
    QString password = given.password;
    if (password.isEmpty()) {
        password = ask("Password: ", true);
        if (isatty(STDIN_FILENO) && !isSamePassword(ask("Repeat the password: ", true), password))
            throw Error(Texts("ovra.lng")("MSG_PASSWORDS_DIFFER"));
    }
    createUser(user, password);
}

// The way back for who forgot his password. False when there is nothing to do.
bool letIn(const Login &login)
{
    if (!login.isGiven() || verifyPassword(login.password, selectRow("USR", {{"UID", login.user}}).text("PWD")))
        return false;
    if (hasUsers())
        requireOwner();
    setPassword(login.user, login.password);
    HostData().log(Texts("ovra.lng").log("SYS_PASSWORD", login.user.toUpper()), {}, "SECURITY", true);
    return true;
}

int setUp(const QString &folder, bool demo, const QStringList &files)
{
    moveToServer(print);
    const int added = setUpDatabase();
    Encrypt("-"); // a damaged key file shows now, not when a message must be signed
    if (demo)
        fillDemo();
    const Login login = loginFromEnvironment();
    Transaction t;
    writeSetupFiles(files);
    const bool isLetIn = letIn(login);
    t.commit();
    if (!hasUsers() && !demo)
        createFirstUser();
    std::cout << "ovra: " << qPrintable(QDir(folder).absolutePath()) << " is ready";
    if (added)
        std::cout << ", " << added << " tables, columns and rows added or corrected";
    if (isLetIn)
        std::cout << ", " << qPrintable(login.user.toUpper()) << " has the password of OVRA_PASSWORD";
    std::cout << "\n";
    return 0;
}

void bringUpToDate()
{
    if (!isUpToDate())
        setUpDatabase();
    if (const QString language = HostData().parameter("LANG", "SYS_LANG"); !language.isEmpty())
        gsUserLang = gsSysLang = language; // until a user says otherwise
}

// Before work that needs nobody at the screen.
void begin(bool forWindow = false)
{
    if (isClosedForService())
        throw Texts("login.lng").error("MSG_OUT_SERVICE");
    bringUpToDate();
    // What came for a company would vanish in the folder of somebody who hasn't got its own yet.
    if (!forWindow && countRows("CMPY_C") == 0)
        throw Texts("ovra.lng").error("ERR_NO_COMPANY", QDir::cleanPath(ServerBasePath));
}

int install(const QString &, bool, const QStringList &arguments)
{
    bringUpToDate();
    messageResponder = [](const QString &question, TMsgDlgButtons) {
        return int(ask(qPrintable(question + " (yes or no) "), false).startsWith('y', Qt::CaseInsensitive) ? mrYes : mrNo);
    };
    const auto passPhrase = [] { return ask("Pass phrase of the key: ", true); };
    std::cout << qPrintable(installKeyFile(arguments.value(0), arguments.value(1), passPhrase).done) << "\n";
    return 0;
}

int send(const QString &, bool, const QStringList &arguments)
{
    begin();
    return sendOutbox(arguments.first(), print) ? 0 : 1;
}

// Whoever brings the files may still be writing.
void waitForEnds(const QStringList &files)
{
    constexpr int quiet = 2000;
    const auto grows = [](const QString &file) {
        const QFileInfo info(file);
        return info.exists() && qAbs(info.lastModified().msecsTo(QDateTime::currentDateTime())) < quiet;
    };
    while (std::any_of(files.begin(), files.end(), grows))
        QThread::msleep(100);
}

int receive(const QString &, bool, const QStringList &files)
{
    begin();
    waitForEnds(files);
    bool all = true;
    for (const QString &file : files)
        all = receiveFile(file, print) && all;
    return all ? 0 : 1;
}

bool logIn(const Login &login)
{
    bool done = false;
    QVariantList arguments {"LOGIN", QVariant::fromValue(&done)};
    if (login.isGiven())
        arguments << login.user << login.password;
    callService("ProfileMgr", arguments);
    return done;
}

// What modules find at hand as long as the program runs.
class Services
{
public:
    Services()
    {
        Host::instance().data = &m_data;
        Host::instance().security = &m_security;
        oVRA_SQAID = m_data.parameter("SYSTEM", "SQA_ID");
        sSMTPHost = m_data.parameter("SERVER", "SMTP_HOST");
        if (sSMTPHost.isEmpty())
            sSMTPHost = m_data.parameter("SERVER", "DEFAULT_SMTP");
        loadModules();
    }
    ~Services() { Host::instance() = {}; }

private:
    HostData m_data;
    KeyStore m_security;
};

// What the manifest module does without a screen, for a scheduled job. It answers through a bool * whether all went well.
int work(const char *command)
{
    begin();
    const Services services;
    messageResponder = [](const QString &message, TMsgDlgButtons) {
        std::cerr << "ovra: " << qPrintable(message) << "\n";
        return int(mrOk);
    };
    const Login login = loginFromEnvironment();
    if (!login.isGiven() || !Host::instance().data->login(login.user, login.password, false))
        throw Error("OVRA_USER and OVRA_PASSWORD must hold a user and the right password.");
    sLoginID = login.user.toUpper();
    bool success = false;
    callService("VEXO", {command, QVariant::fromValue(&success)});
    return success ? 0 : 1;
}

// SQLite keeps the latest changes in a log of its own: a copy of the database alone shall lack a minute's work at most.
void foldLogIn()
{
    Connection &db = Connection::instance();
    if (db.isServer() || db.isInTransaction())
        return;
    try {
        db.run("PRAGMA wal_checkpoint");
    } catch (const Error &error) {
        qWarning("The database's log grows: %s", error.what()); // the next save tells the user if the disk is full
    }
}

// The window has it done beside itself. It hands over its user on the standard input, and shows what comes out.
int workForWindow(const QVariantList &command)
{
    begin(true);
    const Services services;
    messageResponder = [](const QString &message, TMsgDlgButtons) {
        std::cout << qPrintable(message) << '\0' << std::flush;
        return int(mrOk);
    };
    std::string pass;
    std::getline(std::cin, pass);
    enterWith(QString::fromStdString(pass));
    callService("VEXO", command);
    return 0;
}

int runWindows(bool demo)
{
    bringUpToDate();
    const Services services;
    Login login = loginFromEnvironment();
    if (demo) {
        fillDemo();
        if (!login.isGiven())
            login = {"DEMO", renewDemoPassword("DEMO")};
    }
    if (!hasUsers()) {
        if (login.isGiven())
            createUser(login.user, login.password);
        else
            login = askFirstUser();
        if (!login.isGiven())
            return 1;
    }
    if (!logIn(login))
        return 1;
    QTimer everyMinute;
    everyMinute.callOnTimeout(Lock::renewAll);
    everyMinute.callOnTimeout(foldLogIn);
    everyMinute.callOnTimeout([] { callService("VEXO", {"ARCHIVE_WHEN_DUE"}); });
    everyMinute.start(60000);
    int result = MainWindow::restart;
    while (result == MainWindow::restart) {
        MainWindow window;
        Host::instance().explorer = &window;
        Host::instance().folders = window.folders();
        window.show();
        window.start();
        if (demo)
            window.setStatusText(3, Texts("ovra.lng")("CAP_DEMO", demoNote()));
        result = QApplication::exec();
        Host::instance().explorer = nullptr;
        Host::instance().folders = nullptr;
    }
    return result;
}

constexpr int anyNumber = std::numeric_limits<int>::max(); // a shell's "*" may stand for thousands of files

// What the program does besides showing its windows. None of it needs a screen.
struct CommandLine
{
    const char *name, *syntax, *description;
    int least, most; // arguments
    int (*run)(const QString &folder, bool demo, const QStringList &arguments);
};
constexpr CommandLine commandLines[] {
    {"setup", "[setup FILE...]",
        "Create or upgrade the data folder and its database, and write the rows of the files, such as your company's.", 0,
        anyNumber, setUp},
    {"import", "[import]", "Import the files of the import folder, one line for each; fails when one of them does.", 0, 0,
        [](const QString &, bool, const QStringList &) { return work("IMPORT_ALL"); }},
    {"import-file", "", "", 1, 2, // not for people
        [](const QString &, bool, const QStringList &arguments) {
            return workForWindow({"IMPORT_QUEUED", arguments.first(), arguments.size() > 1});
        }},
    {"archive", "[archive]",
        "Move what is older than the archive's schedule says into the archive, one line for each type of message; fails when "
        "some can't be moved.",
        0, 0, [](const QString &, bool, const QStringList &) { return work("ARCHIVE_MSGS"); }},
    {"archive-due", "", "", 0, 0, // not for people, either
        [](const QString &, bool, const QStringList &) { return workForWindow({"ARCHIVE_DUE"}); }},
    {"send", "[send FOLDER]", "Move the outbox's messages to a folder, for the program that carries them to the customs service.",
        1, 1, send},
    {"receive", "[receive FILE...]", "Take in what the customs service answered and asked.", 1, anyNumber, receive},
    {"install", "[install FILE NAME]",
        "Install a signing key (NAME: its company), the customs service's certificate, or a certificate authority's (NAME: its "
        "code).",
        1, 2, install},
};
}

int runProgram(int argc, char **argv)
{
    const rlimit none {0, 0}; // a core file would hold keys and pass phrases
    setrlimit(RLIMIT_CORE, &none);
    raiseFileLimit();
    umask(umask(0) | 07); // password hashes and cargo are nobody else's business
    QCoreApplication::setOrganizationName("ovra");
    QCoreApplication::setApplicationName("ovra");
    QCoreApplication::setApplicationVersion("1.0");
    Local_Version = QCoreApplication::applicationVersion();
    gsUserLang = gsSysLang = "en";

    QCommandLineParser parser;
    parser.setApplicationDescription(
        "Cargo manifests for the customs service.\n\n"
        "OVRA_USER and OVRA_PASSWORD log in without the window; with setup they make that user, or give him a new password.");
    parser.addHelpOption();
    parser.addVersionOption();
    parser.addOption({"home", "The data folder, otherwise " + usualDataFolder() + ".", "folder"});
    parser.addOption({"demo", "Use a folder with a sample company and its messages, and log in there."});
    for (const CommandLine &one : commandLines)
        if (*one.description)
            parser.addPositionalArgument(one.name, one.description, one.syntax);

    // Windows need another application object than the rest, and its options (-platform, ...) are for it alone to read.
    const bool hasScreen = !qEnvironmentVariableIsEmpty("DISPLAY") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")
        || !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
    const bool understood = parser.parse(QStringList(argv, argv + argc));
    const bool onTerminal = understood
        ? !parser.positionalArguments().isEmpty() || parser.isSet("help") || parser.isSet("help-all") || parser.isSet("version")
        : !hasScreen;
    if (!onTerminal && !hasScreen) {
        std::cerr << "ovra: there is no screen to show a window on\n";
        return 1;
    }
    std::unique_ptr<QCoreApplication> app;
    if (onTerminal)
        app = std::make_unique<QCoreApplication>(argc, argv);
    else
        app = std::make_unique<Application>(argc, argv);
    if (!onTerminal) {
        QGuiApplication::setDesktopFileName("ovra"); // where the desktop doesn't ask a window for its icon
        QGuiApplication::setWindowIcon(icon("ovra"));
    }
    parser.process(*app);
    ProgramPath = QDir::cleanPath(QCoreApplication::applicationDirPath() + "/..") + "/";

    QStringList arguments = parser.positionalArguments();
    const QString name = arguments.isEmpty() ? QString() : arguments.takeFirst();
    const auto command =
        std::find_if(std::begin(commandLines), std::end(commandLines), [&](const CommandLine &one) { return name == one.name; });
    try {
        if (!name.isEmpty() && command == std::end(commandLines))
            throw Error(QStringLiteral("There is no command '%1': see --help.").arg(name));
        if (!name.isEmpty() && (arguments.size() < command->least || arguments.size() > command->most))
            throw Error(QStringLiteral("It goes like this: ovra %1").arg(QString(command->syntax).remove('[').remove(']')));
        if (parser.isSet("home") && parser.value("home").isEmpty())
            throw Error("--home needs the name of a folder.");
        const bool demo = parser.isSet("demo");
        const QString folder = parser.isSet("home") ? parser.value("home") : demo ? demoFolder() : usualDataFolder();
        openDataFolder(folder, name == "setup");
        return name.isEmpty() ? runWindows(demo) : command->run(ServerBasePath, demo, arguments);
    } catch (const Error &error) {
        std::cerr << "ovra: " << qPrintable(error.text()) << "\n";
        if (!onTerminal)
            MessageDlgC(error.text(), mtError);
        return 1;
    }
}
