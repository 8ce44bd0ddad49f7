#include "commkit/captions.h"
#include "commkit/CustDialogs.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

// In the order of the keys: Ctrl+C leaves the box open.
TEST(MessageBoxes, AnswerToPlainLetters)
{
    const QScopedValueRollback shown(messageResponder, {});
    const auto press = [](QList<Qt::Key> keys) {
        QTimer::singleShot(0, qApp, [keys] {
            QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_C, Qt::ControlModifier);
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activeModalWidget(), key);
        });
        return MessageDlgC("Delete it?", mtConfirmation, mbYesNo);
    };
    EXPECT_EQ(press({Qt::Key_X, Qt::Key_N}), mrNo);
    EXPECT_EQ(press({Qt::Key_Y}), mrYes);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Delete it?");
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

TEST(Captions, TabGoesAsTheEyeDoes)
{
    QWidget window;
    auto *layout = new QVBoxLayout(&window);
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
    for (QWidget *at = first; found.size() < order.size(); at = at->nextInFocusChain())
        if (order.contains(at))
            found << at;
    EXPECT_EQ(found, order);
}
