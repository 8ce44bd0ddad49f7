/*
 * Tests the pop-up that belongs to a text field: which part of a value it hands back, where it
 * opens, and when it closes or stays. The fixture opens one for a field with a button, and the
 * tests then play clicks, keys and changes of the active window against it. A closed pop-up is
 * deleted through the event loop, so the tests watch it through a QPointer and let events run
 * before they look.
 */
#include "commkit/Popup.h"
#include "commkit/CustDialogs.h"

#include <gtest/gtest.h>
#include <QAction>
#include <QApplication>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QWindow>

namespace {

TEST(PopupTest, HandsBackThePartThatTheFieldWants)
{
    EXPECT_EQ(popupValue("HKHKG|Hong Kong|China", shGetLong), "HKHKG");
    // Only the part before the first bar is dropped; the rest keeps its own bars.
    EXPECT_EQ(popupValue("HKHKG|Hong Kong|China", shGetShort), "Hong Kong|China");
    EXPECT_EQ(popupValue("HKHKG|Hong Kong", shNone), "HKHKG|Hong Kong");
    // Without a bar there is no second part, and the whole value comes back instead of an empty
    // one.
    EXPECT_EQ(popupValue("HKHKG", shGetShort), "HKHKG");
}

TEST(PopupTest, OpensWhereTheScreenHasRoom)
{
    const QRect screen(0, 0, 1000, 600);
    const QSize size(300, 200);
    EXPECT_EQ(popupPosition({100, 50}, 20, size, screen), QPoint(100, 50));
    // 900 + 300 would pass the screen's edge at 1000, so it opens to the left: 900 - 300 = 600.
    EXPECT_EQ(popupPosition({900, 50}, 20, size, screen), QPoint(600, 50)); // its right edge on the anchor
    // 590 + 200 would pass 600, so it opens upwards: 590 + 20 - 200 = 410.
    EXPECT_EQ(popupPosition({100, 590}, 20, size, screen), QPoint(100, 410)); // level with the field's bottom
    // 250 + 800 is too far right and 250 - 800 too far left, so it is pushed against the right
    // edge: 1000 - 800 = 200. It is also higher than the screen and starts at the top.
    EXPECT_EQ(popupPosition({250, 50}, 20, {800, 700}, screen), QPoint(200, 0)); // larger than the room on either side
    EXPECT_EQ(popupPosition({1900, 50}, 20, size, screen.translated(1000, 0)), QPoint(1600, 50)); // a second screen
}

class OpenPopupTest : public testing::Test
{
protected:
    QWidget window;
    QLineEdit edit {&window};
    QToolButton button {&window};
    QPointer<TPopForm> popup = new TPopForm(&window);

    OpenPopupTest()
    {
        edit.setText("AB");
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window)); // else a slow machine tells it in the middle of a test
        popup->SetSpeedButton(&button);
        popup->SetSourceControl(&edit);
        popup->Show();
        activate(popup);
    }
    // The short wait lets the pop-up react to the change before the test goes on.
    static void activate(QWidget *widget)
    {
        QApplication::setActiveWindow(widget);
        QTest::qWait(1);
    }
    // True once the pop-up is deleted. deleteLater() needs an event loop to return to, which a
    // test doesn't have, so those events are sent by hand. Where a test expects false, this waits
    // the full 200 ms.
    bool closed()
    {
        const auto gone = [this] {
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            return !popup;
        };
        return QTest::qWaitFor(gone, 200);
    }
};

TEST_F(OpenPopupTest, TakesTheFieldsTextAndGivesItsOwn)
{
    EXPECT_EQ(popup->value(), "AB");
    EXPECT_TRUE(button.isChecked());
    // This runs after the value has been cut to its short part. Before the cut, the "!" would be
    // lost with the long text.
    popup->OnGetFormData = [](QString &text) { text += "!"; };
    popup->setValue("XY|long text");
    popup->accept();
    EXPECT_EQ(edit.text(), "XY!");
    EXPECT_EQ(edit.selectedText(), "XY!");
    EXPECT_FALSE(button.isChecked());
    EXPECT_TRUE(closed());
}

TEST_F(OpenPopupTest, TakesWhatIsTypedBeforeTheDesktopHasActivatedIt)
{
    auto *next = new TPopForm(&window);
    auto *search = new QLineEdit(next);
    search->setFocus();
    next->Show();
    // The keys go to the field because its window is still the active one, but the pop-up has to
    // receive them. Once it has been active, keys sent to the field stay there.
    QTest::keyClicks(&edit, "ore");
    EXPECT_EQ(search->text(), "ore");
    EXPECT_EQ(edit.text(), "AB");
    activate(next);
    QTest::keyClicks(&edit, "C");
    EXPECT_EQ(edit.text(), "ABC");
}

TEST_F(OpenPopupTest, ClosesWithoutWritingWhenTheUserGoesElsewhere)
{
    popup->setValue("XY");
    activate(&window);
    EXPECT_TRUE(closed());
    EXPECT_EQ(edit.text(), "AB");
}

TEST_F(OpenPopupTest, TypingGoesOnInItAfterALookIntoAnotherProgram)
{
    auto *search = new QLineEdit(popup);
    search->show();
    search->setFocus();
    // Coming back from another program activates the window below, not the pop-up. That must not
    // count as the user leaving the pop-up.
    const auto lookElsewhere = [this] {
        activate(nullptr);
        activate(&window); // as desktops do
    };
    lookElsewhere();
    QTest::keyClicks(&edit, "ore");
    EXPECT_EQ(search->text(), "ore");
    EXPECT_TRUE(QTest::qWaitFor([this] { return popup->isActiveWindow(); }));

    lookElsewhere();
    // The click tells a deliberate return to the window from the desktop's own activation, so this
    // time the pop-up closes.
    QTest::mouseClick(&edit, Qt::LeftButton); // back with a click beside it
    EXPECT_FALSE(popup && popup->isVisible());
    QTest::keyClicks(&edit, "C");
    EXPECT_EQ(edit.text(), "ABC");
}

TEST_F(OpenPopupTest, StaysOpenUnderItsOwnWindows)
{
    QPointer<TPopForm> inner = new TPopForm(popup);
    inner->Show();
    // The pop-up loses activation to a window of its own and must stay. Coming back from elsewhere
    // then has to activate the innermost one.
    activate(inner);
    ASSERT_TRUE(popup && popup->isVisible());
    activate(nullptr);
    activate(&window);
    EXPECT_TRUE(QTest::qWaitFor([&] { return inner->isActiveWindow(); }));
    ASSERT_TRUE(popup && popup->isVisible());
    inner->accept();
    QTest::qWait(1);
    EXPECT_FALSE(closed());
    activate(&window);
    EXPECT_TRUE(closed());
}

// A box that comes up while it is open, and keys that were pressed ahead of the answer.
TEST_F(OpenPopupTest, StaysUntilABoxIsAnswered)
{
    // Without a responder MessageDlgC shows a real box and waits in it. The timer below fires
    // during that wait and gives the answer.
    const QScopedValueRollback shown(messageResponder, {});
    QTest::mousePress(&button, Qt::LeftButton); // closes the pop-up a moment later
    QTimer::singleShot(1, qApp, [&] {
        QWidget *box = QApplication::activeModalWidget();
        // The box belongs to the window and not to the pop-up, which is about to close: Qt deletes
        // children with their parent.
        EXPECT_EQ(box->parentWidget(), &window);
        QTest::keyClick(box, Qt::Key_Y);
        // This Escape comes while the box is still being dealt with and must be lost; the same key
        // after the answer closes the pop-up.
        QTest::keyClick(popup->windowHandle(), Qt::Key_Escape);
    });
    EXPECT_EQ(MessageDlgC("Save it?", mtConfirmation, mbYesNo), mrYes);
    EXPECT_FALSE(closed());
    EXPECT_TRUE(popup->isVisible());
    QTest::keyClick(popup->windowHandle(), Qt::Key_Escape);
    EXPECT_TRUE(closed());
}

// A command of the window below: it saves or signs what the pop-up hasn't handed over yet.
TEST_F(OpenPopupTest, AsksBeforeAKeyboardCommandPassesItBy)
{
    // Lets the test decide whether there is something to lose and whether the user agrees to
    // leave, and counts the questions.
    class Typed : public TPopForm
    {
    public:
        using TPopForm::TPopForm;
        bool changed = true, leaves = false;
        int asked = 0;

    protected:
        bool isChanged() const override { return changed; }
        bool leave() override
        {
            ++asked;
            return leaves;
        }
    };
    int saved = 0;
    auto *save = new QAction(&window);
    window.addAction(save);
    save->setShortcut(QKeySequence::Save);
    QObject::connect(save, &QAction::triggered, [&] { ++saved; });
    // Gets the fixture's pop-up out of the way, so that only the one under test reacts.
    popup->reject();
    QPointer<Typed> typed;
    const auto open = [&] {
        typed = new Typed(&window);
        typed->Show();
        activate(typed);
    };
    open();
    const auto press = [&] {
        QTest::keyPress(typed->windowHandle(), Qt::Key_S, Qt::ControlModifier); // the pop-up may be gone before the release
        QTest::qWait(1);
    };
    press();
    // leave() said no: the shortcut is swallowed and the pop-up stays. With nothing changed, the
    // next press closes it and saves.
    EXPECT_EQ(saved, 0);
    EXPECT_EQ(typed->asked, 1);
    ASSERT_TRUE(typed && typed->isVisible());
    typed->changed = false;
    press();
    EXPECT_EQ(saved, 1);
    EXPECT_FALSE(typed && typed->isVisible());

    // Once the question is answered, the command that led to it goes on, be it a key or a button.
    open();
    typed->leaves = true;
    press();
    EXPECT_EQ(saved, 2);
    EXPECT_FALSE(typed && typed->isVisible());
    open();
    typed->leaves = true;
    QObject::connect(&button, &QToolButton::clicked, save, &QAction::trigger);
    QTest::mouseClick(&button, Qt::LeftButton);
    // The click doesn't reach the button at once. It is held back until the pop-up has gone and
    // follows from the event loop.
    EXPECT_EQ(saved, 2);
    QTest::qWait(1);
    EXPECT_EQ(saved, 3);
}

TEST_F(OpenPopupTest, ItsButtonClosesItAndOpensNoOther)
{
    int clicks = 0;
    QObject::connect(&button, &QToolButton::clicked, [&] { ++clicks; });
    // No real pointer is over the button, so the state that underMouse() reports is set by hand.
    button.setAttribute(Qt::WA_UnderMouse);
    activate(&window); // as a desktop does before the press arrives
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_TRUE(closed());
    // The click that closes the pop-up mustn't reach the button as well, or its handler could open
    // the next one. The second click works as usual.
    EXPECT_EQ(clicks, 0);
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_EQ(clicks, 1);
}

}
