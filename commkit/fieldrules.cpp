/*
 * Moves the user to the refused control first, because nothing after the throw runs.
 */
#include "commkit/fieldrules.h"
#include "platform/ui/reveal.h"

void refuse(QWidget *control, const QString &text)
{
    reveal(control);
    control->setFocus();
    throw Error(text);
}
