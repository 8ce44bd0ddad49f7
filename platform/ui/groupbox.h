// A group whose title can be pointed at like a caption. Its own palette and font would be its fields' too.
#pragma once

#include "platform/ui/icons.h"

#include <QGroupBox>
#include <QStyleOptionGroupBox>
#include <QStylePainter>

class GroupBox : public QGroupBox
{
public:
    using QGroupBox::QGroupBox;
    void point(bool at)
    {
        m_pointedAt = at;
        update();
    }
    bool isPointedAt() const { return m_pointedAt; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QStylePainter painter(this);
        QStyleOptionGroupBox option;
        initStyleOption(&option);
        if (m_pointedAt) {
            option.textColor = warningColour();
            option.palette.setColor(QPalette::WindowText, warningColour());
            QFont bold = font();
            bold.setBold(true);
            painter.setFont(bold);
            option.fontMetrics = QFontMetrics(bold);
        }
        painter.drawComplexControl(QStyle::CC_GroupBox, option);
    }

private:
    bool m_pointedAt = false;
};
