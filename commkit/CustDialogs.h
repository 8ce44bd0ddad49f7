// Message boxes in the user's language. All of them pass through one function that a test can answer.
#pragma once

#include <QFlags>
#include <QList>
#include <QString>
#include <functional>

class QWidget;

enum TMsgDlgType { mtWarning, mtError, mtInformation, mtConfirmation, mtCustom };
enum TMsgDlgBtn {
    mbYes = 1,
    mbNo = 2,
    mbOK = 4,
    mbCancel = 8,
    mbAbort = 16,
    mbRetry = 32,
    mbIgnore = 64,
    mbAll = 128,
    mbNoToAll = 256,
    mbYesToAll = 512,
    mbHelp = 1024,
    mbClose = 2048
};
Q_DECLARE_FLAGS(TMsgDlgButtons, TMsgDlgBtn)
Q_DECLARE_OPERATORS_FOR_FLAGS(TMsgDlgButtons)
constexpr TMsgDlgButtons mbOKCancel = TMsgDlgButtons(mbOK | mbCancel), mbYesNo = TMsgDlgButtons(mbYes | mbNo),
                         mbYesNoCancel = TMsgDlgButtons(mbYes | mbNo | mbCancel);
enum ModalResult { mrNone, mrOk, mrCancel, mrAbort, mrRetry, mrIgnore, mrYes, mrNo, mrAll, mrNoToAll, mrYesToAll, mrClose };

// A window that isn't in front, and which the message is about, comes forward first, and owns the box.
int MessageDlgC(const QString &message, TMsgDlgType kind, TMsgDlgButtons buttons = mbOK, QWidget *about = nullptr);
void ShowMessageC(const QString &message);
int MsgDlg(const QString &title, const QString &message, TMsgDlgType kind, TMsgDlgButtons buttons, QWidget *about = nullptr);
bool Confirm(const QString &title, const QString &message);
int ConfirmDlg(const QString &title, const QString &message, TMsgDlgButtons buttons);

// Answers boxes in place of the user while it lives, and keeps what they said:
//
//     MessageAnswers answers {mrNo};
//     ...
//     EXPECT_EQ(answers.messages(), QStringList("Save the changes?"));
class MessageAnswers
{
public:
    // Once the answers are used up, the last one goes on answering; without any, OK or Yes.
    MessageAnswers(std::initializer_list<int> answers = {});
    ~MessageAnswers();
    const QStringList &messages() const { return m_messages; }

private:
    std::function<int(const QString &, TMsgDlgButtons)> m_previous;
    QList<int> m_answers;
    QStringList m_messages;
};

// Takes every box while it is set: for tests and for runs without a screen.
extern std::function<int(const QString &message, TMsgDlgButtons buttons)> messageResponder;
