/*
 * Asks for a key and a pass phrase for each company, opens the keys and then shows how the signing
 * gets on, all in one window that stays up. The caller adds remarks, calls openKeys(), fetches the
 * opened keys with keyOf() and reports through the show methods, while it can ask isCancelled(). A
 * local event loop, m_asking, holds the caller twice: until the keys are open, and at the end
 * while failures are read. Opened keys live in m_opened as long as the dialog does, so pointers
 * from keyOf() must not outlive it.
 */
#include "vexo/signing/signdialog.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/readingtime.h"
#include "platform/ui/icons.h"
#include "platform/ui/typedtext.h"
#include "vexo_comm/vexo_common.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QProgressBar>
#include <QPushButton>
#include <QSettings>
#include <QStackedWidget>

namespace {

const Texts texts("vexo_SignMsg.lng");
// The company's code is appended, and the value is the name of the key chosen last.
const QString lastKey = QStringLiteral("Signing/"); // a company may have several; most users sign with one

// The one that its settings name, which may be another company's and renewed there, and its own. Expired ones stay only when
// there is no other.
QList<KeyEntry> keysOf(const QString &company, const Row &settings, const QList<KeyEntry> &all)
{
    // The named key goes in first, so it is the one preselected when no earlier choice is
    // remembered.
    QList<KeyEntry> keys = copiesOf(all, company, settings.text("SIGNCA"), settings.text("SIGNSN")).mid(0, 1);
    const KeyEntry named = keys.value(0);
    for (const KeyEntry &key : all) {
        const bool isRenewed = sameText(key.company, named.company) && key.holder() == named.holder();
        // Compared by name with the named key, which would otherwise be listed twice.
        if ((sameText(key.company, company) || isRenewed) && key.name() != named.name())
            keys << key;
    }
    // With one valid key among three, the two expired ones go. If all three have expired, the list
    // stays as it is.
    if (!std::all_of(keys.begin(), keys.end(), std::mem_fn(&KeyEntry::isExpired)))
        keys.removeIf(std::mem_fn(&KeyEntry::isExpired));
    return keys;
}

// Of messages, each with what there is to say of it.
QListWidget *messageList(const char *name)
{
    // Hidden until addMessage() puts something in, so an empty list takes no room in the layout.
    auto *list = named(name, new QListWidget);
    list->setWordWrap(true);
    list->setSpacing(3);
    list->setVerticalScrollMode(QListWidget::ScrollPerPixel); // one message may fill it
    list->hide();
    return list;
}

void addMessage(QListWidget &list, const QString &subject, const QString &text)
{
    list.addItem(subject + "\n" + text);
    list.show();
}

QLabel *wrapped(const char *name)
{
    QLabel *label = named(name, new QLabel);
    label->setWordWrap(true);
    // Subjects and reasons come from data; without this Qt might take a text with angle brackets
    // for rich text.
    label->setTextFormat(Qt::PlainText);
    return label;
}

}

// Builds both pages at once, the keys on page 0 and the run on page 1; sign() switches between
// them.
SignDialog::SignDialog(const QStringList &companies, int messages, QWidget *parent) : QDialog(parent), m_messages(messages)
{
    setObjectName("frmSignMsg");
    setWindowModality(Qt::ApplicationModal);
    setMinimumWidth(520);

    auto *keys = new QWidget;
    auto *grid = new QGridLayout(keys);
    grid->setContentsMargins({});
    grid->setColumnStretch(0, 2);
    grid->setColumnStretch(1, 2);
    grid->setColumnStretch(2, 2);
    // The grid's count serves as the column: it is 0, 1 and 2 as the three titles go in. This
    // works only while nothing else is in the grid.
    for (const char *title : {"lblCompany", "lblKey", "lblPassPhrase"})
        grid->addWidget(named(title, new QLabel), 0, grid->count());
    const QList<KeyEntry> all = Host::instance().security->keys(KeyPurpose::Signing);
    // Read in one query for all companies, then looked up by SID for each.
    const RowIndex settings(selectRows("CMPY_C", Where().in("SID", QVariantList(companies.begin(), companies.end()))), {"SID"});
    for (const QString &company : companies)
        addCompany(company, keysOf(company, settings.first({company}), all), grid);
    m_problem = wrapped("lblProblem");
    m_problemIcon = named("imgProblem", new QLabel);
    m_problemIcon->setPixmap(icon("error").pixmap(16));
    auto *problem = new QHBoxLayout;
    problem->addWidget(m_problemIcon);
    problem->addWidget(m_problem, 1);
    // rowCount() gives the next free row. With two companies the titles are in row 0, the
    // companies in 1 and 2, the problem in 3, and the empty row 4 takes up the spare height.
    grid->addLayout(problem, grid->rowCount(), 0, 1, 3);
    m_problemIcon->hide();
    grid->setRowStretch(grid->rowCount(), 1);

    auto *run = new QWidget;
    auto *column = new QVBoxLayout(run);
    column->setContentsMargins({});
    column->addWidget(m_message = named("lblMessage", new QLabel));
    column->addWidget(m_subject = wrapped("lblSubject"));
    column->addWidget(m_progress = named("prgSign", new QProgressBar));
    column->addWidget(m_result = named("lblResult", new QLabel));
    column->addWidget(m_failures = messageList("lstFailures"), 1);
    column->addStretch();

    m_pages = new QStackedWidget;
    m_pages->addWidget(keys);
    m_pages->addWidget(run);
    auto *buttons = new QDialogButtonBox;
    m_sign = buttons->addButton("", QDialogButtonBox::AcceptRole);
    m_cancel = buttons->addButton("", QDialogButtonBox::RejectRole);
    m_sign->setObjectName("btnSign");
    m_cancel->setObjectName("btnCancel");
    m_sign->setDefault(true);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_intro = wrapped("lblIntro"));
    layout->addWidget(m_remarks = messageList("lstRemarks"), 4);
    layout->addWidget(m_pages, 1);
    layout->addWidget(buttons);
    applyCaptions(this);
    // Set after the captions, so that the text with the number of messages is the one that stays.
    m_intro->setText(texts("SIGN_INTRO", m_messages));
    connect(m_sign, &QPushButton::clicked, this, &SignDialog::sign);
    connect(m_cancel, &QPushButton::clicked, this, &SignDialog::reject);
    if (!m_lines.isEmpty())
        m_lines.first().passPhrase->setFocus();
}

void SignDialog::addCompany(const QString &company, const QList<KeyEntry> &keys, QGridLayout *grid)
{
    const QString name = aVexo_common->GetCmpyName(company);
    // The combo box exists even when there is nothing to choose, since sign() and openKey() read
    // the selection from it. The dialog is its parent because it may never enter the grid, and it
    // is then hidden so as not to lie over the other widgets.
    Line line {company, name.isEmpty() ? company : name, keys, new QComboBox(this), new QLineEdit};
    line.key->setVisible(line.keys.size() > 1);
    auto *label = new QLabel(line.name);
    label->setToolTip(company);
    label->setBuddy(line.passPhrase);
    line.key->setObjectName("cmbxKey" + company);
    line.passPhrase->setObjectName("edtPassPhrase" + company);
    line.passPhrase->setEchoMode(QLineEdit::Password);
    line.passPhrase->setInputMethodHints(Qt::ImhSensitiveData | Qt::ImhNoPredictiveText);
    // The items must keep the order of line.keys: openKey() takes the index of the one for the
    // other.
    for (const KeyEntry &key : line.keys)
        line.key->addItem(key.until.isValid() ? texts("SIGN_KEY_UNTIL", key.holder(), key.until.toString("yyyy/MM/dd"))
                                              : texts("SIGN_KEY", key.holder(), key.name()),
            key.name());
    // findData() gives -1 for a key that is unknown or no longer offered; the first key is then
    // selected.
    line.key->setCurrentIndex(qMax(0, line.key->findData(QSettings().value(lastKey + company))));
    line.passPhrase->setEnabled(!line.keys.isEmpty());
    const int row = grid->rowCount();
    grid->addWidget(label, row, 0);
    if (line.keys.size() > 1)
        grid->addWidget(line.key, row, 1);
    else // nothing to choose
        grid->addWidget(new QLabel(line.keys.isEmpty() ? texts("SIGN_NO_KEY") : line.keys.first().holder()), row, 1);
    grid->addWidget(line.passPhrase, row, 2);
    m_lines << line;
}

void SignDialog::addRemarks(const QString &subject, const QStringList &remarks)
{
    addMessage(*m_remarks, subject, remarks.join('\n'));
}

bool SignDialog::openKeys()
{
    // A plain show() with a loop of its own, as QDialog::exec() would hide the window once it is
    // accepted, and the progress is still to come.
    show();
    return m_asking.exec() == Accepted;
}

// Opens every key before anything is signed, and keeps no pass phrase.
void SignDialog::sign()
{
    m_opened.clear();
    for (const Line &line : m_lines) {
        // A company without a key doesn't hold up the others: of two companies, one with a key is
        // enough, and keyOf() gives null for the other.
        if (line.keys.isEmpty())
            continue;
        if (line.passPhrase->text().isEmpty())
            return refuse(line, texts("SIGN_PASS_PHRASE_MISSING", line.name));
        if (const QString reason = openKey(line); !reason.isEmpty())
            return refuse(line, line.name + ": " + reason);
    }
    if (m_opened.empty())
        return refuse(m_lines.first(), texts("SIGN_KEY_MISSING", m_lines.first().name));
    for (const Line &line : m_lines) {
        // Only now that all have opened is the choice remembered. It is the key that did open, as
        // openKey() may have moved the selection.
        QSettings().setValue(lastKey + line.company, line.key->currentData());
        line.passPhrase->setText({}); // clear() would keep it for Undo
    }
    m_intro->hide();
    m_remarks->hide();
    m_cancel->setAutoDefault(false);
    m_sign->setEnabled(false); // it stays where it is, and the default: a second click or Enter shall not meet Cancel
    m_pages->setCurrentIndex(1);
    m_progress->setFocus();
    // Lets openKeys() return true.
    m_asking.exit(Accepted);
}

// A renewed key has its own pass phrase, which tells it from the former one of the same holder.
QString SignDialog::openKey(const Line &line)
{
    // Tries the chosen key first, then the others of the same holder. With A1 chosen from A1, B1
    // and A2, where the A's share a holder, it tries A1 and A2 but never B1. The caller must have
    // made sure that there is a key. An empty result means that one is open.
    SecurityManager &security = *Host::instance().security;
    const QString passPhrase = singleLine(line.passPhrase->text());
    const KeyEntry chosen = line.keys.at(line.key->currentIndex());
    QList<KeyEntry> keys = line.keys;
    keys.removeIf([&](const KeyEntry &key) { return key == chosen || key.holder() != chosen.holder(); });
    keys.prepend(chosen);
    QString refusal;
    for (const KeyEntry &key : std::as_const(keys)) {
        // A company's own copy opens with its own pass phrase only. Of others' copies the pass phrase says which one is meant.
        std::optional<KeyEntry> copy;
        if (!sameText(key.company, line.company))
            copy = security.signingKey(line.company, key.authority, key.serialNumber, passPhrase);
        const KeyEntry &entry = copy ? *copy : key;
        try {
            m_opened[foldKey(line.company)] = {entry, security.open(entry, passPhrase)};
            // Shows the user which key it was, and lets sign() remember that one.
            line.key->setCurrentIndex(int(line.keys.indexOf(key)));
            return {};
        } catch (const Error &error) {
            // The first refusal, that of the chosen key, normally stands. If the pass phrase fits
            // a later key that is refused for another reason, that reason replaces it, being the
            // one the user can act on.
            if (refusal.isEmpty() || security.isOpenedBy(entry, passPhrase)) // else it is about a pass phrase of another key
                refusal = error.text();
        }
    }
    return refusal;
}

void SignDialog::refuse(const Line &line, const QString &reason)
{
    // All or nothing: keys already opened for other companies are dropped, and the next click
    // opens them again from the pass phrases still in their fields.
    m_opened.clear();
    m_problem->setText(reason);
    m_problemIcon->show();
    line.passPhrase->setFocus();
    line.passPhrase->selectAll();
}

const SigningKey *SignDialog::keyOf(const QString &company) const
{
    // Folded in the same way as when openKey() stored it.
    const auto opened = m_opened.find(foldKey(company));
    return opened == m_opened.end() ? nullptr : &opened->second;
}

// While m_asking runs, for the keys or for the failures, this ends the loop. During signing it
// only sets the flag, and the run stops when the caller asks for it. QDialog::reject() is not
// called, so the window stays visible in either case.
void SignDialog::reject()
{
    m_cancelled = true;
    if (m_asking.isRunning()) {
        m_asking.exit(Rejected);
        return;
    }
    m_cancel->setEnabled(false);
    m_message->setText(texts("SIGN_STOPPING"));
}

void SignDialog::showMessage(int number, const QString &subject)
{
    m_message->setText(texts("SIGN_MESSAGE", number, m_messages));
    m_subject->setText(subject);
}

void SignDialog::showProgress(int percent)
{
    m_progress->setValue(percent);
}

void SignDialog::showResult(int done, int failed)
{
    m_result->setText(texts("SIGN_RESULT", done, failed));
}

void SignDialog::waitAfterFailures()
{
    // Nothing failed, so nobody has to close the window.
    if (m_failures->count() == 0)
        return;
    m_message->setText(texts("SIGN_FAILURES"));
    for (QWidget *progress : std::initializer_list<QWidget *> {m_subject, m_progress, m_result})
        progress->hide();
    m_sign->hide();
    m_cancel->setText(texts("SIGN_CLOSE"));
    m_cancel->setToolTip({});
    // reject() has disabled it if the run was stopped.
    m_cancel->setEnabled(true);
    m_cancel->setDefault(true);
    m_cancel->setFocus();
    activateWindow(); // the message boxes had the keyboard
    const ReadingTime reading(this);
    // The same loop as for the keys, so that reject() finds it running and ends the wait.
    m_asking.exec();
}

void SignDialog::showFailure(const QString &subject, const QString &reason)
{
    addMessage(*m_failures, subject, reason);
}
