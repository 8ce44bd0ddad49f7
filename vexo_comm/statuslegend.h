// The pop-ups that explain the status words of the message lists.
#pragma once

class QString;
class QWidget;
class TPopForm;

// The legend for a message type: give it its button (SetSpeedButton) and Show() it.
TPopForm *statusLegend(QWidget *owner, const QString &messageType);
