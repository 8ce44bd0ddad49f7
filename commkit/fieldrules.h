// When a form's fields are shown, must be filled and can be typed into: one line for each field that has a rule.
//
//     constexpr RuleOf<FormFacts> rules[] = {
//         {.control = "edtPort", .mandatory = [](const FormFacts &f) { return f.filled("edtServer"); }, .missing = "ERR_PORT"},
//     };
//     applyRules<FormFacts>(form, rules, {form}); // when a row is shown, and after each change
//     checkRules<FormFacts>(form, rules, {form}, texts); // before a save: throws Error, and the user is where the fault is
//
// A module whose rules look at more has facts of its own, with `optional` and `filled()`.
#pragma once

#include "commkit/common.h"
#include "platform/ui/form.h"

// What most rules look at: the form itself.
struct FormFacts
{
    const Form &form;
    bool optional = true; // the user wants to see the optional fields
    QString text(const char *control) const { return form.text(control).trimmed(); }
    bool filled(const char *control) const { return !text(control).isEmpty(); }
};

// A missing test means: always shown, never mandatory, always open.
template <typename Facts>
struct RuleOf
{
    using Test = bool (*)(const Facts &facts);
    const char *control;
    const char *optional = nullptr; // shown when the user wants optional fields, or one of these controls is filled
    Test shown = nullptr; // or when this holds
    Test mandatory = nullptr;
    Test open = nullptr;
    const char *unitOf = nullptr; // goes with this value: mandatory with it, locked without it
    const char *missing = nullptr; // text key of what is said when it must be filled and isn't
    QString (*fault)(const Facts &facts) = nullptr; // says what is wrong with its value; empty: nothing

    bool isShown(const Facts &facts) const
    {
        if (!optional)
            return !shown || shown(facts);
        if (facts.optional || (shown && shown(facts)))
            return true;
        const QStringList controls = QString(optional).split(',');
        return std::any_of(
            controls.begin(), controls.end(), [&](const QString &name) { return facts.filled(name.toLatin1().constData()); });
    }
    bool isMandatory(const Facts &facts) const { return unitOf ? facts.filled(unitOf) : mandatory && mandatory(facts); }
    bool isOpen(const Facts &facts) const
    {
        return unitOf ? facts.filled(unitOf) || facts.filled(control) : !open || open(facts);
    }
};

template <typename Facts>
void applyRules(Form &form, std::span<const RuleOf<Facts>> rules, const Facts &facts)
{
    for (const RuleOf<Facts> &rule : rules) {
        if (rule.optional || rule.shown) // else a page may know more
            form.setNeeded(rule.control, rule.isShown(facts), rule.optional);
        form.setMandatory(rule.control, rule.isMandatory(facts));
        form.setLocked(rule.control, !rule.isOpen(facts));
    }
}

// Shows the tab that holds the control, puts the focus there and throws Error with the text.
[[noreturn]] void refuse(QWidget *control, const QString &text);

// The first rule that is broken refuses. What the user can't see or change breaks none.
template <typename Facts>
void checkRules(const Form &form, std::span<const RuleOf<Facts>> rules, const Facts &facts, const Texts &texts)
{
    for (const RuleOf<Facts> &rule : rules) {
        if (!rule.isShown(facts) || !rule.isOpen(facts))
            continue;
        const bool filled = facts.filled(rule.control);
        if (!filled && rule.missing && rule.isMandatory(facts))
            refuse(form.control(rule.control), texts(rule.missing));
        if (const QString fault = filled && rule.fault ? rule.fault(facts) : QString(); !fault.isEmpty())
            refuse(form.control(rule.control), fault);
    }
}
