/*
 * Adds a tab of rights to the profile window: general rights as one text in the user's row, and
 * exceptions for single companies as rows of USR_RIGHT. While the window is open the exceptions
 * live in m_exceptions; showRights() copies those of the selected company to the controls and
 * keepRights() copies them back. Nothing reaches the database until saved() replaces the user's
 * rows as a whole. CreateUserForm() decides whether the caller gets this window or the plain
 * profile.
 */
#include "profile/User.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/checklist.h"
#include "commkit/companypicker.h"
#include "platform/ui/icons.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QShortcut>
#include <QTabWidget>
#include <QToolButton>
#include <QVBoxLayout>

namespace {

const Texts texts("User.lng");
const Texts services("ServiceDefine.lng");

// How many rights there are of each kind; SERVICE_1, SERVICE_2, ... name them. A stored text has a character for each, so new
// ones are added at the end.
struct RightsKind
{
    const char *service;
    int items;
};
constexpr RightsKind general {"GENERAL", 5}, serviceRights[] {{"VEXO", 3}};

// The keys count from 1: GENERAL with 5 items gives GENERAL_1 to GENERAL_5. Item i of the list
// stands for character i of the stored text.
QStringList itemsOf(const RightsKind &kind)
{
    QStringList items;
    for (int i = 1; i <= kind.items; ++i)
        items << services(QStringLiteral("%1_%2").arg(kind.service).arg(i));
    return items;
}

constexpr ProfileSpec user {"frmUser", "USR", "UID"};

}

// Uses the base constructor that doesn't open the row. Within a base constructor virtual calls
// don't reach this class, so open() has to wait until here for loaded() and newRow() to be the
// ones below. The rights tab must exist by then, because loaded() fills its controls.
TfrmUser::TfrmUser(const QString &uid) : TfrmOwnUser(user)
{
    addRights();
    applyCaptions(this);
    open(uid);
}

void TfrmUser::addRights()
{
    auto *sheet = named("TabRights", new QWidget);
    m_tabs->addTab(sheet, QString());
    auto *columns = new QHBoxLayout(sheet);
    const auto group = [&](const char *name, int share) {
        auto *box = named(name, new QGroupBox);
        columns->addWidget(box, share);
        return new QVBoxLayout(box);
    };
    chklstGeneral = named("chklstGeneral", new CheckList('0'));
    chklstGeneral->setItems(itemsOf(general));
    connect(chklstGeneral, &CheckList::edited, this, [this] { setChanged(); });
    group("GroupBox2", 2)->addWidget(chklstGeneral);
    addExceptions(group("GroupBox4", 3));
}

void TfrmUser::addExceptions(QVBoxLayout *column)
{
    auto *note = named("lbExceptions", new QLabel);
    note->setWordWrap(true);
    column->addWidget(note);
    auto *line = new QHBoxLayout;
    column->addLayout(line);
    LstCmpy = named("LstCmpy", new QListWidget);
    line->addWidget(LstCmpy);
    auto *buttons = new QVBoxLayout;
    line->addLayout(buttons);
    const auto button = [&](const char *name, const char *picture, auto run) {
        auto *made = named(name, new QToolButton);
        made->setIcon(icon(picture));
        connect(made, &QToolButton::clicked, this, run);
        buttons->addWidget(made);
        return made;
    };
    btnAddCmpy = button("btnAddCmpy", "new", [this] {
        pickCompany(btnAddCmpy, "Company", [this](const Row &company) { addCompany(company.text("SID"), company.text("NAME")); });
    });
    SpeedButton1 = button("SpeedButton1", "delete", [this] { removeCompany(); });
    clickOnce(SpeedButton1);
    // The shortcut works only while the list has the focus, and it clicks the button instead of
    // calling removeCompany(), so a disabled button blocks the key as well.
    connect(new QShortcut(QKeySequence::Delete, LstCmpy, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
        SpeedButton1, &QToolButton::click);
    buttons->addStretch();
    lbSrvcRights = named("lbSrvcRights", new QLabel);
    column->addWidget(lbSrvcRights);
    pgcRights = named("pgcRights", new QTabWidget);
    column->addWidget(pgcRights);
    for (const RightsKind &kind : serviceRights)
        addService(kind.service, itemsOf(kind));
    // Connected after the services have been added, so that showRights() finds their pages when
    // the first company is selected.
    connect(LstCmpy, &QListWidget::currentItemChanged, this, &TfrmUser::showRights);
}

void TfrmUser::addService(const QString &service, const QStringList &rights)
{
    auto *page = new QWidget;
    page->setObjectName(service);
    pgcRights->addTab(page, services(service));
    auto *column = new QVBoxLayout(page);
    auto *none = new QCheckBox(texts("SERVICE_NOT_ALLOW"));
    auto *list = new CheckList('0');
    list->setItems(rights);
    column->addWidget(none);
    column->addWidget(list);
    // clicked comes only from the user, unlike toggled. With toggled, the setChecked() in
    // showRights() would write half-updated controls back and mark the profile as changed.
    connect(none, &QCheckBox::clicked, this, &TfrmUser::keepRights);
    connect(list, &CheckList::edited, this, &TfrmUser::keepRights);
    m_services << Service {service, none, list};
}

// A new user starts with a 1 for each general right, "11111" at present.
Fields TfrmUser::newRow() const
{
    return {{"GEN_ACC_RIGHTS", QString(general.items, '1')}};
}

void TfrmUser::loaded()
{
    TfrmOwnUser::loaded();
    chklstGeneral->setValue(m_row.text("GEN_ACC_RIGHTS"));
    m_exceptions.clear();
    LstCmpy->clear();
    // A new user has no rows to read. The left join keeps rights whose company is no longer in
    // CMPY; such a company has no name and comes first.
    const Rows rows = isNew()
        ? Rows()
        : Connection::instance().read("SELECT R.*, C.NAME FROM USR_RIGHT R LEFT JOIN CMPY C ON C.SID = R.SID"
                                      " WHERE R.UID = ? ORDER BY "
                + peopleOrder("C.NAME") + " NULLS FIRST, R.SID",
            {id()}, {"USR_RIGHT", "CMPY"});
    for (const Row &row : rows) {
        // A company has one row for each service, so it enters the list with its first row only.
        if (!m_exceptions.contains(row.text("SID")))
            addItem(row.text("SID"), row.text("NAME"));
        m_exceptions[row.text("SID")][row.text("SRVC_ID")] = row.text("ACCESSRIGHT");
    }
    LstCmpy->setCurrentRow(0);
    // Needed for a user without exceptions: no item becomes current then, and without this call
    // the rights of no company would stay visible.
    showRights();
}

void TfrmUser::addItem(const QString &sid, const QString &name)
{
    auto *item = new QListWidgetItem(QStringLiteral("%1 (%2)").arg(name, sid), LstCmpy);
    item->setData(Qt::UserRole, sid);
}

void TfrmUser::addCompany(const QString &sid, const QString &name)
{
    if (!m_exceptions.contains(sid)) {
        // A new exception starts with an empty text for each service, which allows nothing until
        // the user says otherwise. A company that is already there is only selected and keeps its
        // rights.
        for (const Service &service : std::as_const(m_services))
            m_exceptions[sid][service.id] = QString();
        addItem(sid, name);
        setChanged();
    }
    for (int i = 0; i < LstCmpy->count(); ++i)
        if (LstCmpy->item(i)->data(Qt::UserRole) == sid)
            LstCmpy->setCurrentRow(i);
}

void TfrmUser::removeCompany()
{
    if (company().isEmpty())
        return;
    // The entry goes before the item, because company() reads the current item and would name
    // another company, or none, after the deletion.
    m_exceptions.remove(company());
    delete LstCmpy->currentItem();
    setChanged();
}

QString TfrmUser::company() const
{
    return LstCmpy->currentItem() ? LstCmpy->currentItem()->data(Qt::UserRole).toString() : QString();
}

void TfrmUser::showRights()
{
    const QString sid = company();
    lbSrvcRights->setVisible(!sid.isEmpty());
    // Hiding the tabs when no company is selected also keeps keepRights() from storing rights
    // under an empty company id.
    pgcRights->setVisible(!sid.isEmpty());
    SpeedButton1->setEnabled(!sid.isEmpty() && !isReadOnly());
    for (const Service &service : std::as_const(m_services)) {
        const QString rights = m_exceptions.value(sid).value(service.id);
        service.none->setChecked(rights.isEmpty());
        service.rights->setEnabled(!rights.isEmpty());
        // A text saved when there were fewer rights is filled up with zeros: with three rights,
        // "1" is shown as "100". An empty text shows as "000", but disabled and with the box
        // ticked.
        service.rights->setValue(rights.leftJustified(service.rights->count(), '0'));
    }
}

void TfrmUser::keepRights()
{
    for (const Service &service : std::as_const(m_services)) {
        // An empty text and "000" differ: the first means the service is not allowed at all, the
        // second that it is allowed with no right ticked. Ticking the box leaves the list's marks
        // alone, so unticking it at once brings them back.
        m_exceptions[company()][service.id] = service.none->isChecked() ? QString() : service.rights->value();
        service.rights->setEnabled(!service.none->isChecked());
    }
    setChanged();
}

void TfrmUser::saving()
{
    TfrmOwnUser::saving();
    m_row.setText("GEN_ACC_RIGHTS", chklstGeneral->value());
}

void TfrmUser::saved(Transaction &t)
{
    TfrmOwnUser::saved(t);
    // All rows of the user are deleted and written anew, so removed companies vanish without being
    // tracked. Services with an empty text are written too, else the company would be missing from
    // the list next time.
    deleteData("USR_RIGHT", {{"UID", id()}});
    QList<QVariantList> rows;
    for (auto company = m_exceptions.cbegin(); company != m_exceptions.cend(); ++company)
        for (auto service = company->cbegin(); service != company->cend(); ++service)
            rows << QVariantList {id(), company.key(), service.key(), *service};
    insertRows("USR_RIGHT", {"UID", "SID", "SRVC_ID", "ACCESSRIGHT"}, rows);
    // Each underscore stands for one character, so the pattern matches a 0 in fourth place:
    // "11101" doesn't count as a manager, "11111" does, and so does an empty or shorter text.
    // Counting here, before the commit, includes the rights being saved.
    const Where managers = Where().isNot("PWD", "").raw("COALESCE(GEN_ACC_RIGHTS, '') NOT LIKE '___0%'"); // GeneralRight::Users
    if (countRows("USR", managers) == 0)
        throw texts.error("MSG_NO_MANAGER");
}

void TfrmUser::applyReadOnly(bool readOnly)
{
    for (QWidget *one : std::initializer_list<QWidget *> {chklstGeneral, btnAddCmpy, SpeedButton1, pgcRights})
        one->setEnabled(!readOnly);
}

void CreateUserForm(const QString &uid)
{
    const DataManager &data = *Host::instance().data;
    // The right is asked first, and without it the uid is ignored: whoever asks for another user
    // gets their own profile. With it, their own id opens the full window, and only SYSTEM gets
    // the plain one.
    if (!data.generalAccessAllowed(GeneralRight::Users))
        show(TfrmOwnUser(data.userId()));
    else if (sameText(uid, "SYSTEM"))
        show(TfrmOwnUser("SYSTEM"));
    else
        show(TfrmUser(uid));
}
