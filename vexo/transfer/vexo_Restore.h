// Finds messages in the archive and brings back those that are chosen.
#pragma once

#include <QDialog>
#include <QPointer>

class FoundMessages;
class MessageSearchBox;
struct MessageType;
class QLabel;
class QListWidget;
class QPushButton;
class QVBoxLayout;

class TfrmVexo_Restore : public QDialog
{
    Q_OBJECT
public:
    explicit TfrmVexo_Restore(QWidget *parent);

private:
    const MessageType &type() const; // chosen
    void showPage(); // of the type chosen, with empty criteria
    void search();
    void restore();
    void updateButtons();

    QListWidget *pgcResVEXO; // a line for each type of messages
    QVBoxLayout *m_right;
    MessageSearchBox *m_box = nullptr;
    FoundMessages *wdbgrdRestoreVexo;
    QLabel *lblFound;
    QPushButton *btnSelectAll, *btnRestore;
};

extern QPointer<TfrmVexo_Restore> frmVexo_Restore;

void RestoreVexoMsg(); // until the user closes the window
