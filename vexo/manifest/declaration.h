// The carrier's declaration: one of the texts that customs offer.
#pragma once

#include "vexo/window/page.h"

class QRadioButton;

class DeclarationPage : public EditorPage
{
    Q_OBJECT
public:
    explicit DeclarationPage(MessageWindow &editor);

    void load(const NodePath &node) override;
    bool showsHeader() const override { return true; }
    bool isChanged() const override;
    bool save() override;
    void cancel() override;
    QString alert() const override;

private:
    void applyReadOnly(bool readOnly) override;
    QString chosen() const;

    QList<QPair<QString, QRadioButton *>> m_choices; // by declaration code
    QString m_stored;
};
