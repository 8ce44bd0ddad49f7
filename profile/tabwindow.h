// A dialog of tabs that are saved together, in one transaction: forms, what stands beside them, and the pages of other
// modules. It saves nothing that breaks a rule, and asks before edits are lost.
//
//     class TfrmOptions : public TabWindow { ... }; // adds its tabs, gives them their captions, then adds the modules' pages
#pragma once

#include "commkit/action.h"
#include "commkit/fieldrules.h"
#include "commkit/rights.h"

#include <QDialog>

class ModulePage;
class QDialogButtonBox;
class QTabWidget;

QString portFault(const QString &port); // what is wrong with a port's number; empty: nothing

class TabWindow : public QDialog
{
    Q_OBJECT
public:
    static constexpr bool optional = true; // for the rules: every field is shown

    QString text(const QString &control) const;
    bool filled(const char *control) const; // a stored password counts

    void accept() override; // saves and closes
    void reject() override; // asks first

protected:
    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    TabWindow(const char *form, const char *tabs, const char *ok, const char *cancel); // object names
    Form *addTab(const char *name, std::span<const FieldSpec> fields, CodeLists lists = {});
    void addPages(const char *window); // of the other modules, when all else has its captions
    virtual void setChanged(bool changed = true);
    bool save();

    virtual void arrange() { } // rules: after a load and after each change
    virtual void edited(const QString &) { } // the user changed this control
    virtual std::optional<GeneralRight> right() const = 0; // that a save needs
    virtual bool check() { return true; } // throws Error to refuse a save; false: the user thought better of it
    virtual void store(Transaction &t) = 0; // throws Error to undo the save
    virtual QString id() const { return {}; } // what the modules' pages belong to
    virtual LogEntry logEntry() const = 0;

    DataSet m_row; // that the forms show, where there is one
    QTabWidget *m_tabs;
    QList<Form *> m_forms;
    QList<ModulePage *> m_pages;
    QDialogButtonBox *m_buttons;

private:
    bool m_changed = false;
};

// Until the user closes it. The main window then shows what has changed, in the language that they may have chosen.
void show(TabWindow &&window);
