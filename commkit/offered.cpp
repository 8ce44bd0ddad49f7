#include "commkit/offered.h"

#include "platform/data/value.h"

#include <QDir>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

bool NotEmpty(const QString &text)
{
    return !isBlank(text);
}

QString PadR(const QString &text, int width)
{
    return text.leftJustified(width).left(width);
}

QString PadL(const QString &text, int width)
{
    return PadLChar(text, ' ', width);
}

QString PadLChar(const QString &text, QChar fill, int width)
{
    return text.rightJustified(width, fill).left(width);
}

QString UserTitle(const QString &text, QChar separator, int field)
{
    const QStringList fields = text.split(separator);
    return fields.at(qBound(0, field - 1, int(fields.size()) - 1));
}

QString AssignUserTitle(const QString &text, const QString &value, QChar separator, int field)
{
    QStringList fields = text.split(separator);
    if (field < 1 || field > fields.size())
        return text;
    fields[field - 1] = value;
    return fields.join(separator);
}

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

QString MyTextOutOrgText(const QString &marked)
{
    QString text = marked;
    for (qsizetype from = text.indexOf('{'); from >= 0; from = text.indexOf('{', from)) {
        const qsizetype end = text.indexOf('}', from);
        if (end < 0)
            break;
        text.remove(from, end - from + 1);
    }
    return text;
}

QString Log_Str(const QString &key)
{
    return Lang_XLat(gsUserLang, "SysLogText.lng", key);
}

QString MapCategoryStrToLngVar(const QString &category)
{
    static const QHash<QString, QString> numbers {{"COMMUNICATION", "1100"}, {"EXPORT", "1200"}, {"IMPORT", "1300"},
        {"MAINTENANCE", "1400"}, {"OPERATION", "1500"}, {"SECURITY", "1600"}, {"QUICKFIX", "1700"}, {"SYSTEM", "1800"}};
    return numbers.value(category.toUpper(), category);
}

QString MapStatusStrToLngVar(const QString &status)
{
    static const QHash<QString, QString> numbers {{"SUCCESS", "10"}, {"FAILED", "20"}};
    return numbers.value(status.toUpper(), status);
}

void ResetConcurrentRight(Lock &lock)
{
    lock.release();
}

void DeleteLockFile(const QString &name)
{
    if (QFile::exists(lockFilePath(name)))
        Lock::take(name, 1); // its end removes the file
}

int MultiUsersExist()
{
    int held = 0;
    const QDir folder(ServerBasePath + "Temp");
    for (const QString &name : folder.entryList(QDir::Files))
        if (name.endsWith(".lck", Qt::CaseInsensitive)) {
            const int descriptor = open(QFile::encodeName(folder.filePath(name)).constData(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
            if (descriptor < 0)
                continue;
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
