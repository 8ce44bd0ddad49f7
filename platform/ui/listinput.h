// A drop-down of codes. Letters find a code or, where none begins so, a name: "Sing" is Singapore, though "SI" is a code. Where
// all codes have two letters, two letters are no beginning of a name: "ja" is a wrong code, and "uk" the United Kingdom. A code
// that the list doesn't show counts last. Delete empties it.
#pragma once

#include "platform/ui/input.h"

#include <QComboBox>
#include <QElapsedTimer>

class ListInput : public Input
{
public:
    ListInput(QComboBox &box, bool canBeEmpty);

    QString text() const override { return m_box.currentData().toString(); }

protected:
    void display(const QString &text) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool seeks(const QKeyEvent &key);
    void find(const QString &word);
    void choose(int line);
    enum { None = -1, Several = -2 };
    bool showsCode(int line) const;
    bool isCode(const QString &word) const;
    int lineOf(const QString &typed) const;
    int nextLine() const;
    bool isSeeking() const { return m_pause.isValid() && m_pause.elapsed() < 1500; } // after a pause a new word begins

    QComboBox &m_box;
    const bool m_canBeEmpty;
    QString m_word;
    int m_before = -1; // the entry before the word
    QElapsedTimer m_pause;
};
