/*
 * Tests a progress panel that a long job drives by calling step() again and again. The panel
 * appears only after a moment, keeps the window's other controls from being used and makes step()
 * return false once the user wants to stop. It hides while a message box is open, and inside a
 * transaction step() handles no events.
 */
#include "commkit/progress.h"
#include "commkit/CustDialogs.h"
#include "tests/support/database.h"

#include <QApplication>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTest>
#include <QTimer>

namespace {

// A window with a button that nobody may press while something runs.
class ProgressTest : public DatabaseTest
{
protected:
    QWidget window;
    QPushButton save {"Save", &window};
    int saved = 0;
    QElapsedTimer clock;
    ProgressTest()
    {
        QObject::connect(&save, &QPushButton::clicked, [this] { ++saved; });
        window.resize(600, 400);
        window.show();
        window.activateWindow();
        clock.start();
    }
    QPushButton *stop() const { return window.findChild<QPushButton *>("btnStop"); }
    // Works until the panel is there, and returns the milliseconds that took.
    qint64 workUntilShown(Progress &progress)
    {
        // The button may exist before it is visible, so both are tested. The five seconds end the
        // loop if the panel never comes.
        while (!(stop() && stop()->isVisible()) && clock.elapsed() < 5000 && progress.step())
            QTest::qSleep(1);
        return clock.elapsed();
    }
};

TEST_F(ProgressTest, ShowsItselfAfterAMomentAndStopsWhenAsked)
{
    Progress progress("Working", 100000);
    const qint64 shown = workUntilShown(progress);
    EXPECT_GE(shown, 300);
    EXPECT_LT(shown, 2000);
    QTest::mouseClick(&save, Qt::LeftButton);
    EXPECT_EQ(saved, 0);
    EXPECT_TRUE(progress.step());
    // Escape counts as a wish to stop even when it is sent to a control that is blocked. From then
    // on step() keeps returning false.
    QTest::keyClick(&save, Qt::Key_Escape);
    QTest::qSleep(60);
    EXPECT_FALSE(progress.step());
    EXPECT_FALSE(progress.step());
}

TEST_F(ProgressTest, GivesWayToABox)
{
    const QScopedValueRollback shown(messageResponder, {});
    Progress progress("Working", 100000);
    workUntilShown(progress);
    bool hidden = false;
    // Fires inside the box's own event loop, while MessageDlgC is waiting.
    QTimer::singleShot(0, qApp, [&] {
        hidden = !stop()->isVisible();
        QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_N);
    });
    EXPECT_EQ(MessageDlgC("Go on?", mtConfirmation, mbYesNo), mrNo);
    EXPECT_TRUE(hidden);
}

TEST_F(ProgressTest, HandlesNoEventsInsideATransaction)
{
    bool handled = false;
    // A timer of 0 ms fires as soon as any events are handled, so it gives away a step() that does
    // so too early.
    QTimer::singleShot(0, qApp, [&] { handled = true; });
    Progress progress("Working", 100000);
    {
        Transaction transaction;
        workUntilShown(progress);
        EXPECT_TRUE(stop());
        EXPECT_FALSE(handled);
        transaction.commit();
    }
    // qSleep() runs no events itself; it is the next step() that lets the timer fire.
    QTest::qSleep(60);
    progress.step();
    EXPECT_TRUE(handled);
}

}
