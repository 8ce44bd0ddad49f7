// Advanced Properties: repairs what the usual way through the program can't, a message's status, numbers and locks.
#pragma once

#include "vexo_comm/vexo_common.h"

#include <QDialog>

class QCheckBox;
class QPushButton;
class QSpinBox;
class QStackedWidget;

// What a click on a status does to the status word: it clears bits when the status was set, else clears some and sets others.
struct StatusClick
{
    const char *panel, *types; // object name; tags of the message types that have the status
    int mask, value; // it is set when these bits have this value
    int clear; // when it was set
    int clearFirst, set; // when it wasn't
};
extern const QList<StatusClick> statusClicks;
int clicked(const StatusClick &click, int status);

// Asks when somebody works on the message, and returns when the window has closed.
void CreateAdvProp(const MessageKey &message, QWidget *owner);

class TfrmAdvProp : public QDialog
{
    Q_OBJECT
public:
    TfrmAdvProp(const MessageKey &message, const Row &header, QWidget *parent);

    bool apply();

private:
    QWidget *warning();
    QWidget *versionPage();
    QWidget *statusPage();
    QWidget *logPage();
    void showValues();
    void readLog();
    void change();
    void turnManifest();
    void write(Transaction &transaction);
    QString remarks() const; // what differs from the stored message
    QCheckBox *check(const char *name, bool on);
    bool has(const char *tags) const { return QString(tags).contains(m_type.tag); }

    const MessageKey m_message;
    const MessageType &m_type;
    Row m_header; // as stored
    int m_status;
    bool m_locked = false, m_optional = false; // as stored
    QStackedWidget *m_pages;
    QSpinBox *m_sequence = nullptr, *m_version = nullptr;
    QList<QCheckBox *> m_panels; // of statusClicks
    QCheckBox *m_secondSent = nullptr, *m_amendment = nullptr, *m_optionalFields = nullptr, *m_lock = nullptr;
    DataSet m_log;
    QPushButton *m_apply = nullptr;
};
