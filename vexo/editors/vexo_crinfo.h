// The sending company's details, in a pop-up beside its name.
#pragma once

class QAbstractButton;
class QString;

void showCarrierDetails(QAbstractButton *button, const QString &SID);
