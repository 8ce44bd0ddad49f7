#include "commkit/CustDialogs.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QSettings>
#include <QTemporaryDir>

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QCoreApplication::setOrganizationName("ovra-test");
    QApplication app(argc, argv);
    app.setQuitOnLastWindowClosed(false);
    const QTemporaryDir settings; // others run beside this one
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, settings.path());
    // A box that no test expects must not wait for a user.
    messageResponder = [](const QString &message, TMsgDlgButtons buttons) {
        ADD_FAILURE() << "Unexpected message: " << message.toStdString();
        return int(buttons.testFlag(mbCancel) ? mrCancel : buttons.testFlag(mbNo) ? mrNo : mrOk);
    };
    return RUN_ALL_TESTS();
}
