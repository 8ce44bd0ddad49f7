// Every text key that the code names must exist in English and take the arguments that the code gives it.

#include "commkit/common.h"

#include <gtest/gtest.h>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

namespace {

// A file that can't be opened counts as empty, so its keys are then reported as having no text.
QString contentOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

// Reads lines of the form KEY=text. Keys are kept in capitals, and only the first "=" divides, so
// "Msg_A=x=y" gives MSG_A the text "x=y". Lines without a key are passed over.
QHash<QString, QString> englishTexts(const QString &file)
{
    QHash<QString, QString> texts;
    for (const QString &line : contentOf(QStringLiteral(SOURCE_DIR "/data/lang/en/") + file).split('\n'))
        if (const qsizetype at = line.indexOf('='); at > 0)
            texts.insert(line.left(at).toUpper(), line.mid(at + 1));
    // OTHERS names a further file between two enclosing characters, which are cut off. That file's
    // texts are added, and where both have a key, its text replaces the one read here.
    if (const QString others = texts.value("OTHERS"); !others.isEmpty())
        texts.insert(englishTexts(others.mid(1).chopped(1)));
    return texts;
}

// The arguments of a call or initializer whose opening bracket lies just before `from`.
QStringList argumentsAt(const QString &code, qsizetype from)
{
    // Splits only at commas outside strings and inner brackets: from "A, B", f(x, y)) come two
    // arguments, "A, B" and f(x, y).
    QStringList arguments {""};
    int depth = 0;
    for (qsizetype i = from; i < code.size(); ++i) {
        const QChar c = code.at(i);
        if (c == '"') {
            const qsizetype start = i;
            // Copies a string as a whole, so that its commas and brackets don't count. A backslash
            // skips the next character, or an escaped quote would end the string early.
            while (++i < code.size() && code.at(i) != '"')
                i += code.at(i) == '\\';
            arguments.last() += code.mid(start, i - start + 1);
            continue;
        }
        if (c == '(' || c == '{' || c == '[')
            ++depth;
        // At depth 0 the bracket closes the call itself and ends the list; otherwise it closes an
        // inner one and is kept as text.
        if ((c == ')' || c == '}' || c == ']') && depth-- == 0)
            break;
        if (c == ',' && depth == 0)
            arguments << "";
        else
            arguments.last() += c;
    }
    // Empty brackets leave one blank argument, which means none.
    if (arguments.size() == 1 && arguments.first().trimmed().isEmpty())
        return {};
    return arguments;
}

// Literal keys of an expression such as `late ? "MSG_A" : "MSG_B"`; none when it is put together from pieces.
QStringList keysOf(const QString &expression)
{
    // In `type == "A" ? "MSG_A" : "MSG_B"` the "A" looks like a key too. Comparisons and calls
    // such as text("NAME") are therefore removed before the search.
    static const QRegularExpression key("\"([A-Z0-9][A-Z0-9_ ]*)\""),
        other("\\w\\(\"[^\"]*\"\\)|[=!]= *\"[^\"]*\""); // columns, codes
    QStringList keys;
    if (!expression.contains('+') && !expression.contains('%'))
        for (auto it = key.globalMatch(QString(expression).remove(other)); it.hasNext();)
            keys << it.next().captured(1);
    return keys;
}

void check(const QString &place, const QString &file, const QString &key, qsizetype given)
{
    // Each language file is read once and kept for all later keys, in both tests.
    static QHash<QString, QHash<QString, QString>> files;
    if (!files.contains(file))
        files.insert(file, englishTexts(file));
    const auto text = files[file].constFind(key.toUpper());
    if (text == files[file].constEnd()) {
        ADD_FAILURE() << qPrintable(place + ": " + file + " has no " + key);
        return;
    }
    // Matches directives such as %d, %-5s, %.2f and %1:s, where the number before the colon is a
    // position counted from 0.
    static const QRegularExpression directive("%(?:(\\d+):)?-?\\d*(?:\\.\\d+)?([a-zA-Z])");
    qsizetype wanted = 0, next = 0;
    for (auto it = directive.globalMatch(QString(*text).remove("%%")); it.hasNext();) {
        const auto match = it.next();
        // A directive with a position continues the count from there: "%1:s %s" uses the second
        // and third argument, so 3 are wanted. "%0:s %0:s" uses the first one twice and wants 1,
        // which is why the highest position counts and not the number of directives.
        next = match.hasCaptured(1) && !match.captured(1).isEmpty() ? match.captured(1).toInt() + 1 : next + 1;
        wanted = qMax(wanted, next);
    }
    EXPECT_EQ(wanted, given) << qPrintable(place + ": " + file + " " + key + " takes another number of arguments");
}

TEST(TextsTest, EveryKeyInTheCodeHasItsText)
{
    // Finds where a Texts object is declared, giving its name and its file. Calls are then looked
    // for under that name in the same source file only.
    static const QRegularExpression unit("Texts (\\w+)(?:\\(|\\s*\\{)\"([\\w.]+)\"");
    int found = 0;
    for (const char *layer : {"platform", "commkit", "vexo_comm", "vximp", "vexo", "profile", "host"})
        for (QDirIterator it(QStringLiteral(SOURCE_DIR "/") + layer, {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories);
             it.hasNext();) {
            // sizeof also counts the closing zero of the literal, which makes up for the slash
            // after the folder: the place begins with the layer's name.
            const QString path = it.next(), place = path.mid(sizeof SOURCE_DIR);
            static const QRegularExpression comment("^\\s*//.*$", QRegularExpression::MultilineOption);
            const QString code = contentOf(path).remove(comment);
            for (auto units = unit.globalMatch(code); units.hasNext();) {
                const auto declared = units.next();
                const QString name = declared.captured(1), file = declared.captured(2);
                // texts("KEY", ...), texts.log("KEY", ...) and texts.error("KEY", ...)
                const QRegularExpression call("\\b" + name + "(?:\\.(?:log|error))?\\((?=[^)]*\")");
                for (auto calls = call.globalMatch(code); calls.hasNext();) {
                    const auto one = calls.next();
                    // A declaration with round brackets looks like a call of the object, and its
                    // file name is no key.
                    if (one.capturedStart() == declared.capturedStart(1))
                        continue;
                    const QStringList arguments = argumentsAt(code, one.capturedEnd());
                    // The first argument is the key, or a choice of keys, and the others fill the
                    // text.
                    for (const QString &key : keysOf(arguments.value(0)))
                        check(place, file, key, arguments.size() - 1), ++found;
                }
                // {texts, "KEY", {...}}: an action's log entry
                const QRegularExpression entry("\\{\\s*" + name + ",");
                for (auto entries = entry.globalMatch(code); entries.hasNext();) {
                    const QStringList arguments = argumentsAt(code, entries.next().capturedEnd());
                    const QString list = arguments.value(1).trimmed();
                    // A second argument that isn't a braced list means that this is some other
                    // initializer, not a log entry.
                    if (arguments.size() > 1 && !list.startsWith('{'))
                        continue;
                    // Counts what is inside the inner braces: {a, b} gives 2, while {} and a
                    // missing list give 0.
                    for (const QString &key : keysOf(arguments.value(0)))
                        check(place, file, key, list.isEmpty() ? 0 : argumentsAt(list, 1).size()), ++found;
                }
            }
        }
    // Guards the patterns themselves: if they matched nothing, the test would otherwise pass
    // without having checked a key.
    EXPECT_GT(found, 0);
}

TEST(TextsTest, TheLowestLayersErrorsHaveTheirTexts)
{
    // Takes one key or a choice of two, and notes whether {} follows. With {} the text gets no
    // argument; anything else counts as exactly one.
    static const QRegularExpression call("userError\\([^\"]*\"(\\w+)\"(?: : \"(\\w+)\")?, (\\{\\})?");
    for (QDirIterator it(SOURCE_DIR "/platform", {"*.cpp"}, QDir::Files, QDirIterator::Subdirectories); it.hasNext();) {
        const QString path = it.next(), code = contentOf(path);
        for (auto calls = call.globalMatch(code); calls.hasNext();) {
            const auto one = calls.next();
            // The second key is there only when the call chooses between two. Both must then take
            // the same number of arguments.
            for (const int key : {1, 2})
                if (!one.captured(key).isEmpty())
                    check(path, "platform.lng", one.captured(key), one.captured(3).isEmpty() ? 1 : 0);
        }
    }
}

}
