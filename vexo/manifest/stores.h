// Dutiable stores for the use of the ship itself: those held on board, and those loaded at the port.
#pragma once

#include "vexo/window/page.h"

class QCheckBox;

// Which of the two sections a manifest has. One that was declared stays.
struct StoreSections
{
    bool held = false, loaded = false;
    bool operator==(const StoreSections &other) const = default;
};
StoreSections storeSections(const Row &manifest);

class StoresPage : public EditorPage
{
    Q_OBJECT
public:
    enum Kind { Held, Loaded };
    StoresPage(MessageWindow &editor, Kind kind);
    ~StoresPage() override;

    void load(const NodePath &node) override;
    bool showsHeader() const override { return true; }
    bool isChanged() const override;
    bool save() override;
    void cancel() override;
    QString alert() const override;
    QWidget *focusField(const QString &control) override;

private:
    struct Commodity; // a class of dutiable goods: its rows and their grid
    QString status() const { return m_kind == Held ? "S" : "E"; } // of its rows
    bool offerRemoval(const Rows &stores);
    void arrange();
    void number(Commodity &commodity);
    void applyReadOnly(bool readOnly) override;

    CodeList unitsOf(const char *letter, const QString &type = {}) const;

    const Kind m_kind;
    const Rows m_units;
    QCheckBox *m_declared;
    bool m_storedDeclared = false, m_asked = false;
    std::vector<std::unique_ptr<Commodity>> m_commodities;
};
