// Tells the lists of messages that what they show has changed: something was stored, signed, imported or closed.
//
//     connect(&messageChanges(), &MessageChanges::happened, this, &TfrmOpenVexoMsg::refresh);
//     emit messageChanges().happened();
#pragma once

#include <QObject>

class MessageChanges : public QObject
{
    Q_OBJECT
signals:
    void happened();
};
MessageChanges &messageChanges();
