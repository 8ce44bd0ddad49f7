/*
 * Recognises full-width forms and narrows them to ASCII, in two functions that don't depend on
 * each other.
 */
#include "vexo/validation/offered.h"

bool IsHalfandFullWidth(const QString &text)
{
    // Empty text passes too, as it holds no character that fails.
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c.unicode() >= 0xFF00 && c.unicode() <= 0xFFEF; });
}

QString FromFull2Half(const QString &text)
{
    static const QString kept = QString::fromUtf8("，＾＿｀｜～");
    QString half = text;
    // U+FF21 less 0xFEE0 gives U+0041, the letter A.
    for (QChar &c : half)
        if (c.unicode() >= 0xFF01 && c.unicode() <= 0xFF5E && !kept.contains(c))
            c = QChar(c.unicode() - 0xFEE0);
    return half;
}
