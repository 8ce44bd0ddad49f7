// The text of a check box or radio button that stands beside it as a label of its own: a click on it counts, too.
#pragma once

#include <QAbstractButton>
#include <QLabel>

class TickLabel : public QLabel
{
public:
    using QLabel::QLabel;

protected:
    void mouseReleaseEvent(QMouseEvent *) override
    {
        if (auto *box = qobject_cast<QAbstractButton *>(buddy()))
            box->click();
    }
};
