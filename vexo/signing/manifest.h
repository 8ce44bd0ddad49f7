// A manifest's rows, read once, and the lines that they become.
#pragma once

#include "vexo/signing/frame.h"

// Cargo manifests, empty containers and deletions of bills say the same things; the latter two say less, here and there
// under another name (`m_full` is false then).
class Manifest
{
public:
    explicit Manifest(Frame &frame);
    void write();

private:
    Rows read(const char *table) const;
    bool sendsConsignments(const Row &bill) const;
    bool sendsGoods() const; // at least one bill sends its consignments, or it is a cargo manifest

    void head();
    void references();
    void parties();
    void texts();
    void transport();
    void containers();
    void stores();

    void bill(const Row &bill);
    void consignment(const Row &consignment);
    void locations(const Row &consignment);
    void consignmentTexts(const Row &consignment);
    void consignmentParties(const Row &consignment);
    void quantities(const Row &consignment);
    void cargo(const Row &item, int number);
    void cargoTexts(const Row &item, int number);
    void measures(const Row &item, int number);
    void documents(const Row &item, int number);

    Frame &m_frame;
    Lines &m_lines;
    const bool m_full; // a cargo manifest
    const bool m_deletion; // a deletion of bills: no consignments, references, forwarders or containers
    const Row m_header;
    const QString m_mode; // of transport
    Rows m_bills, m_consignments, m_cargo, m_equipment, m_dutiable, m_documents;
    RowIndex m_consignmentsOf, m_cargoOf, m_equipmentOf, m_dutiableOf, m_documentsOf;
};

// Of its dutiable stores a manifest sends those that are declared and, of what is loaded, only what has a type.
bool takesStores(const Row &manifest); // customs ask for them
bool isDeclared(const Row &manifest, const Row &store);
bool hasType(const Row &store);

// Where a place's code comes from decides which lists go with it. XXXXX stands for a place without a code.
struct PlaceLines
{
    const char *code, *name, *list, *agency, *country, *countryList, *countryAgency;
};
struct Place
{
    QString code, name, country;
};
// `air`: also places in modes other than ocean, rail and river name their lists.
void writePlace(Lines &lines, const PlaceLines &names, int number, const Place &place, const QString &mode, bool air);
