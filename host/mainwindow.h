// The main window: the tree of messages and folders, the commands, and the pane into which a module docks its window.
#pragma once

#include "platform/service/host.h"

#include <QDeadlineTimer>
#include <QMainWindow>
#include <QTimer>

class FolderView;
class QLabel;
class QMenu;
class QStackedWidget;
class QTreeWidget;
class QTreeWidgetItem;

class MainWindow : public QMainWindow, public Explorer
{
public:
    static constexpr int restart = 1000;
    MainWindow();

    void setStatusText(int pane, const QString &text) override;
    void setEnabledCommands(Commands commands, const Reasons &reasons = {}) override;
    void setPrintEnabled(bool enabled) override;
    void setMenuItem(const QString &name, bool shown, bool enabled) override;
    void locate(const QString &messageType) override;
    QWidget *pane() const override;
    QWidget *window() const override { return const_cast<MainWindow *>(this); }
    void languageChanged() override; // ends the event loop with `restart`

    void start(); // docks the modules' windows and shows the first list
    FolderView *folders() const { return m_folders; }

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void buildCommands();
    void buildTree();
    void addCommand(const struct CommandRow &row);
    void run(const struct CommandRow &row);
    void create(const QString &messageType);
    void addProfileCommands();
    void showRights(const QObject &menu); // of the user: somebody may have changed them
    void showNode(QTreeWidgetItem *node);
    void follow(); // what others do, as soon as the user's hands are off
    void showCommands();
    QString node() const; // "VEXO", a message type, or a folder's name
    bool showsFolder() const;

    QTreeWidget *m_tree;
    QStackedWidget *m_views;
    QWidget *m_pane;
    FolderView *m_folders;
    QHash<int, QAction *> m_commands; // by Command
    Commands m_enabled; // what the module last offered for its own selection
    Reasons m_reasons; // and why not the rest
    QString m_listText; // and said of its list
    QMenu *m_new;
    QHash<QString, QAction *> m_items; // menu items that modules switch, by name
    QList<QLabel *> m_status;
    QTimer m_putOff; // until the next attempt to follow
    QDeadlineTimer m_mouseInUse, m_clicked;
};
