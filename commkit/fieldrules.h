// When a form's fields are shown, must be filled and can be typed into: one line for each field that has a rule.
//
//     struct Facts { bool optional; bool filled(const char *control) const; ... }; // what the module's rules look at
//     constexpr RuleOf<Facts> rules[] = {
//         {.control = "edtPort", .mandatory = [](const Facts &f) { return f.filled("edtServer"); }},
//     };
//     applyRules(form, rules, facts); // when a row is shown, and after each change
#pragma once

#include "platform/ui/form.h"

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
        form.setNeeded(rule.control, rule.isShown(facts));
        form.setMandatory(rule.control, rule.isMandatory(facts));
        form.setLocked(rule.control, !rule.isOpen(facts));
    }
}
