// The installed languages, each called by its own name.
#pragma once

#include "commkit/common.h"
#include "platform/ui/field.h"

#include <QLocale>

inline CodeList languages(const QString & = {})
{
    CodeList list;
    for (const QString &code : installedLanguages()) {
        const QString name = QLocale(code).nativeLanguageName();
        list << CodeItem {code, name.isEmpty() ? code : name};
    }
    return list;
}
