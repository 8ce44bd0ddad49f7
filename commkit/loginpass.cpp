/*
 * Packs time, language and user into one encrypted text, which the receiving process takes over
 * while the time is fresh.
 */
#include "commkit/loginpass.h"
#include "commkit/common.h"
#include "commkit/secrets.h"

namespace {

constexpr int validity = 60; // seconds

}

QString loginPass(const QString &user)
{
    return Encrypt(QStringList {QString::number(QDateTime::currentSecsSinceEpoch()), gsUserLang, user}.join(' '));
}

void enterWith(const QString &pass)
{
    const QString text = Decrypt(pass);
    // Without a number in front the time is 0, and the pass far too old.
    const qint64 age = QDateTime::currentSecsSinceEpoch() - text.section(' ', 0, 0).toLongLong();
    if (age < 0 || age > validity)
        throw Texts("common.lng").error("MSG_OLD_PASS");
    gsUserLang = text.section(' ', 1, 1);
    // The user stands last, so a name with blanks stays whole.
    sLoginID = text.section(' ', 2);
}
