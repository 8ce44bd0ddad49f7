/*
 * Pads and splits texts, draws lines with marks for colour and style, copies and deletes files,
 * starts programs and tidies up lock files. Most of it stands alone, but copying and deleting
 * share isThere() to see whether a path is taken, and both ways to run a program go through
 * start(), which turns a failure into a number and a text. File operations report failure by their
 * result or an error text.
 */
#include "commkit/offered.h"

#include "platform/data/value.h"

#include <QDir>
#include <QPainter>
#include <QProcess>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

static const Texts texts("common.lng");

bool NotEmpty(const QString &text)
{
    return !isBlank(text);
}

// Cuts as well as fills: to width 3, "ab" gives "ab " and "abcd" gives "abc".
QString PadR(const QString &text, int width)
{
    return text.leftJustified(width).left(width);
}

QString PadL(const QString &text, int width)
{
    return PadLChar(text, ' ', width);
}

// A text that is too long keeps its beginning: "12345" to width 3 gives "123", not "345".
QString PadLChar(const QString &text, QChar fill, int width)
{
    return text.rightJustified(width, fill).left(width);
}

QString FillStr(const QString &text, QChar from, QChar to)
{
    return QString(text).replace(from, to);
}

// Fields count from 1, and a number out of range takes the nearest one: of "a;b;c", field 0 gives
// "a" and field 9 gives "c". Even an empty text splits into one field, so at() has something to
// find.
QString UserTitle(const QString &text, QChar separator, int field)
{
    const QStringList fields = text.split(separator);
    return fields.at(qBound(0, field - 1, int(fields.size()) - 1));
}

QString NewUserTitle(const QString &text, QChar separator, int field)
{
    return UserTitle(text, separator, field);
}

QString AssignUserTitle(const QString &text, const QString &value, QChar separator, int field)
{
    QStringList fields = text.split(separator);
    // Unlike in UserTitle(), a number out of range isn't moved to the nearest field: nothing is
    // replaced.
    if (field < 1 || field > fields.size())
        return text;
    fields[field - 1] = value;
    return fields.join(separator);
}

// The words follow the order of the table, however the flags were combined: Print and Open give
// "OPEN;PRINT;".
QString ExplorerBtnToString(Commands commands)
{
    static const QList<QPair<Command, QString>> words {{Command::Open, "OPEN;"}, {Command::Print, "PRINT;"},
        {Command::Sign, "SIGN;"}, {Command::Delete, "DELETE;"}, {Command::Undelete, "UNDEL;"}, {Command::Find, "FIND;"}};
    QString text;
    for (const auto &[command, word] : words)
        if (commands.testFlag(command))
            text += word;
    return text;
}

void MyTextOut(QPainter &painter, const QRect &cell, int line, const QString &marked, bool plain, bool indent)
{
    static constexpr Qt::GlobalColor colours[] {Qt::black, Qt::darkRed, Qt::darkGreen, Qt::darkYellow, Qt::darkBlue,
        Qt::darkMagenta, Qt::darkCyan, Qt::darkGray, Qt::lightGray, Qt::red, Qt::green, Qt::yellow, Qt::blue, Qt::magenta,
        Qt::cyan, Qt::white};
    // The alternatives are tried in this order: a whole mark, a "{" that no "}" closes, and text
    // up to the next "{". The lone brace isn't drawn, but the text behind it is.
    static const QRegularExpression piece("\\{([^}]*)\\}|\\{|[^{]+"), tag("\\A\\s*(?:([BIUS]*)\\s*,)?\\s*(\\d+)\\s*\\z");
    painter.save();
    painter.setClipRect(cell, Qt::IntersectClip);
    const QPen own = painter.pen();
    QFont font = painter.font();
    const bool bold = line == 0 && !plain;
    font.setBold(bold);
    painter.setFont(font);
    // QFontInfo knows a point size even for a font that was set in pixels, for which QFont itself
    // would say -1.
    const int margin = QFontInfo(font).pointSize(), indentation = indent ? 2 * margin : 0;
    int x = cell.left() + margin + indentation, room = cell.width() - indentation;
    for (auto pieces = piece.globalMatch(marked); pieces.hasNext();) {
        const auto found = pieces.next();
        if (found.hasCaptured(1)) {
            if (isBlank(found.captured(1))) {
                painter.setPen(own);
                continue;
            }
            const auto style = tag.match(found.captured(1));
            const QString letters = style.captured(1);
            const uint colour = style.captured(2).toUInt();
            // A number beyond the table falls back to black, as does a mark that can't be read;
            // the latter also ends bold, italic, underline and strikeout.
            painter.setPen(colours[colour < std::size(colours) ? colour : 0]);
            font.setBold(style.hasMatch() && (bold || letters.contains('B')));
            font.setItalic(letters.contains('I'));
            font.setUnderline(letters.contains('U'));
            font.setStrikeOut(letters.contains('S'));
            painter.setFont(font);
        } else if (const QString text = found.captured(); text != "{") {
            const QFontMetrics metrics = painter.fontMetrics();
            qsizetype fits = 0;
            // The width starts with a "W" as a reserve at the right edge. The first character that
            // would exceed the room ends the piece and, below, the whole line, so that nothing is
            // drawn behind a gap.
            for (int width = metrics.horizontalAdvance('W'); fits < text.size(); ++fits)
                if ((width += metrics.horizontalAdvance(text.at(fits))) > room)
                    break;
            painter.drawText(x, cell.top() + 2 + metrics.height() * line + metrics.ascent(), text.left(fits));
            if (fits < text.size())
                break;
            x += metrics.horizontalAdvance(text);
            room -= metrics.horizontalAdvance(text);
        }
    }
    painter.restore();
}

QString MyTextOutOrgText(const QString &marked)
{
    QString text = marked;
    // The search goes on where the mark was cut out: "a{B,1}b{}c" becomes "ab{}c" and then "abc".
    // A brace that is never closed stays, with all that follows it.
    for (qsizetype from = text.indexOf('{'); from >= 0; from = text.indexOf('{', from)) {
        const qsizetype end = text.indexOf('}', from);
        if (end < 0)
            break;
        text.remove(from, end - from + 1);
    }
    return text;
}

QString GetTempDirectory()
{
    return QDir::tempPath() + "/";
}

QString GetTmpDir(const QString &prefix, const QString &base)
{
    QString place;
    // The first folder that makeFolder() accepts wins: the caller's, then the system's, then
    // LocalPath.
    for (const QString &folder : {base, GetTempDirectory(), LocalPath})
        if (place.isEmpty() && !folder.isEmpty() && makeFolder(folder))
            place = folder;
    for (int tries = 0; tries < 1000 && !place.isEmpty(); ++tries) {
        const int number = QRandomGenerator::global()->bounded(99999);
        const QString path = QDir(place).filePath(prefix + QString::number(number).rightJustified(5, '0'));
        // mkdir() fails for a name that is taken, so two processes that draw the same number can't
        // end up in one folder; the loser draws again. Number 7 with the prefix "EDI" makes
        // "EDI00007". Only the owner gets access.
        if (QDir().mkdir(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner))
            return path;
    }
    return {};
}

static bool isThere(const QFileInfo &file)
{
    return file.exists() || file.isSymbolicLink(); // which may lead nowhere
}

bool CopyAFile(const QString &source, const QString &target, bool overwrite)
{
    constexpr QFile::Permissions readWrite = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::WriteGroup;
    // Only the execute bits of owner and group carry over: a source with 0755 asks for 0770.
    // Without them no permissions are passed on.
    const QFile::Permissions run = QFile::permissions(source) & (QFile::ExeOwner | QFile::ExeGroup);
    QByteArray content;
    return (overwrite || !isThere(QFileInfo(target))) && readFile(source, content).isEmpty()
        && saveFile(target, content, run ? readWrite | run : QFile::Permissions()).isEmpty(); // a program stays one
}

bool CopyAllFiles(const QString &source, const QString &target, bool)
{
    const QDir from(source), to(target);
    bool complete = from.exists();
    // Takes the files of this folder, not its subfolders. One that the target already has is left
    // alone and doesn't count as a failure, and one that fails doesn't stop the rest.
    for (const QString &name : from.entryList(QDir::Files | QDir::Hidden))
        if (!isThere(QFileInfo(to.filePath(name))) && !CopyAFile(from.filePath(name), to.filePath(name), false))
            complete = false;
    return complete;
}

void DeleteTree(const QString &path, QString &error)
{
    error.clear();
    const QFileInfo file(QDir::cleanPath(path)); // behind "/" a link would be what it leads to
    // A link to a folder is handled like a file: the link goes, and what it leads to stays.
    const bool isLink = file.isSymbolicLink(), isFolder = file.isDir() && !isLink;
    if (!isThere(file))
        return;
    // The contents go first, since rmdir() takes only an empty folder. The first failure ends the
    // walk with its path in error; what was deleted before it stays deleted.
    if (isFolder)
        for (const QFileInfo &entry :
            QDir(file.filePath()).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot)) {
            DeleteTree(entry.filePath(), error);
            if (!error.isEmpty())
                return;
        }
    // The system would remove a write-protected file all the same, because the folder's
    // permissions decide that. Here the protection counts, and the file is reported as a failure.
    const bool isProtected = !isFolder && !isLink && !file.permission(QFile::WriteOwner);
    if (isProtected || !(isFolder ? QDir().rmdir(file.filePath()) : QFile::remove(file.filePath())))
        error = texts("ERR_DELETE_FILE", file.filePath());
}

// The numbers of the failures are those that callers know.
static int start(const QString &program, const QStringList &arguments, QString &error)
{
    QProcess process;
    process.setProgram(program);
    process.setArguments(arguments);
    // Nobody waits for the program's end. On success error isn't touched, so callers have to go by
    // the number.
    if (process.startDetached())
        return 33;
    // The reason is recognised by the system's message for it, with which QProcess ends its error
    // text.
    const auto failedBy = [&](int reason) { return process.errorString().endsWith(qt_error_string(reason)); };
    // 2 means that the folder exists but the program doesn't, 3 that the folder is missing too. A
    // reason that isn't recognised becomes 5.
    const int result = failedBy(ENOMEM) || failedBy(EAGAIN) ? 0
        : failedBy(ENOEXEC)                                 ? 11
        : !failedBy(ENOENT) && !failedBy(ENOTDIR)           ? 5
        : QFileInfo(program).dir().exists()                 ? 2
                                                            : 3;
    error = result == 0 ? texts("ERR_OUT_MEM")
        : result == 2   ? texts("ERR_FILE_NOT_FOUND")
        : result == 3   ? texts("ERR_PATH_NOT_FOUND")
        : result == 11  ? texts("ERR_BAD_FORMAT")
                        : texts("ERR_CODE", result);
    return result;
}

int RunExec(const QString &command, QString &error)
{
    // Double quotes keep a path with blanks together: "/opt/my app/run" -v gives the program and
    // one argument.
    QStringList words = QProcess::splitCommand(command);
    const QString program = words.isEmpty() ? QString() : words.takeFirst();
    return start(program, words, error);
}

// From where only those can write who install the program.
int RunQuickfix(const QString &first, const QString &second, const QString &third, QString &error)
{
    return start(ProgramPath + "QUICKFIX.EXE", {first, second, third}, error);
}

QString GetOSPlatform()
{
    return QSysInfo::prettyProductName();
}

QString Log_Str(const QString &key)
{
    return Lang_XLat(gsUserLang, "SysLogText.lng", key);
}

QString MapCategoryStrToLngVar(const QString &category)
{
    static const QHash<QString, QString> numbers {{"COMMUNICATION", "1100"}, {"EXPORT", "1200"}, {"IMPORT", "1300"},
        {"MAINTENANCE", "1400"}, {"OPERATION", "1500"}, {"SECURITY", "1600"}, {"QUICKFIX", "1700"}, {"SYSTEM", "1800"}};
    // Upper and lower case are alike, and an unknown category comes back as it was passed.
    return numbers.value(category.toUpper(), category);
}

QString MapStatusStrToLngVar(const QString &status)
{
    static const QHash<QString, QString> numbers {{"SUCCESS", "10"}, {"FAILED", "20"}};
    return numbers.value(status.toUpper(), status);
}

void ResetConcurrentRight(Lock &lock)
{
    // Gives up this copy; the lock lasts as long as another copy holds it.
    lock.release();
}

void DeleteLockFile(const QString &name)
{
    // Without this test take() would create the file just to remove it. A lock that is held, here
    // or elsewhere, keeps its file.
    if (QFile::exists(lockFilePath(name)))
        Lock::take(name, 1); // its end removes the file
}

// Counts the lock files that are held, not the users: whoever holds three counts three times. A
// flock() belongs to the opening of the file, so this process's own locks are refused here and
// counted too.
int MultiUsersExist()
{
    int held = 0;
    const QDir folder(ServerBasePath + "Temp");
    for (const QString &name : folder.entryList(QDir::Files))
        if (name.endsWith(".lck", Qt::CaseInsensitive)) {
            const int descriptor = open(QFile::encodeName(folder.filePath(name)).constData(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
            if (descriptor < 0)
                continue;
            // A lock that can be had belongs to nobody, so its file is left over. It is removed
            // before close() gives the lock up, as only the holder may remove it.
            if (flock(descriptor, LOCK_EX | LOCK_NB) == 0)
                QFile::remove(folder.filePath(name));
            else
                ++held;
            close(descriptor);
        }
    return held;
}

void Msg(const QString &title, const QString &message, TMsgDlgType kind)
{
    MsgDlg(title, message, kind, mbOK);
}
