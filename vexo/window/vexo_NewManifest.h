// Asks for what a new message needs: the company, and for some types the statement, the transport and the direction.
#pragma once

#include "vexo/window/newmessage.h"

#include <QDialog>
#include <QPointer>

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QPushButton;

class TfrmNewManifest : public QDialog
{
    Q_OBJECT
public:
    explicit TfrmNewManifest(const NewMessageType &type, QWidget *parent = nullptr);

    void preset(const QString &SID, const Fields &choices); // as far as it asks for them
    QString SID() const;
    Fields choices() const; // columns of the header row
    bool showsOptionalFields() const;

    void accept() override;

private:
    void fillCompanies();
    void companyChosen();
    void updateOK();

    const NewMessageType &m_type;
    QComboBox *wlkpcmbSID, *cmbxStatement, *cmbxTxportMode;
    QButtonGroup *rdgrpInOut;
    QCheckBox *chkbxOption;
    QPushButton *btbtnOK;
};

extern QPointer<TfrmNewManifest> frmNewManifest;
