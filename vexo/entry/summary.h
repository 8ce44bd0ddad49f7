// The page that tells what is due: manifests to hand in, responses to send, notices to acknowledge.
#pragma once

#include <QWidget>

class QLabel;

class SummaryPage : public QWidget
{
    Q_OBJECT
public:
    explicit SummaryPage(QWidget *parent = nullptr);
    void refresh();

private:
    QLabel *lblCMDue1, *lblCMDue2, *lblCMDue3, *lblQRDesc1, *lblDRDesc1;
};
