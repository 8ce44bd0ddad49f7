// Runs the tables of rules over one message. Everything is read once; no rule sends a statement of its own.
#pragma once

#include "vexo/validation/rule.h"
#include "vexo/validation/validation.h"
#include "vexo_comm/messagetypes.h"

#include <QElapsedTimer>
#include <QSet>
#include <map>

namespace rules {

class Run;

// A record under examination, inside those around it.
class Record
{
public:
    Record(Run &run, const Record *outer = nullptr) : run(run), outer(outer) { }
    QString text(ColumnName column) const; // its own column, else that of a record around it

    Run &run;
    const Record *outer;
    Row row;
    std::vector<QString> texts; // of the fields that rules ask for
};

// A node of the log that other lines may join; it is written with the first of them.
struct Node
{
    Node *outer = nullptr;
    int depth = 0;
    const Level *level = nullptr;
    const Record *record = nullptr; // a section has none
    TNodePosData position;
    bool written = false;
    QList<Finding> beside {}; // lines that follow the present record's node
};

// The records of one level inside a record, for what no table can say.
struct Group
{
    Run &run;
    const Record &outer;
    Node &node;
    const Rows &rows;
    const QList<int> &own; // their places in `rows`
    TNodePosData position; // of findings about them all
};

struct CodeList
{
    QSet<QString> folded, exact;
};

class Run
{
public:
    Run(const MessageKey &message, ValidationProgress progress);
    ValidationResult execute();

    // For the rules' functions
    const Who who;
    QString say(const QString &key, const QVariantList &arguments = {}) const;
    const Rows &rows(const QString &table); // of the message, or of a code list in the user's language
    const RowIndex &index(const QString &table, const QString &columns); // "A,B"
    const CodeList &list(List list);
    void report(Node &node, const QString &text, const TNodePosData &position, int deeper = 0);

private:
    // Where a field's text stands: so many records outwards, at this place of its texts.
    struct Place
    {
        int outwards = 0, at = 0;
    };
    struct BoundCheck
    {
        const Check *check;
        Place field, other;
        QStringList choices;
        const CodeList *list = nullptr;
        const RowIndex *alike = nullptr;
        QList<int> columns; // of `alike`
    };
    struct BoundRule
    {
        const Rule *rule;
        std::vector<BoundCheck> when;
        BoundCheck test;
        bool independent; // starts a chain of its own
    };
    struct BoundLevel
    {
        const Level *level;
        BoundLevel *outer;
        QString table;
        Rows rows;
        RowIndex byOuter;
        QList<int> key; // the columns that a record shares with the one around it
        QList<QList<int>> fields {}; // columns of each field that rules ask for, joined
        QStringList names {};
        std::vector<BoundRule> count {}, rules {}, after {};
        std::vector<std::unique_ptr<BoundLevel>> inner {};
        BoundCheck where {};
    };
    QString fullName(const QString &table) const;
    std::unique_ptr<BoundLevel> bind(const Level &level, BoundLevel *outer);
    std::vector<BoundRule> bind(const RuleList *rules, BoundLevel *level);
    BoundCheck bind(const Check &check, const Name &field, BoundLevel *level);
    Where namedPlaces();
    Place place(const QString &field, BoundLevel *level);

    void examineAll();
    static void read(Record &record, const BoundLevel &level, const Row &row);
    void examine(const BoundLevel &level, const Record &outer, Node &node);
    // Returns false when a rule ended the record's examination.
    bool apply(
        const std::vector<BoundRule> &rules, const Record &record, Node &node, const TNodePosData &position, int records = 0);
    bool holds(const BoundCheck &check, const Record &record, int records, QString *message) const;
    void write(Node &node);
    void step();

    const MessageType &m_type;
    const QString m_prefix; // of the message's tables: M_ or DELTA_
    const Where m_own; // rows of the message
    ValidationProgress m_progress;
    QElapsedTimer m_sinceProgress;
    int m_done = 0, m_total = 0;
    bool m_stopped = false;
    std::map<QString, Rows> m_rows; // maps don't move what they hold
    std::map<QString, RowIndex> m_indexes;
    std::map<List, CodeList> m_lists;
    QList<Finding> m_findings;
};

}
