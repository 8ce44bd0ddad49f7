/*
 * Drives message boxes by key and mouse, and checks the order in which Tab walks a window.
 * MessageDlgC() returns only when its box has closed, so each box test first queues a zero-delay
 * timer, whose lambda runs inside the box's event loop and finds it as the active modal widget.
 * The lambda must see to it that the box closes, or the test hangs.
 */
#include "commkit/captions.h"
#include "commkit/CustDialogs.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

// In the order of the keys: Ctrl+C leaves the box open.
TEST(MessageBoxes, AnswerToPlainLetters)
{
    // Without a responder a real box comes up. The guard puts the former one back when the test
    // ends.
    const QScopedValueRollback shown(messageResponder, {});
    const auto press = [](QList<Qt::Key> keys) {
        QTimer::singleShot(0, qApp, [keys] {
            QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_C, Qt::ControlModifier);
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activeModalWidget(), key);
        });
        return MessageDlgC("Delete it?", mtConfirmation, mbYesNo);
    };
    // X answers nothing, so the box is still there to take the N.
    EXPECT_EQ(press({Qt::Key_X, Qt::Key_N}), mrNo);
    EXPECT_EQ(press({Qt::Key_Y}), mrYes);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Delete it?");
}

// What is pressed goes to the window, as the desktop sends it.
TEST(MessageBoxes, AreNotAnsweredByWhatIsPressedWhileTheyComeUp)
{
    const QScopedValueRollback shown(messageResponder, {});
    const std::function<void(QWindow *)> answers[] {
        [](QWindow *box) { QTest::keyClick(box, Qt::Key_Return); },
        [](QWindow *box) { QTest::keyClick(box, Qt::Key_Space); },
        [](QWindow *box) { QTest::keyClick(box, 'y'); },
        [](QWindow *box) { QTest::keyClick(box, 'y', Qt::AltModifier); },
        [](QWindow *box) {
            const auto *yes = QApplication::activeModalWidget()->findChild<QPushButton *>("Yes");
            QTest::mouseClick(box, Qt::LeftButton, {}, yes->geometry().center());
        },
    };
    const auto ask = [](std::function<void(QDialog &, QWindow *)> user) {
        QTimer::singleShot(0, qApp, [user] {
            auto *box = static_cast<QDialog *>(QApplication::activeModalWidget());
            user(*box, box->windowHandle());
        });
        return MessageDlgC("Delete it?", mtConfirmation, mbYesNo);
    };
    const int result = ask([&](QDialog &box, QWindow *window) {
        const auto press = [&](const char *when) {
            for (const auto &answer : answers) {
                answer(window);
                // The result stays 0 until a button has closed the box.
                EXPECT_EQ(box.result(), 0) << when;
            }
        };
        press("before it is seen");
        EXPECT_TRUE(QTest::qWaitForWindowExposed(window));
        press("at once");
        QTest::qWait(300);
        press("soon");
        QTest::qWait(300);
        // By now 600 ms have passed since the first wait began, but only 300 since the last key:
        // each press starts the quiet time anew.
        press("soon after the last key");
        // qSleep() handles no events, unlike qWait(), so this time must not count as time in which
        // the user could read the box.
        QTest::qSleep(600);
        press("while the program is busy");
        QTest::qWait(600);
        // The last argument marks the key as auto-repeated. The wait before it was long enough for
        // a fresh key to answer.
        QKeyEvent repeated(QEvent::KeyPress, Qt::Key_Return, {}, "\r", true);
        QCoreApplication::sendEvent(window, &repeated);
        EXPECT_EQ(box.result(), 0) << "by a key that is held down";
        QTest::qWait(600);
        // X is no answer, but it starts the quiet time again, so that typing which runs on into
        // the box can't reach Yes.
        QTest::keyClick(window, 'x');
        press("behind another letter");
        QTest::qWait(600);
        QEvent toFront(QEvent::ActivationChange);
        QCoreApplication::sendEvent(&box, &toFront);
        press("when it comes back to the front");
        box.close();
    });
    EXPECT_EQ(result, mrCancel);
    for (const auto &answer : answers) {
        const int answered = ask([&](QDialog &box, QWindow *window) {
            // Waits 450 ms, then 950, 1450 and so on up to 2950. The waits have to grow, since an
            // answer that comes too early starts the quiet time anew.
            for (int wait = 450; !box.result() && wait < 3000; wait += 500) { // a slow machine needs more than one
                QTest::qWait(wait);
                answer(window);
            }
        });
        EXPECT_EQ(answered, mrYes);
    }
}

// Escape is pressed too easily to choose between Yes and No.
TEST(MessageBoxes, CloseWithoutAnAnswerAtTheirTitleBarOnly)
{
    const QScopedValueRollback shown(messageResponder, {});
    QTimer::singleShot(0, qApp, [] {
        QWidget *box = QApplication::activeModalWidget();
        QTest::keyClick(box, Qt::Key_Escape);
        EXPECT_TRUE(box->isVisible());
        box->close();
    });
    EXPECT_EQ(MessageDlgC("Save it?", mtConfirmation, mbYesNo), mrCancel);
}

TEST(MessageBoxes, BelongToTheWindowThatTheyAreAbout)
{
    const QScopedValueRollback shown(messageResponder, {});
    QWidget front, editor;
    // The box is about a minimized window while another one is active: it must take the given
    // parent, not the active window, and restore it to be seen.
    editor.showMinimized();
    front.show();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&front));
    QTimer::singleShot(0, qApp, [&] {
        EXPECT_EQ(QApplication::activeModalWidget()->parentWidget(), &editor);
        EXPECT_FALSE(editor.isMinimized());
        QApplication::activeModalWidget()->close();
    });
    MessageDlgC("Save it?", mtConfirmation, mbYesNo, &editor);
}

TEST(Captions, TabGoesAsTheEyeDoes)
{
    QWidget window;
    auto *layout = new QVBoxLayout(&window);
    // Created, and later added, in another order than they stand on the screen, so that the order
    // of creation can't pass for the right one.
    auto *last = new QLineEdit, *first = new QLineEdit, *second = new QLineEdit;
    auto *tabs = new QTabWidget;
    layout->addWidget(last);
    tabs->addTab(second, "Page");
    layout->insertWidget(0, tabs);
    layout->insertWidget(0, first);
    second->setFocusPolicy(Qt::ClickFocus); // locked for now
    orderTabs(&window);
    const QWidgetList order {first, tabs->findChild<QTabBar *>(), second, last};
    EXPECT_EQ(window.focusWidget(), first);
    QWidgetList found;
    // The focus chain is a ring that also holds inner widgets, such as those of the tab widget;
    // these are passed over until all four have been met.
    for (QWidget *at = first; found.size() < order.size(); at = at->nextInFocusChain())
        if (order.contains(at))
            found << at;
    EXPECT_EQ(found, order);
}
