/*
 * Fills the list of values that a grid column offers, from given texts, from the rows of a
 * recordset or query, or from the fields of a table. The sources form a chain: a query is opened
 * and handed on as a recordset, whose values are read into texts and handed on as a plain list.
 * Every path ends in `Refill`, so an old list never mixes with the new one.
 */
#include "grid/cells/valuelists.h"

#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "ui/grid/gridcontrol.h"
#include "util/text/trim.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int longestList = 32767;

// Clears first and refreshes once, after `addItems` has added the last item. An `addItems` that
// adds nothing leaves the column with an empty list.
template <class AddItems>
void Refill(GridColumn& column, const AddItems& addItems) {
    column.Items().Clear();
    addItems(column.Items());
    column.Refresh();
}

// Returns no values when the recordset is closed or has no fields.
QStringList ValuesOf(Recordset* rows, const ValueSource& source) {
    QStringList values;
    if (!RecordsetIsOpen(rows) || rows->FieldCount() == 0)
        return values;
    const QString field = source.field.isEmpty() ? rows->Fields(0).Name() : source.field;
    // The sort and the reading happen on a clone, so the caller's recordset keeps its own order
    // and position.
    const std::unique_ptr<Recordset> all = rows->Clone();
    if (source.sorted)
        all->SetSort(QuoteName(field));
    const int index = all->FieldIndex(field);
    // The limit applies after the sort and before the count is narrowed to int: of 40000 rows, the
    // first 32767 in sorted order are read.
    const int count = int(std::min<qint64>(all->RecordCount(), longestList));
    // Rows count from 1. An unknown field has a negative index, so the loop never starts and the
    // list stays empty.
    for (int position = 1; index >= 0 && position <= count; ++position)
        values += Values::ToText(all->ValueAt(position, index));
    return values;
}

// The user's rights are looked up last, only for a field that has passed the other tests.
bool IsOffered(const FieldShape& field, const QString& table, const FieldChoice& choice) {
    return field.type != Ado::LongVarBinary && !IsReplicationField(field.name) &&
           (choice.withId || field.name != u"ID") &&
           (!choice.onlyDates || Ado::IsDate(field.type)) && !IsFieldHidden(table, field.name);
}

}  // namespace

void FillColumnValueItems(GridColumn& column, const QStringList& values) {
    Refill(column, [&](ValueItems& items) {
        for (const QString& value : values)
            items.Add(value);
    });
}

void FillColumnValueItemsWithDisplay(GridColumn& column, const QStringList& texts) {
    Refill(column, [&](ValueItems& items) {
        for (const QString& text : texts) {
            // Only the first bar separates: "A|B|C" gives the value "A" and the shown text "B|C",
            // while "|B" has no value and is skipped. A text without a bar is taken as it is,
            // untrimmed.
            const qsizetype bar = text.indexOf(u'|');
            const QString value = bar < 0 ? text : TrimAll(text.left(bar));
            if (!value.isEmpty())
                items.Add(value, bar < 0 ? QString() : text.sliced(bar + 1));
        }
    });
}

void FillColumnValueItemsFromRecordset(GridColumn& column, Recordset* rows,
                                       const ValueSource& source) {
    QStringList values = ValuesOf(rows, source);
    // Null and empty texts compare equal here, so rows that already hold an empty value don't get
    // a second one.
    if (source.addEmpty && !values.contains(QString()))
        values.prepend({});
    FillColumnValueItems(column, values);
}

void FillColumnValueItemsFromSql(GridColumn& column, const QString& sql, bool addEmpty) {
    const std::unique_ptr<Recordset> rows =
        sql.isEmpty() ? nullptr : GetRecordset(sql, {.cursor = Recordset::Static});
    // A failed query must leave the list empty, so the empty value is asked for only when the rows
    // are open. A query that succeeds without rows still offers it.
    FillColumnValueItemsFromRecordset(column, rows.get(),
                                      {.addEmpty = addEmpty && RecordsetIsOpen(rows.get())});
}

void FillColumnWithFieldCaptions(GridColumn& column, const QString& table,
                                 const FieldChoice& choice) {
    // Fields, rights and captions are all looked up by the table's name below, so a caption has to
    // be resolved first.
    const QString name = CDb::Instance().GetTableByCaption(table);
    Refill(column, [&](ValueItems& items) {
        items.SetTranslate(choice.translate);
        for (const FieldShape& field : FieldsOf(name)) {
            if (!IsOffered(field, name, choice))
                continue;
            const QString caption =
                choice.captions ? CDb::Instance().GetFieldCaption(name, field.name,
                                                                  {.returnFieldIfNotFound = true,
                                                                   .tryPairTable = true,
                                                                   .settings = choice.settings})
                                : field.name;
            // With `translate`, the field name is the value and the caption is its shown text.
            // Without it, the one text serves as both.
            if (choice.translate)
                items.Add(field.name, caption);
            else
                items.Add(caption);
        }
    });
}
