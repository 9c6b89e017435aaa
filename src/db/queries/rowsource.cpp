/*
 * Reads the rows of a table, sub-table or joined table and presents each as a record that formulas
 * can ask for fields, totals and further rows. Copies of a RowSource share one Private, so the
 * opened rows, the held record and the totals are common to them. A SourceRecord keeps its source
 * with a row number, which counts either in the shared rows or in a one-row copy made by CopyRow.
 * Call HoldCurrent before the totals are first asked for: they are calculated once, with the
 * record that is current then.
 */
#include "db/queries/rowsource.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/host.h"
#include "db/queries/viewquery.h"
#include "db/records/storedrecord.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/tableview.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Returns a list in memory with the same fields and one row, copied from `position`. Fields for
/// which `takes` is false are left out.
std::shared_ptr<Recordset> CopyRow(Recordset& rows, qint64 position,
                                   const std::function<bool(int index)>& takes) {
    auto copy = std::make_shared<Recordset>();
    QVariantList values;
    for (int i = 0; i < rows.FieldCount(); ++i) {
        // A skipped field moves the later ones forward, so a column index of the source fits the
        // copy only when every field is taken.
        if (!takes(i))
            continue;
        copy->AppendField(rows.Fields(i).Name(), rows.Fields(i).Type(),
                          rows.Fields(i).DefinedSize());
        // Position 0 stands for no row and gives a record of nulls with the right fields.
        values += position > 0 ? rows.ValueAt(position, i) : Values::Null();
    }
    copy->Open();
    copy->AddNew();
    for (int i = 0; i < values.size(); ++i)
        copy->Fields(i).SetValue(values[i]);
    copy->Update();
    return copy;
}

bool IsSameOrPair(const QString& table, const QString& other) {
    return !table.isEmpty() && (table == other || table == PairName(other));
}

}  // namespace

struct RowSource::Private {
    const std::shared_ptr<Recordset>& Rows() {
        // The query runs when rows are first needed. The member is set only after opening, so if
        // that throws, the next call tries again.
        if (!rows) {
            auto opened = std::make_shared<Recordset>();
            opened->Open(sql, CDb::Instance().Con(), Recordset::Static, Recordset::ReadOnlyLock);
            rows = std::move(opened);
        }
        return rows;
    }

    // Shared and constant, so rereading or opening the same sub-table for many records does not
    // build it anew.
    std::shared_ptr<const SourceLayout> layout;
    QString sql;
    FooterQuery::Place place = FooterQuery::Place::MainTable;
    std::shared_ptr<Recordset> rows = {};
    /// The copy that `HoldCurrent` made. Without one, the row with `currentKey` is current, and
    /// without a key `currentRow`.
    std::shared_ptr<Recordset> current = {};
    // Set when the held record turned out to be deleted. Current then throws and does not fall
    // back to another row.
    bool isCurrentGone = false;
    QVariant currentKey = {};
    qint64 currentRow = 0;
    // Has no value until Totals is first called; an empty list counts as calculated.
    std::optional<Footers> totals = {};
};

RowSource RowSource::ForTable(const QString& table, const QString& condition) {
    const QString sql =
        ViewQuery{.table = table, .filters = condition, .key = KeyFieldOf(table)}.Sql();
    SourceLayout layout = SourceLayout::For(table, sql);
    // Only this way of making a source adds sub-tables here; those made by RowsOf or Joined keep
    // the layout they get from SourceLayout::For.
    layout.AddSubTables();
    return {std::move(layout), sql};
}

RowSource::RowSource(SourceLayout layout, const QString& sql)
    : RowSource(std::make_shared<const SourceLayout>(std::move(layout)), sql) {}

RowSource::RowSource(std::shared_ptr<const SourceLayout> layout, const QString& sql)
    : d(std::make_shared<Private>(Private{.layout = std::move(layout), .sql = sql})) {}

RowSource RowSource::Reread() const {
    // A new Private drops the rows, the totals and everything known about the current record. Only
    // the layout, the query and the place carry over.
    RowSource source(d->layout, d->sql);
    source.d->place = d->place;
    return source;
}

const QString& RowSource::Table() const {
    return d->layout->table;
}

const QString& RowSource::Caption() const {
    return d->layout->caption;
}

const std::vector<SourceColumn>& RowSource::Columns() const {
    return d->layout->columns;
}

std::vector<SourceColumn> RowSource::VisibleColumns() const {
    std::vector<SourceColumn> visible;
    std::ranges::copy_if(Columns(), std::back_inserter(visible), &SourceColumn::visible);
    return visible;
}

const SourceColumn* RowSource::FindColumn(const QString& fieldOrCaption) const {
    // Field names win over captions and ignore letter case; a caption must match exactly. The
    // pointer leads into the shared layout, so it must not outlive the last source that uses it.
    auto found = std::ranges::find_if(Columns(), [&](const SourceColumn& column) {
        return column.field.compare(fieldOrCaption, Qt::CaseInsensitive) == 0;
    });
    if (found == Columns().end())
        found = std::ranges::find(Columns(), fieldOrCaption, &SourceColumn::caption);
    return found == Columns().end() ? nullptr : &*found;
}

const SourceColumn* RowSource::ColumnByNumber(int number) const {
    // Numbers start at 1 and indexes at 0: number 3 finds the column with index 2.
    const auto found = std::ranges::find(Columns(), number - 1, &SourceColumn::index);
    return found == Columns().end() ? nullptr : &*found;
}

qint64 RowSource::RowCount() const {
    return d->Rows()->RecordCount();
}

QVariant RowSource::Value(qint64 row, const SourceColumn& column) const {
    // Rows are counted from 0 here and from 1 in the recordset, so row 0 reads position 1.
    return d->Rows()->ValueAt(row + 1, column.index);
}

SourceRecord RowSource::Record(qint64 row) const {
    // The record is not marked as current, so its sub-tables do not take over the selected
    // sub-row.
    return {*this, d->Rows(), row, false};
}

std::optional<SourceRecord> RowSource::Current() const {
    // The order matters: a deleted record comes before a held copy, the copy before the key, and
    // the key before the row number.
    if (d->isCurrentGone)
        throw DbError::RowGone();
    if (d->current)
        return SourceRecord(*this, d->current, 0, true);
    const bool hasKey = Values::HasValue(d->currentKey);
    for (qint64 row = 0; hasKey && row < RowCount(); ++row) {
        if (SourceRecord record(*this, d->Rows(), row, true); record.Key() == d->currentKey)
            return record;
    }
    // The key was given but no row has it. Taking the row number instead would present a different
    // record as the current one.
    if (hasKey)
        throw DbError::RowGone();
    if (RowCount() == 0)
        return {};
    // The row number may be out of date: row 7 of a source that now has 5 rows becomes row 4, the
    // last.
    return SourceRecord(*this, d->Rows(), std::min(d->currentRow, RowCount() - 1), true);
}

void RowSource::HoldCurrent(Recordset& rows) {
    // There is no current row to hold, and whatever was held before stays.
    if (rows.AbsolutePosition() <= 0)
        return;
    try {
        // The grid may have read it long ago, and others may have changed it since.
        rows.Resync();
        // All fields are taken, so that column indexes of the layout still fit the copy.
        d->current = CopyRow(rows, rows.AbsolutePosition(), [](int) { return true; });
    } catch (const DbError& error) {
        // Only a deleted record is remembered for later; other database errors go to the caller at
        // once.
        if (error.kind() != DbError::Kind::RowGone)
            throw;
        d->isCurrentGone = true;
    }
}

const Footers& RowSource::Totals() const {
    if (d->totals)
        return *d->totals;
    // Set first, because a formula among the totals asks the record, and the record asks here.
    d->totals.emplace();
    if (d->layout->totals.empty())
        return *d->totals;
    // They can be calculated without a record, whose fields a formula may name.
    std::optional<SourceRecord> record =
        Quietly(std::optional<SourceRecord>(), [&] { return Current(); });
    // Covers both an empty source and a current record that cannot be read.
    if (!record)
        record = EmptyRecord();
    // The query keeps only a reference to the record, which therefore has to live until Calculate
    // has returned.
    FooterQuery query{
        .sql = d->sql, .totals = d->layout->totals, .view = *record, .place = d->place};
    for (const SourceColumn& column : Columns())
        query.columns.push_back({column.field, column.caption, column.type, column.format});
    return *d->totals = query.Calculate();
}

SourceRecord RowSource::EmptyRecord() const {
    // Even a blank record needs the field definitions, so this opens the query if it is not open
    // yet.
    return {*this, CopyRow(*d->Rows(), 0, [](int) { return true; }), 0, false};
}

QString RowSource::FooterText(const SourceColumn& column) const {
    const Footer* footer = FindFooter(Totals(), column.field);
    return footer ? footer->Text() : QString();
}

const std::vector<SourceSubTable>& RowSource::SubTables() const {
    return d->layout->subTables;
}

const SourceSubTable* RowSource::FindSubTable(const QString& table) const {
    auto found = std::ranges::find(SubTables(), table, &SourceSubTable::Table);
    // The exact name is tried first, and only then the other name of the pair.
    if (found == SubTables().end())
        found = std::ranges::find(SubTables(), PairName(table), &SourceSubTable::Table);
    return found == SubTables().end() ? nullptr : &*found;
}

SourceRecord::SourceRecord(RowSource source, std::shared_ptr<Recordset> rows, qint64 row,
                           bool isCurrent)
    : m_source(std::move(source)), m_rows(std::move(rows)), m_row(row), m_isCurrent(isCurrent) {}

QVariant SourceRecord::Value(const SourceColumn& column) const {
    return m_rows->ValueAt(m_row + 1, column.index);
}

/// Links and keys work even when their fields are hidden.
QVariant SourceRecord::RawValue(const QString& field) const {
    // An empty or unknown field name gives an invalid value and no error. This is how a source
    // without a key field has records without a key.
    const int index = field.isEmpty() ? -1 : m_rows->FieldIndex(field);
    return index < 0 ? QVariant() : m_rows->ValueAt(m_row + 1, index);
}

QVariant SourceRecord::Key() const {
    return RawValue(m_source.d->layout->keyField);
}

FormulaResult SourceRecord::Evaluate(const QString& formula) const {
    // A record without a key value, such as the blank one, passes an empty row condition.
    const QString ownRow = Values::HasValue(Key()) ? KeyCondition(DbTable(), Key()) : QString();
    return EvaluateFormula(formula, DbTable(), {.view = this, .rowCondition = ownRow});
}

RowSource SourceRecord::SubRows(const SourceSubTable& subTable) const {
    // The layout's query is shared between records, so the main value and the condition go into a
    // copy.
    SubTableQuery query = subTable.query;
    query.SetMainValue(RawValue(subTable.definition.mainTableField));
    if (const QString& condition = subTable.definition.addCondition; !condition.isEmpty()) {
        // The administrator's condition may name fields that are hidden from the user.
        const auto row = CopyRow(*m_rows, m_row + 1, [this](int index) {
            // Long binary fields are not copied, as they can be large and the row is needed only
            // to fill in the condition.
            return m_rows->Fields(index).Type() != Ado::LongVarBinary;
        });
        const StoredRecord record(DbTable(), *row);
        // References to fields are replaced by this record's values before the query is built,
        // because the sub-table's query cannot see the main record.
        query.addCondition = ResolveFieldReferences(condition, {.context = &record});
    }
    RowSource rows(subTable.layout, query.Sql());
    rows.d->place = subTable.definition.isManyToMany ? FooterQuery::Place::ManyToMany
                                                     : FooterQuery::Place::OneToMany;
    // The selected sub-row belongs to the current main record. For other records no key is set,
    // and their first row counts as current.
    if (m_isCurrent) {
        rows.d->currentKey = subTable.currentKey;
        rows.d->currentRow = subTable.currentRow;
    }
    return rows;
}

std::optional<RowSource> SourceRecord::RowsOf(const QString& table) const {
    // The nearest source wins: the record's own table, then its sub-tables, and last a grid that
    // shows the table.
    if (IsSameOrPair(table, DbTable()))
        return m_source;
    if (const SourceSubTable* subTable = m_source.FindSubTable(table))
        return SubRows(*subTable);
    // Another kind of view, or none, makes the cast null, and the empty query then leads to no
    // source.
    const auto* grid = dynamic_cast<const TableView*>(GetViewOfTable(table));
    const QString sql = grid ? grid->MatchingSql() : QString();
    if (sql.isEmpty())
        return {};
    return RowSource(SourceLayout::For(grid->DbTable(), sql), sql);
}

std::optional<RowSource> SourceRecord::Joined(const QString& table) const {
    const QString viewSql = GetViewDefinition(DbTable());
    const std::vector<JoinedTable> tables = GetJoinedTables(viewSql);
    const auto joined = std::ranges::find_if(
        tables, [&](const JoinedTable& each) { return IsSameOrPair(table, each.table); });
    // Without a key value the record cannot be found again in the view.
    if (joined == tables.end() || !Values::HasValue(Key()))
        return {};
    const QString joinedKey = KeyFieldOf(joined->table);
    // The name asked for may be the other one of the pair. It is used if it exists, and otherwise
    // the name from the view.
    const QString shown = TableExists(table) ? table : joined->table;
    if (joinedKey.isEmpty() || KeyFieldOf(shown).isEmpty())
        return {};

    SelectClauses clauses = SplitSelectClauses(viewSql);
    // The view may not show the key of the joined table, so it is added under a name of its own
    // that the outer query can read. The qualifier tells apart the tables in the join.
    clauses.selectList +=
        u", %1.%2 AS JoinedRecordKey"_s.arg(QuoteName(joined->Qualifier()), QuoteName(joinedKey));
    const QVariant key = CDb::Instance().Con().QueryValue(
        u"SELECT JoinedRecordKey FROM (%1) AS Joins WHERE %2"_s.arg(
            clauses.ToText(), KeyCondition(DbTable(), Key())));
    // An outer join may have no partner for this record. The key is then null, and the result is a
    // source with its columns but no rows, unlike the empty results above, which mean that there
    // is no such join.
    const QString sql = ViewQuery{.table = shown,
                                  .filters = Values::HasValue(key) ? KeyCondition(shown, key)
                                                                   : matchesNothing.toString()}
                            .Sql();
    return RowSource(SourceLayout::For(shown, sql), sql);
}

QString SourceRecord::DbTable() const {
    return m_source.Table();
}

QString SourceRecord::BaseDbTable() const {
    return GetBaseTable(DbTable());
}

Recordset* SourceRecord::Rows() const {
    // The copy is made once and stays owned by the record, so callers must not delete the pointer.
    // Binary fields and those without a column in the layout are left out, and indexes in the copy
    // may differ from the source's.
    if (!m_fields)
        m_fields = CopyRow(*m_rows, m_row + 1, [this](int index) {
            const SourceColumn* column = m_source.ColumnByNumber(index + 1);
            return column && !column->IsBinary();
        });
    return m_fields.get();
}

QStringList SourceRecord::DataFields() const {
    QStringList fields;
    for (const SourceColumn& column : m_source.Columns())
        fields += column.field;
    return fields;
}

std::optional<ViewField> SourceRecord::FieldOf(const SourceColumn* column) const {
    if (!column)
        return {};
    // This may calculate all totals. While they are being calculated the list is still empty, so a
    // formula among them sees a field without a footer value.
    const Footer* footer = FindFooter(m_source.Totals(), column->field);
    return ViewField{.dataField = column->field,
                     .caption = column->caption,
                     .value = Value(*column),
                     .type = column->type,
                     .footer = footer ? footer->value : QVariant()};
}

std::optional<ViewField> SourceRecord::FindField(const QString& dataField) const {
    // The name must match exactly here, and captions are not tried, unlike in FindColumn.
    const auto found = std::ranges::find(m_source.Columns(), dataField, &SourceColumn::field);
    return FieldOf(found == m_source.Columns().end() ? nullptr : &*found);
}

std::optional<ViewField> SourceRecord::FindFieldByCaption(const QString& caption) const {
    const auto found = std::ranges::find(m_source.Columns(), caption, &SourceColumn::caption);
    return FieldOf(found == m_source.Columns().end() ? nullptr : &*found);
}

const RecordView* SourceRecord::SubRecord(const QString& table) const {
    const SourceSubTable* subTable = m_source.FindSubTable(table);
    if (!subTable)
        return nullptr;
    // The found sub-table's name is the key, so both names of a pair lead to one record. If
    // reading throws below, the entry stays null and the next call tries again.
    std::shared_ptr<const SourceRecord>& record = m_subRecords[subTable->Table()];
    if (!record) {
        const RowSource rows = SubRows(*subTable);
        const std::optional<SourceRecord> current = rows.Current();
        // A sub-table without rows gives a blank record, so null is returned only when there is no
        // such sub-table.
        record = std::make_shared<const SourceRecord>(current ? *current : rows.EmptyRecord());
    }
    return record.get();
}
