// Consignments: house references with their forwarders, and the parties. places.cpp goes on with ports and goods.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// Builds column and control names at run time, as in HSE_REF3 from "HSE_REF" and 3. The constexpr
// tables use Name for the same purpose.
QString numbered(const char *name, int number)
{
    return name + QString::number(number);
}

// The empty entry at 0 lets the level serve as index without subtracting one.
constexpr const char *ordinal[] {"", "1ST", "2ND", "3RD", "4TH", "5TH"};
// Three cases come out of this and the rules 3961 and 3962: with "True" the first house reference
// is required, with "False" it is refused, and with anything else it is optional but still
// compared.
constexpr Check mayHaveHouses = of("CONSOLIDATION", isNot("False"));

bool allReferences(const Record &record)
{
    // One blank reference is enough to leave the duplicate test out, so a consignment with four
    // references isn't compared with others.
    for (int n = 1; n <= 5; ++n)
        if (isBlank(record.text(numbered("HSE_REF", n))))
            return false;
    return true;
}

// The number of consignments that are like this one in some columns and have nothing in others.
qsizetype alike(const Record &record, const QStringList &columns, const QStringList &without = {})
{
    // The values must stand in the same order as the column names that are joined for the index
    // below.
    QVariantList key;
    for (const QString &column : columns)
        key << record.row.value(column);
    // resize appends default QVariants, which hold nothing, one for each column in without. With
    // columns MASTER_ID and without HSE_REF1 the key is the master's number and an empty value. If
    // without is empty, the record finds itself too, so the count is at least 1.
    key.resize(columns.size() + without.size());
    return record.run.index("CNSGNT", (columns + without).join(',')).find(key).size();
}

// Consignments that share their references and forwarders down to a level must name one forwarder there.
template <int Level>
bool otherForwarder(const Record &record)
{
    // The level is a template parameter so that each level is a plain function that when can take
    // in a constexpr table.
    QStringList shared {"MASTER_ID"};
    for (int n = 1; n <= Level; ++n) {
        if (isBlank(record.text(numbered("HSE_REF", n))))
            return false;
        // Only the levels above narrow the group. The reference and forwarder of this level stay
        // out, as they are what gets compared.
        if (n < Level)
            shared << numbered("HSE_REF", n) << numbered("FWDR", n);
    }
    const QString reference = numbered("HSE_REF", Level), forwarder = numbered("FWDR", Level);
    // A consignment alone in its master has nobody to disagree with, and the counts below can be
    // spared.
    if (alike(record, {"MASTER_ID"}) < 2)
        return false;
    // All that share the upper levels, less those without a reference here, leaves the ones with a
    // reference.
    const qsizetype named = alike(record, shared) - alike(record, shared, {reference});
    // Of three consignments with a reference, two name F1 and one F2. named is 3, while the first
    // two find 2 and the last finds 1, so all three are reported. Had all named F1, 3 would equal
    // 3.
    if (Level == 1)
        return named != alike(record, shared + QStringList {forwarder});
    // Deeper down, consignments without a forwarder don't count. Taking off the empty forwarders
    // also takes off those that lack the reference too, which named had left out already, so they
    // are added back. With 4 references, 2 missing forwarders and 1 consignment lacking both, 4 -
    // 2 + 1 leaves 3 that have both. These must all name this record's forwarder.
    return named - alike(record, shared, {forwarder}) + alike(record, shared, {reference, forwarder})
        != alike(record, shared + QStringList {forwarder}) - alike(record, shared + QStringList {forwarder}, {reference});
}

// The deletion rule has to stay first, since ends can only spare the rules that come after it. The
// five forwarder rules are chained by orElse from the top level down, because a disagreement is
// best told where it begins. They are for MT alone: a manifest gets the same numbers from
// compareForwarders.
constexpr std::array start {
    // Of a deleted bill, customs want to know nothing more.
    Rule {MT, "AMEND_IND", {}, is("D"), "3903", {}, ends},
    Rule {CM | MT, "HSE_REF1", {mayHaveHouses, when(allReferences)},
        duplicate("MASTER_ID,HSE_REF1,HSE_REF2,HSE_REF3,HSE_REF4,HSE_REF5"), "HSE_REF_DUP", at("wdbedtHseRef1")},
    Rule {MT, "FWDR1", {mayHaveHouses}, when(otherForwarder<1>), "3974", at("wFwdr1")},
    Rule {MT, "FWDR2", {mayHaveHouses}, when(otherForwarder<2>), "3994", at("wFwdr2"), orElse},
    Rule {MT, "FWDR3", {mayHaveHouses}, when(otherForwarder<3>), "4014", at("wFwdr3"), orElse},
    Rule {MT, "FWDR4", {mayHaveHouses}, when(otherForwarder<4>), "4034", at("wFwdr4"), orElse},
    Rule {MT, "FWDR5", {mayHaveHouses}, when(otherForwarder<5>), "4054", at("wFwdr5"), orElse},
    Rule {CM | MT, "HSE_REF1", {of("CONSOLIDATION", is("True"))}, blank, "3961", at("wdbedtHseRef1")},
};

// Makes the rules for one level of house reference, n from 1 to 5. A reference needs the one above
// it, so the chain has no gaps, and a forwarder is filled exactly when its reference is.
constexpr auto house(int n)
{
    const Name reference = Name("HSE_REF") + n, forwarder = Name("FWDR") + n, key = ordinal[n];
    const Focus atReference = at(Name("wdbedtHseRef") + n), atForwarder = at(Name("wFwdr") + n);
    // The numbers lie 20 apart from level to level. For n = 2 this gives 3981 for a reference
    // below a blank one, 3991 for a missing forwarder and 3992 for a forwarder without a
    // reference. Level 1 has no level above, so its first rule depends on CONSOLIDATION and
    // carries a number of its own.
    const int number = 3941 + 20 * n;
    return std::array {
        n == 1 ? Rule {CM | MT, reference, {of("CONSOLIDATION", is("False"))}, filled, "3962", atReference}
               : Rule {CM | MT, reference, {of(Name("HSE_REF") + (n - 1), blank)}, filled, Name() + number, atReference},
        Rule {CM | MT, reference, {}, unicode, key + "_HSE_REF", atReference},
        Rule {CM | MT, forwarder, {of(reference, filled)}, blank, Name() + (number + 10), atForwarder},
        Rule {CM | MT, forwarder, {of(reference, blank)}, filled, Name() + (number + 11), atForwarder},
        Rule {CM | MT, forwarder, {given}, notIn(DeclaredForwarders), {key + "_HSE_REF_INV", value}, atForwarder},
        Rule {CM | MT, forwarder, {}, english, key + "_FWDR_ID", atForwarder},
    };
}

// Unlike the dialogs of carrier.cpp, this focus starts with a control of the consignment itself
// and then goes on into the party's form.
constexpr Focus consignor(const char *control)
{
    return {"wConsignor", FieldPlace::Party, "frmCnorInfo", control};
}
constexpr Focus consignee(const char *control)
{
    return {"wConsignee", FieldPlace::Party, "frmCneeInfo", control};
}

// The consignor is asked for in both messages, the consignee's name and address only when inbound.
// The consignee's rules stand apart for CM and MT because they differ: a manifest checks the
// characters of name and address in either direction, MT only inbound. The lookup of CNEE_BRNO and
// the contact test of CNEE_TEL are for CM alone.
constexpr std::array parties {
    Rule {CM | MT, "CON_ID", {}, blank, "4150"},
    Rule {CM | MT, "CON_ID", {filled}, is("0"), "4151"},
    Rule {CM | MT, "CNOR_NAME", {}, blank, "CNOR_NAME_MISS", at("wConsignor")},
    Rule {CM | MT, "CNOR_NAME", {}, unicode, "CNOR_NAME", at("wConsignor")},
    Rule {CM | MT, "CNOR_ADDR1..4", {}, blank, "4300", consignor("edtCnorAddr1")},
    Rule {CM | MT, "CNOR_ADDR1", {of("CNOR_ADDR1..4", filled)}, blank, "CNOR_ADDR_MISS", consignor("edtCnorAddr1")},
    Rule {CM | MT, "CNOR_ADDR1..4", {}, unicode, "CNOR_ADDR", consignor("edtCnorAddr1")},
    Rule {CM | MT, "CNOR_COUNTRY", {filled}, lowerCase, "CNOR_CNTRY_CODE_INV", consignor("wdblkupcmbxCnorCountry")},
    Rule {CM | MT, "CNOR_COUNTRY", {filled}, notIn(PartyCountries), "4401", consignor("wdblkupcmbxCnorCountry"), orElse},
    Rule {CM | MT, "CNOR_COUNTRY", {filled}, english, "CNOR_CNTRY_CODE", consignor("wdblkupcmbxCnorCountry")},

    Rule {CM | MT, "CNEE_BRNO", {filled}, fitsNot("NNNNNNNN-NNN"), "4701", consignee("edtCneeBr")},
    Rule {CM, "CNEE_BRNO", {filled}, rejected, "4703", consignee("edtCneeBr"), orElse},
    Rule {CM | MT, "CNEE_BRNO", {filled}, lengthIsNot(12), "4702", consignee("edtCneeBr")},
    Rule {MT, "CNEE_BRNO", {filled}, english, "CNEE_BRNO", consignee("edtCneeBr")},

    Rule {CM, "CNEE_NAME", {inbound}, blank, "4801", at("wConsignee")},
    Rule {CM, "CNEE_ADDR1..4", {inbound}, blank, "4901", consignee("edtCneeAddr1")},
    Rule {CM, "CNEE_ADDR1", {of("CNEE_ADDR1..4", filled)}, blank, "CNEE_ADDR_MISS", consignee("edtCneeAddr1")},
    Rule {CM, "CNEE_NAME", {}, unicode, "CNEE_NAME", at("wConsignee")},
    Rule {CM, "CNEE_ADDR1..4", {}, unicode, "CNEE_ADDR", consignee("edtCneeAddr1")},
    Rule {CM, "CNEE_TEL", {}, english, "CNEE_TEL", consignee("edtCneeTel")},
    Rule {CM, "CNEE_TEL", {}, contact, "CNEE_TEL", consignee("edtCneeTel")},

    Rule {MT, "CNEE_NAME", {inbound}, blank, "4801", at("wConsignee")},
    Rule {MT, "CNEE_NAME", {inbound}, unicode, "CNEE_NAME", at("wConsignee")},
    Rule {MT, "CNEE_ADDR1..4", {inbound}, blank, "4901", consignee("edtCneeAddr1")},
    Rule {MT, "CNEE_ADDR1..4", {inbound}, unicode, "CNEE_ADDR", consignee("edtCneeAddr1")},
    Rule {MT, "CNEE_ADDR1", {of("CNEE_ADDR1..4", filled)}, blank, "CNEE_ADDR_MISS", consignee("edtCneeAddr1")},
    Rule {MT, "CNEE_TEL", {}, english, "CNEE_TEL", consignee("edtCneeTel")},

    Rule {CM | MT, "CNEE_COUNTRY", {filled}, lowerCase, "CNEE_CNTRY_CODE_INV", consignee("wdblkupcmbxCneeCountry")},
    Rule {CM | MT, "CNEE_COUNTRY", {filled}, notIn(PartyCountries), "5002", consignee("wdblkupcmbxCneeCountry"), orElse},
    Rule {CM | MT, "CNEE_COUNTRY", {filled}, english, "CNEE_CNTRY_CODE", consignee("wdblkupcmbxCneeCountry")},
};

constexpr auto notify(int n)
{
    const Name column = Name("NP") + n, key = ordinal[n], country = column + "_COUNTRY", address = column + "_ADDR1..4";
    const Name control = Name("wdbedtNotify") + n;
    // All three parties share the form frmNPInfo, so the control in front is what tells them
    // apart.
    const auto in = [control](const char *field) { return Focus {control, FieldPlace::Party, "frmNPInfo", field}; };
    return std::array {
        Rule {CM | MT, column + "_NAME", {}, unicode, key + "_NP_NAME", at(control)},
        Rule {CM | MT, column + "_CONTACT", {}, unicode, key + "_NP_CONTACT", in("edtNPContact")},
        Rule {CM | MT, column + "_ADDR1", {of(address, filled)}, blank, key + "_NP_ADDR_MISS", in("edtNPAddr1")},
        Rule {CM | MT, address, {}, unicode, key + "_NP_ADDR", in("edtNPAddr1")},
        Rule {CM | MT, country, {filled}, lowerCase, key + "_NP_CNTRY_CODE_INV", in("wdblkupcmbxNPCountry")},
        Rule {CM | MT, country, {filled}, notIn(PartyCountries), Name() + (5231 + 100 * n), in("wdblkupcmbxNPCountry"), orElse},
        Rule {CM | MT, country, {filled}, english, key + "_NP_CNTRY_CODE", in("wdblkupcmbxNPCountry")},
        Rule {CM | MT, column + "_TEL", {}, english, key + "_NP_TEL", in("edtNPTel")},
        Rule {CM, column + "_TEL", {}, contact, key + "_NP_TEL", in("edtNPTel")},
    };
}

// The order here is the order of the rules. start must remain in front because of its deletion
// rule.
constexpr auto consignment =
    joined(start, house(1), house(2), house(3), house(4), house(5), parties, notify(1), notify(2), notify(3));

// The consignment disagrees with others about the forwarder of its n'th house reference.
void reportForwarder(Group &group, const Row &consignment, int n)
{
    // For n = 2, references A and B and CON_ID 7, the caption reads A, B[7].
    QStringList references;
    for (int level = 1; level <= n; ++level)
        references << consignment.text(numbered("HSE_REF", level));
    const QString caption = references.join(", ") + "[" + consignment.text("CON_ID") + "]";
    // A copy, so that neither the consignment nor the control set below leaks into the group's
    // position.
    TNodePosData position = group.position;
    position.L3 = consignment.toInt("CON_ID");
    group.run.report(group.node, group.run.say("CNSGNT", {caption}), position);
    // Set only after the caption is reported, so that just the second entry points to the
    // forwarder's field.
    position.Control = numbered("wFwdr", n);
    // Gives 3974 for level 1 up to 4054 for level 5, the numbers that the MT rules in start use
    // for the same disagreement.
    group.run.report(group.node, group.run.say(QString::number(3954 + 20 * n)), position, 1);
}

constexpr Rule count[] {
    {CM, "", {}, none, "3900"},
    {MT, "", {of("AMEND_IND", is("I|A"))}, none, "3902"},
    {CM | MT, "", {}, moreThan(30000), {"CNSGNT_MMAX_EXCEED", limit}},
};

}

const RuleList consignmentRules = consignment, consignmentCount = count;

QString consignmentCaption(const Record &record)
{
    QString references;
    // Works backwards so that empty references at the end drop out, while a gap before a filled
    // one stays visible. A, nothing and C with CON_ID 7 become A, , C[7].
    for (int n = 5; n > 1; --n)
        if (const QString one = record.text(numbered("HSE_REF", n)); !one.isEmpty() || !references.isEmpty())
            references = ", " + one + references;
    return record.run.say("CNSGNT", {record.text("HSE_REF1") + references + "[" + record.text("CON_ID") + "]"});
}

// A manifest lists every consignment of a group that disagrees about its forwarder, before the consignments themselves.
bool compareForwarders(Group &group)
{
    // MT has its forwarders compared by the rules in start. Doing it here as well would report
    // them twice.
    if (group.run.who != CM)
        return true;
    // Holds positions in group.rows, not the rows themselves. It shrinks from level to level, and
    // the loop ends early once nobody has a reference left.
    QList<int> members = group.own;
    for (int n = 1; n <= 5 && !members.isEmpty(); ++n) {
        // The columns are looked up once for each level rather than by name for each row.
        const int reference = group.rows.indexOf(numbered("HSE_REF", n));
        const int forwarder = group.rows.indexOf(numbered("FWDR", n));
        struct Sharing
        {
            QList<int> members;
            QSet<QString> forwarders;
        };
        // Being a QMap, it hands the groups out sorted by key, so the order of the reports doesn't
        // change from run to run.
        QMap<QString, Sharing> groups; // by the references above this level
        QList<int> deeper;
        for (const int at : members) {
            const Row row = group.rows.at(at);
            QString key;
            // The separator closes each reference; without it, AB and C would fall into one group
            // with A and BC. At level 1 the key is empty, and all consignments form a single
            // group.
            for (int above = 1; above < n; ++above)
                key += foldKey(row.text(numbered("HSE_REF", above))) + QChar(1);
            Sharing &sharing = groups[key];
            sharing.members << at;
            // Only a consignment with a reference at this level has a say about the forwarder and
            // goes on to the next level. The others remain members of the group.
            if (!row.text(reference).isEmpty()) {
                sharing.forwarders << foldKey(row.text(forwarder));
                deeper << at;
            }
        }
        for (const Sharing &sharing : groups) {
            // One forwarder, or none, is no disagreement. The names were folded before they went
            // into the set, so spellings that fold alike count as one.
            if (sharing.forwarders.size() < 2)
                continue;
            // All members are listed, not just the minority, for the data don't tell which
            // forwarder is the right one.
            for (const int at : sharing.members)
                reportForwarder(group, group.rows.at(at), n);
        }
        members = deeper;
    }
    return true;
}

}
