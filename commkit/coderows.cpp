/*
 * Selects a code list in one query, joining English rows for codes that have none in the user's
 * language.
 */
#include "commkit/coderows.h"
#include "commkit/common.h"

Rows codeRows(const QString &table, const Where &where, const QString &order)
{
    const Where own = Where({{"LANG_ID", gsUserLang}}).all(where);
    if (sameText(gsUserLang, "en"))
        return selectRows(table, own, order);
    QStringList key = Catalogue::instance().table(table).key;
    key.removeOne("LANG_ID");
    key.removeOne("DESCRIPTION"); // tells the places apart that have one code
    // The inner query leaves `where` out: a code with a row in the user's language doesn't come in
    // English even if `where` rejects that row.
    const Where english = Where({{"LANG_ID", "en"}})
                              .all(where)
                              .raw(QStringLiteral("(%1) NOT IN (SELECT %1 FROM %2 WHERE LANG_ID = ?)").arg(key.join(", "), table),
                                  {gsUserLang});
    return selectRows(table, Where().anyOf({own, english}), order);
}
