#include "host/seed.h"
#include "platform/data/routines.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSet>

namespace {

QString keyOf(const Table &table, const QStringList &columns, const QVariantList &row)
{
    QStringList key;
    for (const QString &column : table.key) {
        const qsizetype at = columns.indexOf(column, 0);
        const QVariant value = at < 0 ? table.column(column).fallback : row.at(at);
        key << foldKey(valueText(value, table.column(column).type));
    }
    return key.join('\t');
}

int insertFile(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw Error(QStringLiteral("%1 can't be read.").arg(path));
    const Table &table = Catalogue::instance().table(QFileInfo(path).completeBaseName());
    QStringList lines = QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    QStringList columns = lines.isEmpty() ? QStringList() : lines.takeFirst().trimmed().split('\t');
    for (QString &column : columns)
        column = table.column(column).name;

    QSet<QString> there;
    const Rows rows = selectRows(table.name, {}, {}, table.key.join(','));
    for (const Row &row : rows) {
        QVariantList key;
        for (int i = 0; i < table.key.size(); ++i)
            key << row.value(i);
        there << keyOf(table, table.key, key);
    }

    QList<QVariantList> missing;
    for (int line = 0; line < lines.size(); ++line) {
        const QStringList fields = lines.at(line).split('\t');
        if (fields.size() != columns.size())
            throw Error(QStringLiteral("%1, line %2: %3 fields instead of %4.")
                            .arg(path)
                            .arg(line + 2)
                            .arg(fields.size())
                            .arg(columns.size()));
        QVariantList row;
        for (int i = 0; i < columns.size(); ++i)
            row << valueFromText(QString(fields.at(i)).replace("\\n", "\n"), table.column(columns.at(i)).type);
        const QString key = keyOf(table, columns, row);
        if (!there.contains(key)) {
            there << key;
            missing << row;
        }
    }
    insertRows(table.name, columns, missing);
    return int(missing.size());
}

}

QStringList seedFiles()
{
    QStringList files;
    for (const QString &name : QDir(":/data/seed").entryList({"*.tsv"}, QDir::Files, QDir::Name))
        files << ":/data/seed/" + name;
    return files;
}

int insertSeed(const QStringList &files)
{
    Transaction t;
    int inserted = 0;
    for (const QString &file : files)
        inserted += insertFile(file);
    t.commit();
    return inserted;
}
