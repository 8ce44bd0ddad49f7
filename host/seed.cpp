/*
 * Brings tab-separated files into their tables, all in one transaction, so that an unreadable file
 * or a wrong field count undoes the files before it too. readSeed() makes typed rows for the table
 * that the file is named after. insertFile() compares their keys with those in the table and
 * inserts what is missing; correct() then updates rows that still equal the file in former/.
 */
#include "host/seed.h"
#include "platform/data/routines.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace {

QString keyOf(const Table &table, const QStringList &columns, const QVariantList &row)
{
    QStringList key;
    for (const QString &column : table.key) {
        // A key column that the file leaves out counts with the table's fallback value.
        const qsizetype at = columns.indexOf(column, 0);
        const QVariant value = at < 0 ? table.column(column).fallback : row.at(at);
        key << foldKey(valueText(value, table.column(column).type));
    }
    // Fields of a file are split at tabs and can't contain one, so the joined parts stay distinct.
    return key.join('\t');
}

// Each row holds its values in the order of `columns`.
struct Seed
{
    const Table &table;
    QStringList columns;
    QList<QVariantList> rows;

    QString key(const QVariantList &row) const { return keyOf(table, columns, row); }
};

Seed readSeed(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw Error(QStringLiteral("%1 can't be read.").arg(path));
    const Table &table = Catalogue::instance().table(QFileInfo(path).completeBaseName());
    const QStringList lines = QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    Seed seed {table, {}, {}};
    for (const QString &column : lines.value(0).trimmed().split('\t', Qt::SkipEmptyParts))
        seed.columns << table.column(column).name;
    for (int line = 1; line < lines.size(); ++line) {
        // Not trimmed, unlike the first line: a tab at the end stands for an empty last field.
        const QStringList fields = lines.at(line).split('\t');
        if (fields.size() != seed.columns.size())
            throw Error(QStringLiteral("%1, line %2: %3 fields instead of %4.")
                            .arg(path)
                            .arg(line + 1)
                            .arg(fields.size())
                            .arg(seed.columns.size()));
        QVariantList row;
        for (int i = 0; i < fields.size(); ++i)
            row << valueFromText(QString(fields.at(i)).replace("\\n", "\n"), table.column(seed.columns.at(i)).type);
        seed.rows << row;
    }
    return seed;
}

// Rows that still hold exactly what an earlier version shipped get the present texts.
int correct(const Seed &former, const Seed &seed, const QHash<QString, Row> &there)
{
    QHash<QString, QVariantList> present;
    for (const QVariantList &row : seed.rows)
        present.insert(seed.key(row), row);
    int corrected = 0;
    for (const QVariantList &old : former.rows) {
        const QString key = former.key(old);
        // Rows that insertFile() has just added are empty here, so exists() is false and they are
        // left alone.
        const Row row = there.value(key);
        bool isAsShipped = row.exists() && present.contains(key);
        Where place;
        Fields fields;
        for (int i = 0; isAsShipped && i < old.size(); ++i) {
            const QString &column = former.columns.at(i);
            isAsShipped = row.value(column) == old.at(i);
            // The old values become the condition of the update as well. If "Harbour" was shipped
            // and "Port" is now, a row with "Harbour" changes and one with "My harbour" stays.
            place.is(column, old.at(i));
            // Each column of the former file must also stand in the present one, or there is no
            // value to take.
            fields << qMakePair(column, present.value(key).at(seed.columns.indexOf(column)));
        }
        if (isAsShipped)
            corrected += updateData(seed.table.name, fields, place);
    }
    return corrected;
}

int insertFile(const QString &path)
{
    const Seed seed = readSeed(path);
    const Table &table = seed.table;
    QHash<QString, Row> there;
    for (const Row row : selectRows(table.name)) {
        QVariantList key;
        for (const QString &column : table.key)
            key << row.value(column);
        there.insert(keyOf(table, table.key, key), row);
    }

    QList<QVariantList> missing;
    for (const QVariantList &row : seed.rows)
        if (const QString key = seed.key(row); !there.contains(key)) {
            // Marks the key as taken, so that a second line with the same key is skipped.
            there.insert(key, {});
            missing << row;
        }
    insertRows(table.name, seed.columns, missing);

    const QFileInfo info(path);
    // PORT.tsv is matched with former/PORT.tsv beside it, if there is one.
    const QString former = info.path() + "/former/" + info.fileName();
    return int(missing.size()) + (QFile::exists(former) ? correct(readSeed(former), seed, there) : 0);
}

}

QStringList seedFiles()
{
    QStringList files;
    // Subfolders aren't searched, so the files in former/ are never inserted as seeds themselves.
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
