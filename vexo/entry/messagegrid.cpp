/*
 * Shows a list of messages as a table whose columns, widths and order follow the user's layout.
 * open() fills the model, applyLayout() puts the layout on the header, and keepLayout() goes the
 * other way when the user moves, resizes or sorts columns. m_loading keeps the two apart: while it
 * is set, changes to the header are the code's own and aren't kept. Columns that a search brings
 * in are noted in m_searched and stand in front without changing the layout. Wishes to open,
 * delete or reload go out as signals.
 */
#include "vexo/entry/messagegrid.h"
#include "platform/ui/emptytext.h"
#include "platform/ui/selection.h"
#include "vexo/message/subjectcells.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

static constexpr int signSize = CellPainter::signSize, gap = CellPainter::gap;

// Bills, cargo and containers have columns, too, but only a search fills them.
static bool isOwn(const QString &field, const QString &type)
{
    return Catalogue::instance().table(messageType(type).table).has(field);
}

MessageGrid::MessageGrid(QWidget *parent) : RowsView(parent), m_list(new MessageList(this))
{
    setModel(m_list);
    setItemDelegate(new CellPainter(m_list, this));
    setEditTriggers(NoEditTriggers);
    setShowGrid(false);
    setCornerButtonEnabled(false);
    setContextMenuPolicy(Qt::CustomContextMenu);
    setHorizontalScrollMode(ScrollPerPixel);

    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    QHeaderView *header = horizontalHeader();
    header->setTextElideMode(Qt::ElideRight);
    header->setMinimumSectionSize(signSize + 2 * gap);
    header->setResizeContentsPrecision(0); // the rows in sight tell how wide a column has to be
    header->setContextMenuPolicy(Qt::CustomContextMenu);
    // Sorting is switched on and the layouts are loaded before the header's signals are connected,
    // so this set-up doesn't run the handlers.
    setSortingEnabled(true);

    m_layouts.load();
    connect(header, &QHeaderView::sectionMoved, this, &MessageGrid::keepLayout);
    connect(header, &QHeaderView::sectionResized, this, &MessageGrid::keepLayout);
    connect(header, &QHeaderView::sortIndicatorChanged, this, [this] {
        keepLayout();
        {
            // applyLayout() resizes columns, and without m_loading keepLayout() would take that
            // for the user's doing. Clearing m_fitted lets columns become narrower again.
            const QScopedValueRollback loading(m_loading, true);
            m_fitted.clear();
            applyLayout(); // the arrow takes room from the title
        }
        if (!m_list->isWhole()) // others come first now
            emit reloadAsked();
    });
    connect(this, &QTableView::doubleClicked, this, &MessageGrid::openAsked);
}

void MessageGrid::open(const QString &messageType, const MessageSearch &search, int limit, bool byUser)
{
    const bool same = messageType == m_list->messageType(), inLines = isInLines(messageType);
    const ListType &list = inLines ? subjectType(messageType) : listType(messageType);
    const int column = currentIndex().column();
    const bool sameRows = search == m_list->search(); // another search may list other parts of the same messages
    const bool atTop = same && sameRows && verticalScrollBar()->value() == 0;
    // Made before the model changes, because it has to remember where the user was. Row ids serve
    // for the same search; after another one, only the message's id can find the place again.
    ListPlace place(*this, [this, sameRows](int row) { return sameRows ? m_list->rowId(row) : m_list->id(row); });

    QString sort = list.sort;
    Qt::SortOrder order = Qt::DescendingOrder;
    // A kept order replaces the type's own, provided that the column belongs to the message's
    // table. If several lines have a sort, the last one counts.
    for (const ColumnLine &line : m_layouts.lines(messageType))
        if (!line.sort.isEmpty() && isOwn(line.field, messageType)) {
            sort = line.field;
            order = line.sort == "ASC" ? Qt::AscendingOrder : Qt::DescendingOrder;
        }
    // The order of messages in lines isn't kept, nor that by a column which only the search shows: it lasts as long as they do.
    const QHeaderView *header = horizontalHeader();
    // The present arrow counts only if the layout is the very same object, otherwise the order
    // found above stands. It is then taken over for messages in lines, for a column that the
    // search names, and for another searched column that the user's layout shows.
    if (const int sorted = &list == m_list->layout() ? header->sortIndicatorSection() : -1; sorted >= 0) {
        const QString field = list.columns.at(sorted).field;
        const qsizetype place = searchedColumns(::messageType(messageType), search).indexOf(field);
        const bool isNamed = place >= 0 && place < search.columns().size(); // these come first
        if (inLines || isNamed || (place >= 0 && isWanted(field))) {
            sort = field;
            order = header->sortIndicatorOrder();
        }
    }

    const bool another = &list != m_list->layout();
    QScopedValueRollback loading(m_loading, true);
    // On failure nothing below is touched, and m_loading gets its former value back by itself.
    if (!m_list->open(list, sort, order, search, limit))
        return;
    m_searched.clear();
    m_repeats = false;
    // "A.B" lies below the message: it is noted as "B", and one message may then fill several
    // rows. A column without a dot is noted only if the user's layout doesn't show it.
    for (const QString &column : search.columns()) {
        const bool below = column.contains('.'); // in what lies below a message
        m_repeats |= below;
        if (below || !isWanted(column))
            m_searched << column.section('.', -1);
    }
    {
        // Setting the arrow would otherwise run the constructor's handler, which emits reloadAsked
        // for a list that isn't whole, in the middle of this loading.
        const QSignalBlocker sorted(horizontalHeader());
        horizontalHeader()->setSortIndicator(m_list->columnOf(sort), order);
    }
    if (another)
        m_fitted.clear();
    applyLayout();
    if (same) {
        place.restore(byUser, seekColumn(column));
    } else {
        selectionModel()->setCurrentIndex(
            m_list->index(0, seekColumn(-1)), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        horizontalScrollBar()->setValue(0);
    }
    if (atTop) // what is new there comes into sight
        verticalScrollBar()->setValue(0);
}

QList<int> MessageGrid::selectedRows() const
{
    QList<int> rows = rowsOf(selectionModel()->selection());
    if (!m_repeats)
        return rows;
    // Rows 4, 5 and 9 with the messages A, A and B give 4 and 9, so that a command gets each
    // message once.
    QSet<QString> messages;
    rows.removeIf([&](int row) {
        const qsizetype before = messages.size();
        messages << m_list->id(row);
        return messages.size() == before;
    });
    return rows;
}

void MessageGrid::select(const QList<MessageKey> &messages)
{
    QSet<QString> ids;
    for (const MessageKey &message : messages)
        ids << message.text();
    const QItemSelection selection = selectionOf(*m_list, [&](int row) { return ids.contains(m_list->id(row)); });
    // The current cell moves with NoUpdate, and the selection is then set in one go. If none of
    // the messages is in the list, the selection becomes empty and the current cell stays.
    if (!selection.isEmpty())
        selectionModel()->setCurrentIndex(
            m_list->index(selection.first().top(), seekColumn(currentIndex().column())), QItemSelectionModel::NoUpdate);
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
    scrollTo(currentIndex());
}

// ---------------------------------------------------------------- columns

int MessageGrid::firstColumn() const
{
    const QHeaderView *header = horizontalHeader();
    for (int place = 0; place < header->count(); ++place)
        if (const int column = header->logicalIndex(place); !header->isSectionHidden(column))
            return column;
    return 0;
}

// By which typing finds rows: where the user was, else what the list is sorted by.
int MessageGrid::seekColumn(int former) const
{
    // open() passes -1 for a list of another type, so that the sorted column is tried first.
    for (const int column : {former, horizontalHeader()->sortIndicatorSection()})
        if (column >= 0 && column < horizontalHeader()->count() && !isColumnHidden(column))
            return column;
    return firstColumn();
}

// Widths are kept in characters; icons come on top.
int MessageGrid::margin(int column) const
{
    // Two icons, for example, make four gaps and two signs.
    return 2 * gap + m_list->layout()->columns.at(column).icons * (signSize + gap);
}

int MessageGrid::characterWidth() const
{
    return fontMetrics().horizontalAdvance('0');
}

bool MessageGrid::isWanted(const QString &field) const
{
    const ColumnLines lines = m_layouts.lines(m_list->messageType());
    return std::any_of(lines.begin(), lines.end(), [&](const ColumnLine &line) { return line.visible && line.field == field; });
}

bool MessageGrid::showsLines() const
{
    // Addresses are compared, so subjectType() has to return the same object for a type at each
    // call.
    return m_list->layout() == &subjectType(m_list->messageType());
}

void MessageGrid::applyLayout()
{
    QHeaderView *header = horizontalHeader();
    header->setSectionsMovable(!showsLines());
    if (showsLines())
        return setUpSubjects(*this);
    verticalHeader()->setDefaultSectionSize(CellPainter::rowHeight(fontMetrics()));
    header->setSectionResizeMode(QHeaderView::Interactive);
    // All are hidden first: a column that has no line in the layout stays out of sight.
    for (int column = 0; column < header->count(); ++column)
        header->hideSection(column);
    int place = 0, searched = 0;
    for (const ColumnLine &line : m_layouts.lines(m_list->messageType())) {
        const int column = m_list->columnOf(line.field);
        if (column < 0)
            continue;
        const bool first = m_searched.contains(line.field), sorted = column == header->sortIndicatorSection();
        // Searched columns go to the front one after another and push the rest to the right. place
        // counts them as well, so lines A, S, B with S searched end up as S, A, B.
        header->moveSection(header->visualIndex(column), first ? searched++ : place);
        ++place;
        // A searched column is shown if it has texts or carries the sort arrow, whatever the
        // layout says. Another one must be visible in the layout and have values.
        header->setSectionHidden(
            column, first ? !sorted && !m_list->hasTexts(column) : !line.visible || !m_list->hasValues(column));
        header->resizeSection(column, widthOf(column, line.width)); // hidden ones get it when they are shown
    }
}

int MessageGrid::usualWidth(int column) const
{
    const ListColumn &usual = m_list->layout()->columns.at(column);
    // The same as the width in the built-in layout; widthOf() takes a column with this width for
    // one that the user hasn't changed.
    return qMax(usual.width, int(columnCaption(m_list->messageType(), usual).size()));
}

// A column that nobody has made wider or narrower is only as wide as its title and texts need: more of them are in sight. While
// the same list is open, it never becomes narrower again.
int MessageGrid::widthOf(int column, int characters)
{
    const int width = characters * characterWidth() + margin(column);
    const QHeaderView *header = horizontalHeader();
    const int arrow = column == header->sortIndicatorSection() ? 0 : style()->pixelMetric(QStyle::PM_HeaderMarkSize);
    // With 8 pixels a character and a margin of 10, the usual 20 characters make 170. If 90 are
    // needed, the column gets 90 and stays so when later rows need 60, since take() returns the
    // former 90. If 200 are needed, it gets 170. A width of 25 characters set by the user gives
    // 210, whatever the texts need.
    const int needed = std::max({sizeHintForColumn(column), header->sectionSizeHint(column) - arrow, header->minimumSectionSize(),
        m_fitted.take(column)});
    if (characters != usualWidth(column) || needed >= width)
        return width;
    m_fitted[column] = needed;
    return needed;
}

// Columns as they stand now come first; the others follow in the order they had. What only a search shows stays as it was, and so
// does the order of the list when it is sorted by that.
void MessageGrid::keepLayout()
{
    const QString type = m_list->messageType();
    if (m_loading || type.isEmpty() || showsLines())
        return;
    const QHeaderView *header = horizontalHeader();
    const ColumnLines before = m_layouts.lines(type);
    const int sorted = header->sortIndicatorSection();
    const QString sortField = sorted < 0 ? QString() : m_list->layout()->columns.at(sorted).field;
    const bool isSortKept = !m_searched.contains(sortField) && isOwn(sortField, type);
    const auto sortOf = [&](const QString &field) -> QString {
        if (isSortKept)
            return field != sortField ? "" : header->sortIndicatorOrder() == Qt::AscendingOrder ? "ASC" : "DESC";
        for (const ColumnLine &line : before)
            if (line.field == field)
                return line.sort;
        return {};
    };
    ColumnLines shown, others;
    for (int place = 0; place < header->count(); ++place) {
        const int column = header->logicalIndex(place);
        const QString field = m_list->layout()->columns.at(column).field;
        if (header->isSectionHidden(column) || m_searched.contains(field))
            continue;
        const int size = header->sectionSize(column);
        // A column still at its fitted size is kept with its usual width, or the shrunken size
        // would pass for the user's choice. Otherwise 130 pixels, less a margin of 10, at 8 a
        // character give 15. The least is 1, because 0 would be read back as the built-in width.
        const int width = size == m_fitted.value(column) ? usualWidth(column)
                                                         : qMax(1, qRound(double(size - margin(column)) / characterWidth()));
        shown << ColumnLine {field, columnName(type, field), width, true, sortOf(field)};
    }
    for (ColumnLine line : before) {
        const bool searched = m_searched.contains(line.field);
        if (isColumnShown(line.field) && !searched)
            continue;
        // A column that is hidden although it has values is off by choice, so its flag is cleared.
        // One without values is hidden for that reason alone and keeps its flag for a list that
        // fills it.
        line.visible &= searched || !m_list->hasValues(m_list->columnOf(line.field));
        line.sort.clear();
        others << line;
    }
    m_layouts.setLines(type, shown + others);
}

bool MessageGrid::isColumnShown(const QString &field) const
{
    const int column = m_list->columnOf(field);
    return column >= 0 && !isColumnHidden(column);
}

// Those that go together keep their order.
void MessageGrid::showColumns(const QStringList &fields, bool shown)
{
    for (const QString &field : fields) {
        const int column = m_list->columnOf(field);
        if (column < 0 || !m_list->hasValues(column))
            continue;
        // Otherwise keepLayout() would pass over the column as one that belongs to the search.
        m_searched.removeAll(field); // the user's own choice now
        const QScopedValueRollback loading(m_loading, true); // on its way out, the column has no width
        setColumnHidden(column, !shown);
    }
    // One call for all the fields, after m_loading has held back those for the single changes.
    keepLayout();
}

// ---------------------------------------------------------------- keys and painting

void MessageGrid::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        emit openAsked();
    else if (event->matches(QKeySequence::Delete))
        emit deleteAsked();
    else if (event->matches(QKeySequence::Refresh))
        emit reloadAsked();
    else
        QTableView::keyPressEvent(event);
}

void MessageGrid::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTableView::selectionChanged(selected, deselected);
    // open() sets m_loading while it moves the selection, so it causes no selectionMoved.
    if (!m_loading)
        emit selectionMoved();
}

void MessageGrid::paintEvent(QPaintEvent *event)
{
    QTableView::paintEvent(event);
    // Painted after the table itself, so that the text lies on top.
    if (!m_list->rowCount())
        paintEmptyText(*this, m_emptyText);
}
