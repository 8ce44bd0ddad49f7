// Two lists side by side: company profiles at hand, and those chosen.
#pragma once

#include <QStringList>
#include <QWidget>

class QLabel;
class QListWidget;
class QPushButton;
class Row;

class ProfilePicker : public QWidget
{
public:
    explicit ProfilePicker(QWidget *parent = nullptr);

    void offer(const QList<Row> &companies); // with SID and NAME, in the order to show
    void takeSelected(); // unless some were chosen already
    void unmark(); // from now on only what the user selects is taken so
    // The chosen companies by name. Of several with the same name only the first chosen one counts.
    QStringList chosen() const;

private:
    void move(QListWidget *from, QListWidget *to, bool all);
    void updateButtons();

    QListWidget *m_available, *m_chosen;
    QLabel *m_none; // says why nothing is offered
    QList<QPushButton *> m_include, m_exclude;
};
