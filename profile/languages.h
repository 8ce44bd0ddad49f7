// The installed languages, each called by its own name, and the one that a user has chosen.
#pragma once

#include "commkit/common.h"
#include "commkit/sectionlist.h"
#include "platform/ui/field.h"

#include <QLocale>

inline CodeList languages(const QString & = {})
{
    CodeList list;
    for (const QString &code : installedLanguages()) {
        // Qt takes English without a country for American.
        const QString name =
            code.compare("en", Qt::CaseInsensitive) == 0 ? QStringLiteral("English") : QLocale(code).nativeLanguageName();
        list << CodeItem {code, name.isEmpty() ? code : name};
    }
    return list;
}

// From his settings. Who has chosen none, or one that is gone, gets the system's.
inline QString languageOf(const QString &settings)
{
    const QString language = TSectionList(settings).ReadString("LANG", "UserLanguage", {});
    return installedLanguages().contains(language) ? language : gsSysLang;
}
