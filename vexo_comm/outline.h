// A manifest's outline: the rows of M_TREE that the editor shows as a tree.
#pragma once

#include "platform/data/routines.h"

// Sections, the first level of the outline.
enum Section {
    General = 1,
    Master,
    TerminalOperator,
    StoresHeld,
    StoresLoad,
    Containers,
    Forwarders,
    ReferenceDetails,
    Declaration
};

// ICON of an outline's row.
inline constexpr int folderIcon = 5, recordIcon = 1;

// Where a finding lies and what to focus there: the outline's levels, and controls by name.
struct TFocusCtrl
{
    QString form, control;
};
// What has to be opened, or selected on the page, to reach the field.
enum class FieldPlace {
    Page, // nothing: the page has it
    Carrier,
    Forwarder,
    Container,
    TerminalOperator,
    Settings, // of the whole manifest
    Consolidation,
    Party,
    Equipment,
    Commodity,
    Document,
    Stores
};
struct TNodePosData
{
    int L0 = -1, L1 = -1, L2 = -1, L3 = -1, L4 = -1, L5 = -1;
    QString Control; // on the page
    FieldPlace Action = FieldPlace::Page;
    QString FieldName; // the record's key where the page is a list: a container number, a forwarder id
    QString Column; // at fault, where the control is a table
    TFocusCtrl Focus; // in a dialog that the page opens
};

// Captions as the outline shows them; bill 0 has no number. `references` are HSE_REF1 to HSE_REF5.
QString billCaption(int masterId, const QString &reference, const QString &consolidation); // "True", "False" or ""
QString joinReferences(QStringList references); // without empty ones at the end
QString consignmentCaption(int consignmentId, const QStringList &references);
QString cargoCaption(int number);

// The outline of a new message from TREE_SETUP, without the sections named.
void createOutline(const QString &table, const QString &keyColumn, const QVariant &key, const QList<int> &without = {});
// Builds a manifest's outline anew from its rows, inside the caller's transaction.
void BuildManifestTree(const QString &umr);
void buildMissingTrees(); // of manifests that were written without any
