// Texts to tick. Its value has one character for each, as rights are stored: the mark when it is ticked.
//
//     CheckList rights('0'); // a tick withholds
//     rights.setItems({"Companies", "Users"});
//     rights.setValue("10"); // ticks the second
#pragma once

#include <QListWidget>

class CheckList : public QListWidget
{
    Q_OBJECT
public:
    explicit CheckList(QChar mark, QWidget *parent = nullptr) : QListWidget(parent), m_mark(mark)
    {
        setSelectionMode(NoSelection);
        connect(this, &QListWidget::itemChanged, this, &CheckList::edited);
    }

    void setItems(const QStringList &texts)
    {
        const QSignalBlocker quiet(this);
        clear();
        addItems(texts);
        setValue({});
    }
    void setValue(const QString &value) // items beyond its end aren't ticked
    {
        const QSignalBlocker quiet(this);
        for (int i = 0; i < count(); ++i)
            item(i)->setCheckState(value.mid(i, 1) == m_mark ? Qt::Checked : Qt::Unchecked);
    }
    QString value() const
    {
        QString value;
        for (int i = 0; i < count(); ++i)
            value += (item(i)->checkState() == Qt::Checked) == (m_mark == '1') ? '1' : '0';
        return value;
    }

signals:
    void edited(); // by the user

private:
    QChar m_mark;
};
