/*
 * Keeps the record tables of a message and its outline rows in the TREE table in step when records
 * are added, deleted or renamed. nodeOf and folderOf turn a record's numbers into its place in the
 * outline, and the other functions build their conditions from that place. insertRecord takes a
 * number from the parent's counter, writes the record and then its outline rows, while
 * deleteRecords locks the outline rows first and removes everything from the innermost level
 * outwards. HAS_CHILD on the node above is set or cleared along the way, so it follows whether
 * records are left.
 */
#include "vexo/outline/records.h"
#include "vexo_comm/outline.h"

Where outlineBranch(const MessageKey &message, const NodePath &node)
{
    // Only the columns down to the node's own depth are compared. The deeper ones stay open, which
    // is what brings in the rows below it.
    Where where = message.where();
    for (int i = 0; i <= node.depth(); ++i)
        where.is(levelColumns[i], node[i]);
    return where;
}

Where outlineRow(const MessageKey &message, const NodePath &node)
{
    // All six level columns are compared, the unused ones too; otherwise the rows below the node
    // would match as well.
    Where where = message.where();
    for (int i = 0; i < 6; ++i)
        where.is(levelColumns[i], node[i]);
    return where;
}

bool isInUse(const MessageKey &message, const Where &nodes)
{
    // A lambda because the answer may be needed twice: the rows are read afresh on each call, so
    // the second sees what a release has changed.
    const auto others = [&] {
        for (const Row node : selectRows(message.table("TREE"), Where(nodes).isNot("LOCK_USR", ""), {}, "LOCK_USR"))
            if (aVexo_common->IsViewByOtherUsr(node.text("LOCK_USR")))
                return true;
        return false;
    };
    // Locks are released only if somebody seems to be there, and the rows are read again only if
    // the release reports success. The answer is true when nothing was released or somebody is
    // still found afterwards.
    return others() && !(aVexo_common->ReleaseAbandonedLocks(message) && !others());
}

void insertNode(const MessageKey &message, const NodePath &node, const QString &caption, bool folder)
{
    const QString table = message.table("TREE");
    Fields fields {{Catalogue::instance().table(table).messageKey(), message.values.first()}};
    // Writes the unused levels as well, because outlineRow compares all six when it looks for this
    // row later.
    for (int i = 0; i < 6; ++i)
        fields << qMakePair(QString(levelColumns[i]), QVariant(node[i]));
    insertData(table,
        fields
            + Fields {
                {"CAPTION", caption}, {"ICON", folder ? folderIcon : recordIcon}, {"HAS_CHILD", folder && node.depth() > 0}});
}

void setHasChild(const MessageKey &message, const NodePath &node, bool hasChild)
{
    updateData(message.table("TREE"), {{"HAS_CHILD", hasChild}}, outlineRow(message, node));
}

NodePath nodeOf(const EditorSpec &spec, const QVariantList &numbers)
{
    // Between two record levels lies a folder with the number 0. In section 2 the numbers {3, 2}
    // give 2/3/0/2: record 3, its folder, record 2 inside. The first level has no such folder and
    // hangs directly below the section.
    NodePath node {spec.section};
    for (int i = 0; i < numbers.size(); ++i)
        node = i ? node.child(0).child(numbers.at(i).toInt()) : node.child(numbers.at(i).toInt());
    return node;
}

NodePath folderOf(const EditorSpec &spec, const QVariantList &above)
{
    return above.isEmpty() ? NodePath {spec.section} : nodeOf(spec, above).child(0);
}

NodePath insertRecord(
    const EditorSpec &spec, const MessageKey &message, int level, const QVariantList &above, const Fields &fields)
{
    // `above` must hold exactly `level` numbers. The table's key starts with the message, so the
    // record's own number is at level + 1: for level 1 and above {3}, key column 1 takes the 3 and
    // key column 2 the new number.
    const LevelSpec &own = spec.levels[size_t(level)];
    const Table &table = Catalogue::instance().table(message.table(own.table));
    const QString number = table.key.at(level + 1), counter = table.column(number).counter;
    const Where parent = recordRow(message, table.parent, above), siblings = recordRow(message, table.name, above);

    // The counter's row stays locked until the end, so nobody else gets the number. A counter that lags behind the rows,
    // as an interrupted import may leave it, is set right.
    int next = nextNumber(table.parent, parent, counter);
    // MAX without GROUP BY returns one row even if there are no siblings, so first() has something
    // to read.
    const int highest = Connection::instance()
                            .read("SELECT MAX(" + number + ") AS N FROM " + table.name + siblings.clause(), siblings.values())
                            .first()
                            .toInt("N");
    // If the counter gives 4 but record 6 exists, the new record becomes 7 and the counter is
    // stored as 8, the next number to hand out.
    if (highest >= next) {
        next = highest + 1;
        updateData(table.parent, {{counter, next + 1}}, parent);
    }

    for (const auto &[column, value] : fields) // somebody else may have entered the same since the user was asked
        if (column == QLatin1String(own.unique) && countRows(table.name, Where(siblings).is(column, value)))
            throw userError("TWIN", {});

    Fields row {{table.messageKey(), message.values.first()}};
    for (int i = 0; i < above.size(); ++i)
        row << qMakePair(table.key.at(i + 1), above.at(i));
    row << qMakePair(number, QVariant(next));
    insertData(table.name, row + fields);

    // The parent is marked before its folder is looked for. Below the first level the folder is
    // made here when it isn't there yet, as deleteRecords takes it away with the last record.
    const NodePath parentNode = level ? nodeOf(spec, above) : NodePath {spec.section};
    setHasChild(message, parentNode, true);
    if (level && !countRows(message.table("TREE"), outlineRow(message, parentNode.child(0))))
        insertNode(message, parentNode.child(0), own.folder, true);
    // The caption is made from the row as read back from the table, so it needs the insert above
    // to have run.
    const QVariantList numbers = above + QVariantList {next};
    const NodePath node = nodeOf(spec, numbers);
    insertNode(message, node, own.caption(selectRow(table.name, recordRow(message, table.name, numbers))), false);
    return node;
}

// The outline rows of several records and of all below them.
static Where branches(const EditorSpec &spec, const MessageKey &message, const QVariantList &above, const QVariantList &numbers)
{
    // The records' numbers stand one level below their folder. Deeper columns stay open, so one
    // condition covers many whole branches.
    const NodePath folder = folderOf(spec, above);
    return outlineBranch(message, folder).in(levelColumns[folder.depth() + 1], numbers);
}

void deleteRecords(const EditorSpec &spec, const MessageKey &message, const QVariantList &above, const QVariantList &numbers)
{
    // Locks the branches until they are gone. Whoever has entered them since the user was asked keeps them.
    const LevelSpec &level = spec.levels[size_t(above.size())];
    const QString outline = message.table("TREE"), table = message.table(level.table);
    const Where gone = branches(spec, message, above, numbers);
    Connection &db = Connection::instance();
    // On a server the rows are read with FOR UPDATE. Such locks last only as long as the
    // transaction, so the caller has to keep one open around the whole deletion.
    for (const Row row :
        db.read("SELECT LOCK_USR FROM " + outline + gone.clause() + (db.isServer() ? " FOR UPDATE" : ""), gone.values()))
        if (aVexo_common->IsViewByOtherUsr(row.text("LOCK_USR")))
            throw spec.texts.error(QStringLiteral("MSG_CANT_DEL_") + level.table + "3");

    // What lies below goes first, since its rows carry the keys of the records deleted next.
    deleteBelow(spec, message, above, numbers);
    const QString number = Catalogue::instance().table(table).key.at(above.size() + 1);
    deleteData(table, recordRow(message, table, above).in(number, numbers));
    deleteData(outline, gone);
    const NodePath folder = folderOf(spec, above);
    // The count includes the folder's own row, so 1 means that it is empty. The folder of a deeper
    // level is then deleted and the record around it loses its HAS_CHILD; a section stays and
    // loses its own.
    if (countRows(outline, outlineBranch(message, folder)) > 1)
        return;
    if (!above.isEmpty())
        deleteData(outline, outlineRow(message, folder));
    setHasChild(message, above.isEmpty() ? folder : folder.parent(), false);
}

void deleteBelow(const EditorSpec &spec, const MessageKey &message, const QVariantList &above, const QVariantList &numbers)
{
    const Table &own = Catalogue::instance().table(message.table(spec.levels[size_t(above.size())].table));
    QList<const Table *> tables = Catalogue::instance().family(messageType(message.type).table);
    std::reverse(tables.begin(), tables.end()); // children go before their parents
    // A table lies below this one if its key begins with the whole key of this one and goes on.
    // The condition on the last shared key column then picks the rows of all the given records at
    // once.
    for (const Table *table : tables)
        if (table->key.size() > own.key.size() && table->key.mid(0, own.key.size()) == own.key)
            deleteData(table->name, recordRow(message, table->name, above).in(own.key.last(), numbers));
    // Records stand at depth 1, 3 or 5. Depth 5 uses the last of the six columns, so nothing can
    // lie below it and there is no next column to ask for.
    const int depth = folderOf(spec, above).depth() + 1;
    if (depth == 5)
        return;
    const char *inside = levelColumns[depth + 1];
    // A number from 0 up in the next column marks the folder and all inside it. Once these are
    // gone, the same branches consist of the records' own rows alone, so the update reaches no
    // others.
    deleteData(message.table("TREE"), branches(spec, message, above, numbers).compare(inside, ">=", 0));
    updateData(message.table("TREE"), {{"HAS_CHILD", false}}, branches(spec, message, above, numbers));
}

void updateCaption(const EditorSpec &spec, const MessageKey &message, int level, const QVariantList &numbers)
{
    const LevelSpec &own = spec.levels[size_t(level)];
    const QString table = message.table(own.table);
    const Row record = selectRow(table, recordRow(message, table, numbers));
    // A record that is gone by now leaves the outline as it is.
    if (record.exists())
        updateData(message.table("TREE"), {{"CAPTION", own.caption(record)}}, outlineRow(message, nodeOf(spec, numbers)));
}
