// Lets nobody answer what he hasn't read. Who types or clicks on while a window comes up means the one before: his keys and
// clicks are dropped until the new one has been in sight for a moment in which nothing was pressed. A key that is still held
// down from before never counts.
//
//     const ReadingTime reading(&dialog); // before it is shown, or when it begins to say something else
//
// Screen readers press the buttons themselves, and aren't held up.
#pragma once

#include <QTimer>

class QWidget;

class ReadingTime : public QObject
{
public:
    explicit ReadingTime(QWidget *window);
    void begin(); // anew

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool isTooEarly(const QEvent &event);

    QTimer m_tick; // runs until the user had time to read
    int m_ticks = 0;
    bool m_seen = false;
    bool m_keyHeld = true; // perhaps
};
