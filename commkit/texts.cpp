/*
 * Finds the program's texts by language, file and key, and fills arguments into them. Lang_XLat()
 * answers from a small cache under a mutex; on a miss, languageFiles() lists the files in order of
 * precedence and readTexts() merges them, keeping the first text for a key. ReadLangXML() takes
 * font and date format from the user's language and passes them on to Qt, so gsUserLang must be
 * set before it is called.
 */
#include "commkit/common.h"
#include "platform/data/error.h"
#include "platform/data/value.h"
#include "platform/ui/dateedit.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QFontDatabase>
#include <QLibraryInfo>
#include <QMutex>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QTranslator>
#include <QXmlStreamReader>

QString gsUserLang, gsSysLang;
// These defaults stand again in ReadLangXML(), which goes back to them at each call; change both
// together.
QString gsLng_Font = QStringLiteral("Microsoft Sans Serif");
int gsLng_FontSize = 8;
QString gsDateTimeFormat = QStringLiteral("yyyy/mm/dd");

namespace {

// The last six files read stay in memory, replaced in turn. The import asks from a thread of its own.
struct Slot
{
    // File and language in capitals, as "OVRA.LNG,EN". An unused slot has an empty name, which
    // matches no request, as each has at least the comma.
    QString name;
    QHash<QString, QString> texts;
};
Slot slots_[6];
int nextSlot = 0;
QMutex mutex;

QString programFolder()
{
    const QDir bin(QCoreApplication::applicationDirPath());
    // Both are relative to the folder of the executable, not to the working directory.
    for (const char *folder : {"../share/ovra/Lang", "../../share/ovra/Lang"})
        if (bin.exists(folder))
            return QDir::cleanPath(bin.filePath(folder)) + "/";
    return {};
}

// The first line with a key counts, in the first file that has it.
void readTexts(const QString &path, QHash<QString, QString> &texts)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    const QByteArray bytes = file.readAll();
    // A byte order mark decides. Without one, a zero byte means UTF-16, where plain Latin letters
    // have one each; anything else is read as UTF-8.
    QStringDecoder decode(
        QStringConverter::encodingForData(bytes).value_or(bytes.contains('\0') ? QStringDecoder::Utf16LE : QStringDecoder::Utf8));
    const QString content = decode(bytes);
    static const QRegularExpression lineEnd("\r\n|\n|\r");
    for (const QString &line : content.split(lineEnd))
        if (const qsizetype at = line.indexOf('='); at > 0)
            if (const QString key = line.left(at).toUpper(); !texts.contains(key))
                texts.insert(key, line.mid(at + 1));
}

// A site's own file, then the one that came with the program; small and capital letters of its name don't count. A language
// that lacks a text speaks English there: each new version of the program brings some.
QStringList languageFiles(const QString &language, const QString &file)
{
    static const QString program = programFolder();
    QStringList files;
    const auto add = [&](const QString &root, const QString &folder) {
        // With an empty root the path would be relative to the working directory, so nothing is
        // added.
        if (const QDir texts(root + folder); !root.isEmpty())
            for (const QString &name : texts.entryList({file}, QDir::Files))
                files << texts.filePath(name);
    };
    // The language becomes a folder name. One with a slash or two dots could lead out of the Lang
    // folder, so it gets the English files alone.
    if (!language.isEmpty() && !language.contains('/') && !language.contains("..")) {
        add(ServerBasePath.isEmpty() ? QString() : ServerBasePath + "Lang/", language);
        add(program, language);
    }
    // English must come last: as the first text for a key stays, it fills gaps only.
    if (!sameText(language, "en"))
        add(program, "en");
    return files;
}

}

// Runs while the program's static objects are set up, before any call to it. The texts themselves
// are constructed at the first error, not here.
const bool platformSpeaks = [] {
    userError = [](const char *key, const QString &argument) {
        static const Texts texts("platform.lng");
        return argument.isEmpty() ? texts.error(key) : texts.error(key, argument);
    };
    return true;
}();

QStringList installedLanguages()
{
    QStringList languages;
    // The site's folder goes first, so its spelling of a name is kept where both have the
    // language.
    for (const QString &root : {ServerBasePath + "Lang/", programFolder()})
        for (const QString &name : QDir(root).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            if (!languages.contains(name, Qt::CaseInsensitive))
                languages << name;
    return languages;
}

QString Lang_XLat(const QString &language, const QString &file, const QString &key)
{
    // Held until the return, reading of files included: the slot found could otherwise be
    // overwritten by another thread before its text is copied.
    const QMutexLocker lock(&mutex);
    const QString name = (file + "," + language).toUpper();
    const Slot *slot = nullptr;
    for (const Slot &one : slots_)
        if (one.name == name)
            slot = &one;
    if (!slot) {
        const QStringList files = languageFiles(language, file);
        // Nothing is cached for a file that isn't there, so the next request looks for it again.
        if (files.isEmpty())
            return {};
        slots_[nextSlot] = {name, {}};
        QHash<QString, QString> &texts = slots_[nextSlot].texts;
        // The order of the files is their precedence. The file named by OTHERS is read after them
        // all and adds only keys still missing; an OTHERS of its own isn't followed.
        for (const QString &path : files)
            readTexts(path, texts);
        // "OTHERS={vexo_main.lng}": what a file lacks stands in that one. No language translates what is in braces.
        if (const QString others = texts.value("OTHERS"); !others.isEmpty())
            for (const QString &path : languageFiles(language, others.mid(1).chopped(1)))
                readTexts(path, texts);
        slot = &slots_[nextSlot];
        nextSlot = (nextSlot + 1) % 6;
    }
    // Keys were stored in capitals. An unknown one gives an empty text, not an error.
    return slot->texts.value(key.toUpper());
}

QString Lang_XLat(const QString &language, const QString &file, const QString &key, const QVariantList &arguments)
{
    const QString pattern = Lang_XLat(language, file, key);
    try {
        return formatText(pattern, arguments);
    } catch (const Error &) {
        // formatText() knows only the pattern; this error names the place where the faulty entry
        // stands.
        throw Error(QStringLiteral("%1 %2 %3 entry error!").arg(language, file, key));
    }
}

// %s text, %d whole number, %f decimal, %% a percent sign; %1:s takes the second argument, %5d fills to five places.
QString formatText(const QString &pattern, const QVariantList &arguments)
{
    // Groups: 1 the second percent sign, 2 the argument's index, 3 the minus, 4 width, 5
    // precision, 6 the letter. A percent sign that begins none of this, as in "50% of", stays as
    // it is.
    static const QRegularExpression directive("%(?:(%)|(?:(\\d+):)?(-)?(\\d+)?(?:\\.(\\d+))?([a-zA-Z]))");
    QString text;
    qsizetype from = 0, next = 0;
    for (auto it = directive.globalMatch(pattern); it.hasNext();) {
        const auto match = it.next();
        text += pattern.mid(from, match.capturedStart() - from);
        from = match.capturedEnd();
        if (match.hasCaptured(1)) {
            text += '%';
            continue;
        }
        // Indexes count from zero, and later directives go on from there: in "%1:s %s" the second
        // one takes the third argument.
        if (match.hasCaptured(2))
            next = match.captured(2).toInt();
        // Too few arguments are an error, surplus ones are ignored.
        if (next >= arguments.size())
            throw Error("A text needs more arguments than it was given: " + pattern);
        const QVariant &argument = arguments.at(next++);
        const int precision = match.hasCaptured(5) ? match.captured(5).toInt() : -1;
        const char type = match.captured(6).at(0).toLower().toLatin1();
        QString piece;
        bool fits = true;
        if (type == 's') {
            // For text, the precision is a maximum length: "%.3s" makes "ABC" of "ABCDE".
            piece = precision < 0 ? argument.toString() : argument.toString().left(precision);
        } else if (type == 'd' || type == 'u') {
            // A string would turn into 0 without a word if it isn't a number, so it is refused.
            fits = argument.typeId() != QMetaType::QString;
            piece = QString::number(argument.toLongLong());
            // "%.3d" writes 7 as "007".
            if (precision > 0)
                piece = piece.rightJustified(precision, '0');
        } else if (type == 'f' || type == 'n') {
            fits = argument.typeId() != QMetaType::QString;
            // Two decimals unless told otherwise: 2.5 becomes "2.50". The decimal sign is a point
            // in every language.
            piece = QString::number(argument.toDouble(), 'f', precision < 0 ? 2 : precision);
        } else {
            fits = false;
        }
        if (!fits)
            throw Error("A text has a directive that doesn't fit its argument: " + pattern);
        // No width gives 0, which changes nothing; a piece longer than its width isn't cut.
        const int width = match.captured(4).toInt();
        text += match.hasCaptured(3) && !match.captured(3).isEmpty() ? piece.leftJustified(width) : piece.rightJustified(width);
    }
    return text + pattern.mid(from);
}

QString GetCmpyRoleCaption(const QString &role)
{
    return Lang_XLat(gsUserLang, "CmpyRoleText.lng", "ROLE_" + role);
}

// Qt's own dialogs and menus speak the user's language too, and a language may bring a font of its own.
static void dressProgram(bool ownFont)
{
    // Static because Qt keeps only a pointer to it. It is removed before loading, so a language
    // without a Qt translation doesn't keep the previous one's.
    static QTranslator qt;
    QCoreApplication::removeTranslator(&qt);
    if (qt.load("qtbase_" + gsUserLang, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&qt);
    calendarLanguage = QLocale(gsUserLang);
    // Without a graphical application there is no font to set.
    if (!qobject_cast<QApplication *>(QCoreApplication::instance()))
        return;
    // The font as it was at the first call. Later calls start from it again, not from what another
    // language has set.
    static const QFont desktop = QApplication::font();
    QFont font = desktop;
    if (ownFont)
        font.setPointSize(gsLng_FontSize);
    // The size applies even where the family isn't installed.
    if (ownFont && QFontDatabase::hasFamily(gsLng_Font))
        font.setFamily(gsLng_Font);
    QApplication::setFont(font);
}

void ReadLangXML()
{
    gsLng_Font = QStringLiteral("Microsoft Sans Serif");
    gsLng_FontSize = 8;
    gsDateTimeFormat = QStringLiteral("yyyy/mm/dd");
    // Only the first file counts here, nothing is merged: a language without a lang.xml gets the
    // English one whole.
    const QStringList files = languageFiles(gsUserLang, "lang.xml");
    QFile file(files.value(0));
    if (files.isEmpty() || !file.open(QIODevice::ReadOnly))
        return dressProgram(false);
    QXmlStreamReader xml(&file);
    // OVRA is stepped into, unknown elements are skipped whole. A size that isn't a number reads
    // as 0 and is raised to 1, since Qt needs a point size above zero.
    while (xml.readNextStartElement()) {
        if (xml.name() == u"defaultFontName")
            gsLng_Font = xml.readElementText();
        else if (xml.name() == u"defaultFontSize")
            gsLng_FontSize = qMax(1, xml.readElementText().toInt());
        else if (xml.name() == u"defaultDateTimeFormat")
            gsDateTimeFormat = xml.readElementText();
        else if (xml.name() != u"OVRA")
            xml.skipCurrentElement();
    }
    dressProgram(true);
}
