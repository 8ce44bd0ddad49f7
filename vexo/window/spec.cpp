/*
 * Turns the rules of a form into the state of its fields: shown, mandatory and locked are worked
 * out from the same facts for one rule after another. A rule without a condition leaves its field
 * shown, open and not mandatory.
 */
#include "vexo/window/spec.h"

bool isShown(const FieldRule &rule, const Facts &facts)
{
    if (!rule.optional)
        return !rule.shown || rule.shown(facts);
    if (facts.optional || (rule.shown && rule.shown(facts)))
        return true;
    // An optional field stays in view while one of the controls listed with it is filled, so
    // hiding optional fields never hides those values.
    const QStringList controls = QString(rule.optional).split(',');
    return std::any_of(
        controls.begin(), controls.end(), [&](const QString &control) { return facts.filled(control.toLatin1().constData()); });
}

bool isMandatory(const FieldRule &rule, const Facts &facts)
{
    return rule.unitOf ? facts.filled(rule.unitOf) : rule.mandatory && rule.mandatory(facts);
}

static bool isOpen(const FieldRule &rule, const Facts &facts)
{
    // A unit stays open while it is filled itself, so that it can still be emptied after its value
    // is gone.
    if (rule.unitOf)
        return facts.filled(rule.unitOf) || facts.filled(rule.control);
    return !rule.open || rule.open(facts);
}

void applyRules(Form &form, std::span<const FieldRule> rules, const Facts &facts)
{
    for (const FieldRule &rule : rules) {
        form.setShown(rule.control, isShown(rule, facts));
        form.setMandatory(rule.control, isMandatory(rule, facts));
        form.setLocked(rule.control, !isOpen(rule, facts));
    }
}
