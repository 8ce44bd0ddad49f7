// A date that is typed, or picked from a month's calendar: by the button at its end, Alt+Down or F4.
#pragma once

#include <QLineEdit>
#include <QLocale>

class DateEdit : public QLineEdit
{
    Q_OBJECT
public:
    explicit DateEdit(QWidget *parent = nullptr);
    QSize minimumSizeHint() const override; // the whole date, with the button behind it

protected:
    bool event(QEvent *event) override;

private:
    void openCalendar();

    QAction *m_button;
};

extern QLocale calendarLanguage; // of its months and days; set with the other texts of the user's language
