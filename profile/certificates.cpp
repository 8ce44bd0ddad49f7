// The options' tab of certificates: whose signatures are trusted, and for whom messages are encrypted. What is installed here
// is there at once, whatever becomes of the options.
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/filedialog.h"
#include "commkit/guard.h"
#include "commkit/modulepage.h"
#include "platform/service/security.h"
#include "platform/ui/grid.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const Texts texts("certificates.lng");

constexpr GridColumn columns[] = {{"CAID", "COL_CODE", 10}, {"CANAME", "COL_NAME", 55}, {"DN", "COL_CERTIFICATE", 35}};

// Shows the installed authorities and the customs certificate, and installs new files at once, so
// the page has nothing to hold back for save().
class CertificatesPage : public ModulePage
{
public:
    CertificatesPage()
    {
        setObjectName("frmCertificates");
        auto *layout = new QVBoxLayout(this);
        auto *note = named("lblNote", new QLabel);
        note->setWordWrap(true);
        layout->addWidget(note);
        m_grid->setObjectName("grdAuthorities");
        m_grid->setSelectionMode(QAbstractItemView::SingleSelection);
        m_grid->setRows(&m_authorities, columns, [](const char *title) { return texts(title); });
        // Only the DN column gets a text made here: the holder's name taken from the full subject.
        m_grid->model().display = [](const DataSet &rows, const char *column, int row) {
            return QLatin1String(column) == "DN" ? KeyEntry {.subject = rows.text("DN", row)}.holder() : QString();
        };
        m_grid->setSortingEnabled(false); // it would mark a row
        layout->addWidget(m_grid, 1);
        m_customs->setWordWrap(true);
        m_customs->setObjectName("lblCustoms");
        layout->addWidget(m_customs);
        auto *install = named("btnInstall", new QPushButton);
        // Whatever install() throws is handled by guarded(), so a file that fails leaves the page
        // open and the list as it was.
        connect(install, &QPushButton::clicked, this, [this] { guarded([this] { this->install(); }); });
        layout->addWidget(install, 0, Qt::AlignLeft);
    }
    void open(const QString &) override
    {
        // The page may be opened more than once, and install() calls this too; the data set is
        // opened the first time and only reloaded after that.
        if (m_authorities.isActive())
            m_authorities.reload();
        else
            m_authorities.open("CA_INFO");
        // Clearing the selection also keeps the authority chosen for one file from being used for
        // the next.
        m_grid->selectionModel()->clear(); // signatures name the authority by its code: the user says which one it is
        const QString customs = selectRow("EMAILS", {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}}).text("CERTDN");
        m_customs->setText(customs.isEmpty() ? texts("CAP_NO_CUSTOMS") : texts("CAP_CUSTOMS", customs));
    }
    void save(const QString &) override { }

private:
    void install()
    {
        const QString file = askForFile(this, texts("CAP_FILE"), {}, texts("FILTER"));
        if (file.isEmpty())
            return;
        const auto noPassPhrase = [] { return QString(); }; // only a company's key has one
        // Without a selection the code stays empty and no authority is named. The data set is read
        // only when a row is really selected, since it could have a current row that nobody
        // picked.
        const QString code = m_grid->selectionModel()->hasSelection() ? m_authorities.text("CAID") : QString();
        MessageDlgC(Host::instance().security->install(file, code, noPassPhrase).done, mtInformation);
        // Reads everything again, so that a new authority or customs certificate shows at once.
        open({});
    }

    DataSet m_authorities;
    Grid *m_grid = new Grid;
    QLabel *m_customs = new QLabel;
};

// An object at namespace level, whose constructor registers the page as the program starts; the
// page itself is made only when the function is called.
const PageType page(optionPages, "ProfileMgr", [] { return new CertificatesPage; });

}
