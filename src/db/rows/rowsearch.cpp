/*
 * Searches the rows of a recordset by value or comparison, and picks fields that suit as examples
 * or hold repeated values. The find, lookup and accumulate functions share FindFirst and leave the
 * caller's recordset on the row found. The tests for existing rows, filled columns and repeated
 * values read a clone, so the caller's position and filter stay. Failures inside Guarded become
 * the fallback value that is passed to it, which differs between functions.
 */
#include "db/rows/rowsearch.h"

#include "db/currenterror.h"
#include "db/rows/navigation.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/fieldtypes.h"
#include "sql/text/sqlname.h"
#include "util/text/parts.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <QSet>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

// The value is written as the field's type demands, so `rows` has to contain the field.
QString Comparison(Recordset* rows, const QString& field, const QString& value) {
    return QuoteName(field) + u" = "_s + FieldValueToSql(value, rows, field);
}

/// Goes to the first row that meets the comparison, or behind the last one.
bool FindFirst(Recordset* rows, const QString& comparison) {
    // The count comes first, as it also rules out null and closed recordsets. A comparison that
    // can't be evaluated makes Step false and so counts as no match.
    return CountRecords(rows) > 0 && Step([&] {
               rows->Find(comparison, Recordset::Direction::Forward, Recordset::From::First);
           }) &&
           !rows->Eof();
}

// A side without a value makes the sum Null, it doesn't count as 0: 10 and 2.5 give 12.5, but 10
// and Null give Null. A text that is no number throws, which AccumulateRecordsetValue reports as
// false.
QVariant Sum(const QVariant& left, const QVariant& right) {
    if (!Values::HasValue(left) || !Values::HasValue(right))
        return Values::Null();
    const auto number = [](const QVariant& value) {
        const std::optional<QVariant> converted = Values::Convert(value, Ado::Double);
        if (!converted)
            throw DbError::Mismatch({}, Values::ToText(value));
        return converted->toDouble();
    };
    return number(left) + number(right);
}

}  // namespace

QVariant FindRecordsetValue(Recordset* rows, const QString& field, const QString& value,
                            const QString& returnField, bool elseLast) {
    return Guarded(QVariant(), [&] {
        // A separator is a point or comma with a blank behind it, so "12, 15" gives "12", while
        // the comma in "1,5" separates nothing.
        const QString first = GetTextBeforePattern(value, u"[.,] ", {.whole = true});
        if (!FindFirst(rows, Comparison(rows, field, first))) {
            if (elseLast)
                RecordsetMoveLast(rows);
            return QVariant();
        }
        // Without a return field the call just moves to the row, and its result is the same as for
        // no match.
        return returnField.isEmpty() ? QVariant() : rows->Fields(returnField).Value();
    });
}

QVariant LookupRecordsetValue(Recordset* rows, const QString& comparison, const QString& field,
                              const QVariant& defaultValue) {
    return Guarded(defaultValue, [&] {
        // The default stands for a missing row or a failure. A row that is found with Null in the
        // field returns that Null.
        return FindFirst(rows, comparison) ? rows->Fields(field).Value() : defaultValue;
    });
}

bool AccumulateRecordsetValue(Recordset* rows, const QString& comparison, const QString& field,
                              const QVariant& value, bool add) {
    return Guarded(false, [&] {
        if (!FindFirst(rows, comparison))
            return false;
        Field& sum = rows->Fields(field);
        sum.SetValue(add ? Sum(sum.Value(), value) : value);
        // The sum is saved at once, together with other changes under way in that row.
        rows->Update();
        return true;
    });
}

bool RecordsetRowExists(Recordset* rows, const QString& field, const QString& value,
                        const QString& secondField, const QString& secondValue) {
    return Guarded(true, [&] {
        if (!RecordsetIsOpen(rows))
            return true;
        QString condition = Comparison(rows, field, value);
        if (!secondField.isEmpty())
            condition += u" AND "_s + Comparison(rows, secondField, secondValue);
        // The filter goes on a clone, so the caller keeps its own filter and current row.
        const auto found = rows->Clone();
        found->SetFilter(condition);
        return !found->Eof();
    });
}

bool RecordsetColumnHasValue(Recordset* rows, const QString& field) {
    return Guarded(false, [&] {
        if (!RecordsetIsOpen(rows))
            return false;
        // Stops at the first value whose text isn't empty, so a full column costs few reads.
        for (const auto all = rows->Clone(); !all->Eof(); all->MoveNext())
            if (!Values::ToText(all->Fields(field).Value()).isEmpty())
                return true;
        return false;
    });
}

QString FindRepeatingField(Recordset* rows) {
    return Guarded(QString(), [&] {
        if (!RecordsetIsOpen(rows))
            return QString();
        const auto sample = rows->Clone();
        std::vector<QSet<QString>> met(sample->FieldCount());
        // Rows are compared one after another, so the earliest repeat wins, not the leftmost
        // field: if the second field repeats in row 3 and the first in row 5, the second is
        // returned.
        for (int row = 0; row < 20 && !sample->Eof(); ++row, sample->MoveNext()) {
            for (int i = 0; i < sample->FieldCount(); ++i) {
                const QString value = Values::ToText(sample->Fields(i).Value());
                if (met[i].contains(value))
                    return sample->Fields(i).Name();
                // Empty texts are not remembered, so blank fields never count as repeated.
                if (!value.isEmpty())
                    met[i].insert(value);
            }
        }
        return QString();
    });
}

QString GetExampleFieldName(Recordset* rows, const ExampleField& wanted) {
    return Guarded(QString(), [&] {
        if (!RecordsetIsOpen(rows))
            return QString();
        const auto first = [&](bool numeric, bool skipKey) {
            for (const FieldShape& field : FieldsOf(rows)) {
                const bool fits = (!numeric || IsNumericFieldType(field.type)) &&
                                  (!skipKey || field.name != u"ID") &&
                                  (!wanted.nonEmptyOnly ||
                                   !Values::ToText(rows->Fields(field.name).Value()).isEmpty());
                if (fits)
                    return field.name;
            }
            return QString();
        };
        // The wishes are given up step by step: first a numeric field, then one of any type, then
        // the key as well, and at last the first field even if it is empty. The wish for a
        // non-empty value holds in all passes but that last resort.
        QString name = wanted.numericFirst ? first(true, wanted.skipKey) : QString();
        if (name.isEmpty())
            name = first(false, wanted.skipKey);
        if (name.isEmpty())
            name = first(false, false);
        return name.isEmpty() ? rows->Fields(0).Name() : name;
    });
}
