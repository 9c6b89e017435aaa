/*
 * Changes rows of a recordset in place, and builds the text of an UPDATE for one record. Moving a
 * row exchanges values between two positions: MoveRecord checks the target, ExchangeRows reads
 * both rows and SaveRow writes them. Renumbering writes through a clone, while moving, emptying
 * and filling work on the caller's recordset itself. An edit under way is saved before a move or a
 * renumbering, because both go on to other rows.
 */
#include "db/rows/rowoperations.h"

#include "db/currenterror.h"
#include "db/passwords.h"
#include "db/rows/navigation.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/fieldtypes.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/text/match.h"
#include "util/values/value.h"

#include <optional>

using namespace Qt::StringLiterals;

namespace {

using RowValues = std::vector<std::pair<int, QVariant>>;

/// What may change places with another row: not its key, and nothing that other tables lend it.
RowValues MovableValues(Recordset& rows, const QString& fieldToKeep) {
    // The first field decides which table is the row's own. Fields whose base table differs from
    // it, as in a join, are not exchanged.
    const QVariant table = rows.Fields(0).Property(u"BASETABLENAME"_s);
    RowValues values;
    for (int i = 0; i < rows.FieldCount(); ++i) {
        const Field& field = rows.Fields(i);
        const bool isKey = field.Name() == u"ID" || field.Property(u"ISAUTOINCREMENT"_s).toBool();
        if (!isKey && field.Name() != fieldToKeep && field.Writable() &&
            field.Property(u"BASETABLENAME"_s) == table)
            values.emplace_back(i, field.Value());
    }
    return values;
}

void SaveRow(Recordset& rows, qint64 position, const RowValues& values) {
    rows.SetAbsolutePosition(position);
    for (const auto& [field, value] : values)
        rows.Fields(field).SetValue(value);
    rows.Update();
}

void ExchangeRows(Recordset& rows, qint64 position, qint64 other, const QString& fieldToKeep) {
    // The current row must already be the one at `position`, since its values are read without
    // going there. Both rows are read before either is written, or the second would get its own
    // values back.
    const RowValues values = MovableValues(rows, fieldToKeep);
    rows.SetAbsolutePosition(other);
    const RowValues otherValues = MovableValues(rows, fieldToKeep);

    // A recordset without a connection is exchanged without a transaction. With one, a failure in
    // either SaveRow leaves before Commit.
    std::optional<Transaction> transaction;
    if (rows.ActiveConnection())
        transaction.emplace(*rows.ActiveConnection());
    SaveRow(rows, other, values);
    SaveRow(rows, position, otherValues);
    if (transaction)
        transaction->Commit();
    rows.SetAbsolutePosition(other);
}

bool MoveRecord(Recordset* rows, int step, const QString& fieldToKeep) {
    return Guarded(false, [&] {
        const qint64 position = RecordsetPosition(rows);
        const qint64 other = position + step;
        // Position 0 means that there is no current row, so `rows` is not dereferenced when it is
        // null. On the first row a step of -1 gives 0 and is refused.
        if (position < 1 || other < 1 || other > rows->RecordCount())
            return false;
        rows->Update();
        // A row that is still in edit after Update must not be left for another one.
        if (rows->EditMode() != Recordset::NoEdit)
            return false;
        if (Step([&] { ExchangeRows(*rows, position, other, fieldToKeep); }))
            return true;
        // The row that failed may still be in edit, which has to be dropped before going back to
        // the old position.
        rows->CancelUpdate();
        rows->SetAbsolutePosition(position);
        return false;
    });
}

}  // namespace

bool MoveRecordUp(Recordset* rows, const QString& fieldToKeep) {
    return MoveRecord(rows, -1, fieldToKeep);
}

bool MoveRecordDown(Recordset* rows, const QString& fieldToKeep) {
    return MoveRecord(rows, 1, fieldToKeep);
}

bool RenumberRecordsetField(Recordset* rows, const QString& field, const Renumbering& how) {
    return Guarded(false, [&] {
        if (!RecordsetIsOpen(rows) || field.isEmpty())
            return false;
        rows->Update();
        // The caller's filter and order stay.
        const auto numbered = rows->Clone();
        numbered->SetSort(how.sort.isEmpty() ? rows->Sort() : how.sort);
        numbered->SetFilter(how.filter.isEmpty() ? rows->Filter() : how.filter);
        int number = how.start;
        for (; !numbered->Eof(); numbered->MoveNext()) {
            Field& numberField = numbered->Fields(field);
            const QString old = Values::ToText(numberField.Value());
            // Rows without the prefix keep their text and use up no number: from 1, "Report3",
            // "Total", "Report7" become "Report1", "Total", "Report2".
            if (!StartsWith(old, how.prefix, true))
                continue;
            const QString text = how.prefix + QString::number(number++);
            if (old != text) {
                numberField.SetValue(text);
                numbered->Update();
            }
        }
        // The loop moved just the clone. The caller's recordset is now put on its first row.
        rows->SetAbsolutePosition(1);
        return true;
    });
}

bool EmptyRecordset(Recordset* rows, const QString& table) {
    const bool emptied = Guarded(false, [&] {
        // CountRecords gives 0 for null and closed recordsets, so the body is not entered for
        // them. Going back to the first row after a deletion gives the next Delete a row to work
        // on.
        for (RecordsetMoveFirst(rows); CountRecords(rows) > 0; rows->MoveFirst())
            rows->Delete();
        return true;
    });
    if (table.isEmpty())
        return emptied;
    // The table is emptied even if deleting the rows failed, but the result is true only if both
    // succeeded.
    return ExecuteSql(u"DELETE FROM "_s + QuoteName(table)) && emptied;
}

QString UpdateCurrentRecordField(Recordset* rows, const QString& field, const QVariant& value,
                                 const QString& keyField, const QVariant& keyValue) {
    if (!RecordsetIsOpen(rows) || field.isEmpty())
        return {};
    const int index = rows->FieldIndex(field);
    // An unknown field has a negative index, which must not reach Fields. Its value is then taken
    // as it is.
    const bool isPassword = index >= 0 && IsPasswordField(rows->Fields(index));
    const QVariant stored = isPassword ? ToStoredPassword(Values::ToText(value)) : value;
    // An empty number is stored as such, not as 0.
    const QString literal = ToSqlLiteral(stored, GetFieldTypeInRecordset(rows, field), u"NULL");
    // A single call fills all five places in one pass, so a "%1" inside a value stays as it is.
    // Chained calls would replace it.
    return u"UPDATE %1 SET %2 = %3 WHERE %4 = %5"_s.arg(
        ToSqlName(GetSqlSourceTable(rows->Source())), ToSqlName(field), literal,
        ToSqlName(keyField), FieldValueToSql(keyValue, rows, keyField));
}

void FillRecordFields(Recordset* rows, const QVariant& value) {
    // Each field has a Step of its own, so one that refuses the value doesn't keep the others from
    // getting it. The row is not saved here.
    for (const FieldShape& field : FieldsOf(rows))
        if (IsDateFieldType(field.type))
            Step([&] { rows->Fields(field.name).SetValue(value); });
}
