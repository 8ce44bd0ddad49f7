// Settings kept as one text of sections and values, as in a user's row: "[EMCM01]", "UMR=...".
#pragma once

#include <QFile>
#include <QString>
#include <QStringList>

#include <functional>

// Section names compare without regard to case, idents exactly unless told otherwise. Order, empty lines and doubles survive.
class TSectionList
{
public:
    explicit TSectionList(const QString &text = {}, Qt::CaseSensitivity idents = Qt::CaseSensitive) : m_idents(idents)
    {
        SetText(text);
    }
    // What a person wrote: neither the letter case of names counts nor blanks around anything. Empty when it can't be read.
    static TSectionList ofFile(const QString &path);
    // Saves the file with the changes, or leaves it and returns the reason: see saveFile().
    static QString changeFile(
        const QString &path, const std::function<void(TSectionList &)> &change, QFile::Permissions permissions = {});
    void SetText(const QString &text);
    QString text() const;

    bool hasSection(const QString &section) const { return header(section) >= 0; }
    QStringList ReadSection(const QString &section) const;
    QString ReadString(const QString &section, const QString &ident, const QString &fallback) const; // the last one wins
    void DeleteSection(const QString &section);
    void WriteSection(const QString &section, const QStringList &lines); // anew, at the end
    void WriteString(const QString &section, const QString &ident, const QString &value);

private:
    int header(const QString &section) const;
    int end(int header) const;
    QStringList m_lines;
    Qt::CaseSensitivity m_idents;
};
