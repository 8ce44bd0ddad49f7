// A manifest file read into memory: its rows by table, checked against every import rule on the way.
#pragma once

#include "vximp/manifestxml.h"
#include "vximp/matching.h"

#include <map>

class QXmlStreamReader;

using ImportProgress = std::function<void(int percent)>;

// Rows to be stored. Only columns that occur take room: a row may end before the last one.
class Records
{
public:
    explicit Records(const Table &table);

    int append(); // the new row's number
    void append(const Row &stored);
    void remove(int row) { m_rows.removeAt(row); }
    int size() const { return int(m_rows.size()); }
    void set(int row, int column, const QVariant &value); // by the table's column number
    void set(int row, ColumnName column, const QVariant &value) { set(row, m_table->indexOf(column), value); }
    QVariant value(int row, int column) const;
    QVariant value(int row, ColumnName column) const { return value(row, m_table->indexOf(column)); }
    QString text(int row, ColumnName column) const { return value(row, column).toString(); }

    const Table &table() const { return *m_table; }
    const QStringList &columns() const { return m_columns; }
    const QList<QVariantList> &rows() const { return m_rows; }

private:
    const Table *m_table;
    QList<int> m_place; // of each column of the table in the rows, or -1
    QStringList m_columns;
    QList<QVariantList> m_rows;
};

struct ManifestFile
{
    explicit ManifestFile(const QString &path = {});

    std::map<QString, Records> records; // by table; M_CM has its one row
    Records &of(const char *table) { return records.at(table); }

    QString path, name; // name: without folder
    QString content; // fingerprint of what was read
    QString written; // when, as WRITTEN of the manifest
    QString characterSet; // as stored: "UNICODE", "BIG5", ...
    QString submissionType; // "F", "A" or nothing
    QString responsibleUser;
    Row chosen; // the stored manifest that the user imports into, if any

    MatchKeys keys() const;
    Rows matches() const; // the stored manifests that the file may belong to; from the trash only when there are no others
};

struct ManifestText
{
    QByteArray bytes; // for an XML reader
    QByteArray encoding; // that it reads them in
    QString declared, characterSet; // as the file names it, and as it is stored; empty when there is none
    QString fingerprint, written;
};
// The file's content, unless it is too large for a manifest or can't be read: then ImportRefusal.
ManifestText manifestText(const QString &path);
bool liesInImportFolder(const QString &path); // where colleagues may write, too
// Why an XML reader gave up on it: "line 12: ...". It says what it expected; who prepares files asks what to write instead.
Wording xmlFault(const QXmlStreamReader &xml, const ManifestText &file);
QString fingerprint(const QString &path); // of the file as it is now; empty when it can't be read
// Reads and checks. Faults go to the findings; a file that can't be read to its end throws ImportRefusal.
void readManifestFile(ManifestFile &file, Findings &findings, const ImportProgress &progress = {});
void readManifest(
    ManifestFile &file, const ManifestText &text, Findings &findings, const ImportProgress &progress); // its second half
