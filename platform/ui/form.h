// A page or dialog that is filled from a field table: controls, captions, limits and bindings in tab order.
//
//     Form form(page, m_rows, fields, codeLists);
//     applyCaptions(page, "frmCargoManifest"); // texts by object name
//     connect(&form, &Form::loaded, this, &Header::applyRules); // another row is shown: marks, visible fields
//     connect(&form, &Form::edited, this, [&](const QString &control) { ... }); // the user changed this one
//     ...
//     form.flush(); // before every save
//     data.updateBatch();
#pragma once

#include "platform/ui/binding.h"
#include "platform/ui/grid.h"

#include <span>

class QLabel;

class Form : public QObject
{
    Q_OBJECT
public:
    // Adds its controls to the page, whose layout it makes when there is none. It lives as long as the page.
    Form(QWidget *page, DataSet &data, std::span<const FieldSpec> fields, CodeLists lists = {});

    void flush(); // brings every typed text into its field; throws Error when one is no value
    void load(); // shows the stored values again

    // Which fields are shown, open and emptied: formrules.cpp. No rule hides or locks the one in which the user works, before
    // `left`.
    void setReadOnly(bool readOnly); // the whole form
    void setLocked(const QString &control, bool locked); // whatever the form allows
    bool isLocked(const QString &control) const { return cell(control).locked; }
    void setShown(const QString &control, bool shown); // with caption and mark; a group without visible fields hides
    // The same, but what the user's last change hides may keep its place. What is allowed all the same stays open there.
    void setNeeded(const QString &control, bool needed, bool isAllowed = false);
    bool isShown(const QString &control) const;
    void keepLockedEmpty() { m_keepsLockedEmpty = true; } // from now on: what a change locks says nothing any more
    void keepPlaces() { m_keepsPlaces = true; } // from now on: a line that a row doesn't need is closed, and not hidden
    void settle(); // before another row is shown, as if the user had left the field in which he works

    void setCodes(const QString &control, const CodeList &codes); // of a drop-down, where they depend on the data
    void setMandatory(const QString &control, bool mandatory); // the sign, and the accessible description
    void focusFirst(); // where typing starts
    void markFinding(const QString &control); // points at what names it, in red; an empty name clears it

    void setCaption(const QString &control, const QString &caption); // where it depends on the data
    // What a control shows: the code of a drop-down, the value of a check box.
    QString text(const QString &control) const;
    void setText(const QString &control, const QString &text); // of a control without a column; stored by none
    void enter(const QString &control, const QString &text); // as if the user had typed it

    QWidget *control(const QString &name) const; // null when the table has no such line
    Grid *grid(const QString &name) const { return qobject_cast<Grid *>(control(name)); }
    bool isMandatory(const QString &control) const;
    DataSet &data() const { return m_data; }
    QStringList controls() const { return m_order; }

signals:
    void loaded(); // another row, or the same one anew: no user did this
    void edited(const QString &control);
    void left(const QString &control); // after the user has changed it: the rules hold for it, too
    void buttonClicked(const QString &control); // the "..." behind a control

protected:
    bool eventFilter(QObject *control, QEvent *event) override;

private:
    enum class Change { None, Chosen, Typed, Emptied }; // what the user did last to the row that is shown
    // Of a field on the page. In this order: up to StaysOpen it can be typed into.
    enum class Place {
        Open,
        StaysOpen, // superfluous, but it may be typed anew
        StaysClosed, // superfluous, and only keeps its place
        Gone
    };
    struct Cell
    {
        FieldSpec spec;
        QWidget *control = nullptr, *box = nullptr, *group = nullptr;
        QLabel *label = nullptr, *mark = nullptr, *counter = nullptr;
        QWidget *button = nullptr;
        Binding *binding = nullptr;
        bool locked = false; // by a rule
        Place place = Place::Open;
    };
    void add(const FieldSpec &spec, QWidget *group);
    void fillList(const Cell &cell);
    void count(const Cell &cell);
    void flushFields();

    Place superfluous(const Cell &cell, bool isAllowed) const;
    void put(Cell &cell, Place place);
    bool isWorkedIn(const Cell &cell) const { return cell.spec.control == m_worked; }
    bool isOpen(const Cell &cell) const;
    void applyReadOnly(const Cell &cell);
    void emptyLocked();
    void rowShown(); // another one, or the same one anew
    void changed(const QString &control); // by the user
    void leave(const QString &control);

    void point(const QString &control, bool at); // at what names it, in red
    const Cell &cell(const QString &control) const;
    Cell &cell(const QString &control);

    DataSet &m_data;
    CodeLists m_lists;
    QHash<QString, Cell> m_cells;
    QStringList m_order;
    QHash<QString, QWidget *> m_groups;
    QString m_finding;
    QString m_worked; // the field that the user has changed and is still in, if any
    qint64 m_row = 0; // that is shown
    Change m_change = Change::None;
    bool m_readOnly = false, m_keepsLockedEmpty = false, m_keepsPlaces = false;
};

// What a screen reader says of a field that must be filled; set with the other texts of the user's language.
extern QString mandatoryText;
