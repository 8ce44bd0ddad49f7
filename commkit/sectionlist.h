// Settings kept as one text of sections and values, as in a user's row: "[EMCM01]", "UMR=...".
#pragma once

#include <QString>
#include <QStringList>

// Section names compare without regard to case, idents exactly. Order, empty lines and doubles survive.
class TSectionList
{
public:
    explicit TSectionList(const QString &text = {}) { SetText(text); }
    static TSectionList ofFile(const QString &path); // empty when it can't be read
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
};
