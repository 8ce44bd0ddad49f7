/*
 * Shows the messages that a reply answers beside the form that edits it. On reload they are looked
 * up through m_find and remembered in m_shown; validated looks them up again and reloads when the
 * two lists differ.
 */
#include "vexo/replies/replywindow.h"
#include "vexo/replies/messageview.h"
#include "vexo/replies/messageviewer.h"
#include "vexo/window/msgopen.h"

#include <QSplitter>

static const Texts words("vexo_replies.lng");

ReplyWindow::ReplyWindow(const MessageKey &reply, const RecordSpec &page, Find find, QWidget *parent)
    : FormWindow(reply, words, page, parent), m_answered(new MessagePages), m_find(find)
{
    // The editor is taken out first, because setCentralWidget deletes a central widget that is
    // still in place.
    auto *halves = new QSplitter;
    QWidget *editor = takeCentralWidget();
    halves->addWidget(m_answered);
    halves->addWidget(editor);
    halves->setChildrenCollapsible(false);
    setCentralWidget(halves);
    const int character = fontMetrics().averageCharWidth();
    restoreSize(QSize(208, 134) * character);
    halves->setSizes({character * 120, character * 88});
}

// When nothing is found the left half is hidden, and the editor has the window to itself.
void ReplyWindow::reload()
{
    m_shown = m_find(message());
    m_answered->showMessages(m_shown);
    m_answered->setVisible(m_answered->count() > 0);
    FormWindow::reload();
    for (const MessageKey &message : std::as_const(m_shown)) // its own window stays open behind this one
        if (MessageWindow *viewer = openWindow(message.type))
            static_cast<MessageViewer *>(viewer)->showCorrection(message);
}

// Customs may have corrected what it answers: nobody is to sign without having seen that.
void ReplyWindow::validated()
{
    if (m_find(message()) != m_shown)
        reload();
}
