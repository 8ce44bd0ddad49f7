/*
 * Lays out tool-tip text as an HTML table and shows it through an event filter that belongs to the
 * control. The text function runs anew at each tool-tip event, so the tip shows what is current
 * then.
 */
#include "vexo_comm/hint.h"

#include <QHelpEvent>
#include <QToolTip>
#include <QWidget>

QString hintTable(const QList<HintRow> &rows)
{
    QString html;
    for (const HintRow &row : rows) {
        QStringList lines = row.lines;
        lines.removeAll("");
        for (QString &line : lines)
            line = line.toHtmlEscaped();
        html += "<tr><td>" + row.caption.toHtmlEscaped() + "&nbsp;:&nbsp;</td><td>" + lines.join("<br>") + "</td></tr>";
    }
    // No rows give an empty string, for which QToolTip shows nothing, instead of a table without
    // content.
    return html.isEmpty() ? html : "<table style='white-space:pre'>" + html + "</table>";
}

namespace {

class Hint : public QObject
{
public:
    Hint(QWidget *control, std::function<QString()> text) : QObject(control), m_text(std::move(text))
    {
        setObjectName("hint"); // a control has one, the latest
        control->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::ToolTip)
            return false;
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), m_text(), static_cast<QWidget *>(object));
        return true;
    }

private:
    std::function<QString()> m_text;
};

}

void showHint(QWidget *control, std::function<QString()> text)
{
    // Qt asks the filter installed last first, so the new hint answers while the former one awaits
    // deletion.
    if (auto *former = control->findChild<QObject *>("hint", Qt::FindDirectChildrenOnly))
        former->deleteLater();
    new Hint(control, std::move(text));
}
