// Base of the windows that drop down beside a field or its button, such as pick lists.
//
//     auto *list = new TfrmPorts(this); // frees itself when it closes
//     list->SetSpeedButton(button);
//     list->SetSourceControl(edit); // gives its text to the list and takes the chosen value back
//     list->Show();
//
// accept() hands the value over; reject(), Escape and a click on another window don't. A window that the pop-up opens
// itself (a message box, a further list) leaves it open.
#pragma once

#include <functional>
#include <QDialog>
#include <QPointer>

class QAbstractButton;

// Which part of a value "long|short" goes back to the field.
enum TDataStyle { shNone, shGetLong, shGetShort };

class TPopForm : public QDialog
{
    Q_OBJECT
public:
    explicit TPopForm(QWidget *owner);

    TDataStyle DataStyle = shGetLong;
    std::function<void(QString &)> OnSetFormData; // the field's text, before the pop-up shows it
    std::function<void(QString &)> OnGetFormData; // the chosen value, before the field gets it

    // The button stays down while the pop-up is open. Button and field place the pop-up, the later call decides.
    void SetSpeedButton(QAbstractButton *button);
    void SetSourceControl(QWidget *control);
    void Show();
    void Close() { reject(); }

    const QString &value() const { return m_value; }
    void setValue(const QString &value) { m_value = value; }

    void done(int result) override;

protected:
    virtual void DoSetFormData(QString &text);
    virtual void DoGetFormData(QString &text);
    // When the user goes elsewhere while the pop-up holds something unsaved, leave() comes first: it may ask or save, and
    // false keeps the pop-up open. A click that led elsewhere is dropped, so that nothing moves under the question; a command
    // is carried out behind it.
    virtual bool isChanged() const { return false; }
    virtual bool leave() { return true; }

    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void place();
    void toFront();
    bool isCovered() const;
    void activated(QWidget *window);
    bool takesKeyOf(const QWidget *widget) const;
    bool isLeftBy(QObject *target, const QEvent &event);
    void tryToLeave();

    QPointer<QAbstractButton> m_button;
    QPointer<QWidget> m_source, m_anchor;
    QString m_value;
    std::function<void()> m_command; // that wants to pass it by
    bool m_awaited = false; // called to the front, but not active yet
    bool m_elsewhere = false; // the user is in another program
    bool m_leaving = false;
    bool m_waiting = false; // for a dialog that has come up over it
};

// Whose a new dialog is: the active window's, but no pop-up's, which may close before it and would take it along.
QWidget *dialogOwner();
void bringForward(QWidget *window);

// The part of "long|short" that a style stands for.
QString popupValue(const QString &value, TDataStyle style);
// Where a pop-up opens: right of the anchor's top-right corner, or left of it and upwards where the screen ends.
QPoint popupPosition(QPoint corner, int anchorHeight, QSize popup, QRect screen);
