// The window of a signing run: a key and its pass phrase for each company, then how the run gets on.
#pragma once

#include "platform/service/security.h"

#include <QDialog>
#include <QEventLoop>
#include <map>

class QComboBox;
class QGridLayout;
class QLabel;
class QLineEdit;
class QListWidget;
class QProgressBar;
class QPushButton;
class QStackedWidget;

// An opened key, and which one it is.
struct SigningKey
{
    KeyEntry entry;
    std::unique_ptr<OpenedKey> key;
};

class SignDialog : public QDialog
{
    Q_OBJECT
public:
    SignDialog(const QStringList &companies, int messages, QWidget *parent);

    void addRemarks(const QString &subject, const QStringList &remarks); // to be read before the pass phrase is typed
    // Shows the window until all keys are open; false when the user cancelled. The window stays, for the progress.
    bool openKeys();
    const SigningKey *keyOf(const QString &company) const; // none: its messages stay unsigned

    void showMessage(int number, const QString &subject);
    void showProgress(int percent);
    void showResult(int done, int failed);
    void showFailure(const QString &subject, const QString &reason);
    void waitAfterFailures(); // leaves the reasons on the screen until the user closes the window
    bool isCancelled() const { return m_cancelled; }

    void reject() override; // Escape, Cancel and the window's close button

private:
    struct Line
    {
        QString company, name;
        QList<KeyEntry> keys;
        QComboBox *key;
        QLineEdit *passPhrase;
    };
    void addCompany(const QString &company, const QList<KeyEntry> &keys, QGridLayout *grid);
    void sign();
    QString openKey(const Line &line); // says why it doesn't open
    void refuse(const Line &line, const QString &reason);

    int m_messages;
    QList<Line> m_lines;
    std::map<QString, SigningKey> m_opened;
    QEventLoop m_asking;
    bool m_cancelled = false;
    QStackedWidget *m_pages;
    QLabel *m_intro, *m_problem, *m_problemIcon, *m_message, *m_subject, *m_result;
    QProgressBar *m_progress;
    QListWidget *m_remarks, *m_failures;
    QPushButton *m_sign, *m_cancel;
};
