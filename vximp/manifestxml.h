// The manifest file, one line for each attribute: what it must hold, where it is stored, what an export writes.
#pragma once

#include <span>
#include <string_view>

// An empty value is refused, passes, or meets the other tests as any value does.
enum class Empty { Refused, Passes, Tested };

// How a text is kept, without the blanks behind it: as written, or in capitals. An export writes Capitals in capitals too. A
// Reference names a bill; blanks alone are none.
enum class Keep { AsWritten, Upper, Capitals, Reference };

struct Length
{
    int least = 0, most = 0; // characters; 0 = no limit
};
constexpr Length upTo(int most)
{
    return {0, most};
}
constexpr Length exactly(int count)
{
    return {count, count};
}

struct ValueForm
{
    enum Kind { Any, Digits, Decimal, Telephone, OneOf, Date } kind = Any;
    const char *letters = ""; // OneOf: the letters to choose from; Date: "A" actual or "E" estimated, then the direction
    int whole = 0; // Decimal: digits before the point; two may follow it
    bool always = false; // tested even when the length was wrong
};
constexpr ValueForm digits {ValueForm::Digits};
constexpr ValueForm telephone {.kind = ValueForm::Telephone, .always = true};
constexpr ValueForm decimal(int whole)
{
    return {.kind = ValueForm::Decimal, .whole = whole};
}
constexpr ValueForm oneOf(const char *letters, bool always = true)
{
    return {.kind = ValueForm::OneOf, .letters = letters, .always = always};
}
constexpr ValueForm shipDate(const char *kindAndDirection)
{
    return {.kind = ValueForm::Date, .letters = kindAndDirection};
}

// What a user may leave out of an exported file.
enum class Part { Always, References, Documents, Permits, Stores, HouseBills, Remarks, Terminals };

struct ManifestAttribute
{
    const char *name; // found without regard to case
    const char *column = ""; // of the element's table; none for what is checked only
    Keep keep = Keep::AsWritten;
    Empty empty = Empty::Tested;
    // Each test with the text key of its finding. Keys that end in "ILLEGAL" are also given the reason.
    Length length = {};
    const char *lengthKey = "";
    ValueForm form = {};
    const char *formKey = "";
    Part part = Part::Always;
};

enum class Element {
    Header,
    TransportDtls,
    GlobalRemarks,
    EmptyWagon,
    Rpse,
    RpseDtls,
    Fwdr,
    Cntr,
    Trml,
    DcType,
    Master,
    Consign,
    Cargo,
    Eqt,
    DC,
    SD,
    None
};

struct ManifestElement
{
    Element id;
    const char *name;
    const char *table;
    std::span<const ManifestAttribute> attributes;
    const char *emptyKey; // of the finding about an empty value
    const char *exportKey; // of an export's failure
    Part part = Part::Always;
    Element parent = Element::None; // whose row a row of this element belongs to
};

std::span<const ManifestElement> manifestElements(); // in the order of Element
inline const ManifestElement &manifestElement(Element id)
{
    return manifestElements()[size_t(id)];
}

// What stands for true and for false: a container is empty or loaded, all else is yes or no.
inline const char *flagLetters(const ManifestAttribute &attribute)
{
    return std::string_view(attribute.column) == "EMPTY" ? "EL" : "YN";
}
