/*
 * Checks the rules behind a form's fields and the choice of a window's pages. Rules are tried in
 * the order of their list; the first broken one throws an Error and brings the tab with its field
 * to the front. A rule sees the whole form through FormFacts, so whether one field is mandatory
 * can depend on another.
 */
#include "commkit/fieldrules.h"
#include "commkit/modulepage.h"
#include "tests/support/database.h"

#include <QLineEdit>
#include <QTabWidget>

namespace {

constexpr FieldSpec fields[] = {{.control = "edtName"}, {.control = "edtPort"}};
constexpr RuleOf<FormFacts> rules[] = {
    {.control = "edtName", .mandatory = [](const FormFacts &f) { return f.filled("edtPort"); }, .missing = "ERR_NAME"},
    {.control = "edtPort", .fault = [](const FormFacts &f) { return f.text("edtPort") == "0" ? QString("no port") : QString(); }},
};

class Page : public ModulePage
{
public:
    void open(const QString &id) override { opened = id; }
    void save(const QString &) override { }
    QString opened;
};
// The first argument names the window: addPages("TEST") makes this page and passes over the next.
const PageType second("TEST", "VEXO", [] { return new Page; });
const PageType other("ELSEWHERE", "VEXO", [] { return new Page; });

}

class Pages : public DatabaseTest
{ };

TEST_F(Pages, TheFirstBrokenRuleShowsItsField)
{
    QTabWidget tabs;
    auto *sheet = new QWidget;
    DataSet none;
    tabs.addTab(new QWidget, "first");
    tabs.addTab(sheet, "second");
    Form form(sheet, none, fields);
    const Texts texts("none.lng");
    const auto check = [&] { checkRules<FormFacts>(form, rules, {form}, texts); };
    EXPECT_NO_THROW(check());
    EXPECT_EQ(tabs.currentIndex(), 0);
    // Port 0 breaks both rules, as the name is still empty. The name's rule is listed first, so it
    // is the one that throws.
    form.setText("edtPort", "0");
    EXPECT_THROW(check(), Error); // for the name
    EXPECT_EQ(tabs.currentIndex(), 1);
    form.setText("edtName", "x");
    try {
        check();
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.text(), "no port");
    }
    form.setText("edtPort", "25");
    EXPECT_NO_THROW(check());
}

TEST_F(Pages, AWindowGetsItsOwnPages)
{
    QTabWidget tabs;
    const QList<ModulePage *> pages = addPages("TEST", &tabs);
    ASSERT_EQ(pages.size(), 1);
    EXPECT_EQ(tabs.widget(0), pages.first());
}
