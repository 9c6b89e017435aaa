/*
 * Joins one column of a recordset, or of a query's result, into a single text.
 */
#include "db/rows/columnvalues.h"

#include "db/currenterror.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

QString JoinColumnValues(Recordset* rows, const QString& field,
                         const ColumnValuesOptions& options) {
    CurrentError::Last().Clear();
    QString joined;
    Step([&] {
        if (!RecordsetIsOpen(rows, true))
            return;
        // The filter and the moves work on a clone, so the caller's current row and filter stay as
        // they are.
        const auto all = rows->Clone();
        const QString name = field.isEmpty() ? all->Fields(0).Name() : field;
        all->SetFilter(options.filter);
        // The count starts at 0 and doesn't meet a negative limit, so -1 runs to the end; a limit
        // of 0 gives an empty text.
        for (int count = 0; !all->Eof() && count != options.limit; ++count, all->MoveNext()) {
            const QVariant value = all->Fields(name).Value();
            if (!joined.isEmpty())
                joined += options.separator;
            joined += options.asLiterals ? FieldValueToSql(value, all.get(), name)
                                         : Values::ToText(value);
        }
    });
    return joined;
}

QString JoinQueryFieldValues(const QString& sql, const QString& field,
                             const ColumnValuesOptions& options) {
    Recordset rows;
    // The query's rows live only during this call, which is enough since the result is a plain
    // text.
    if (sql.isEmpty() || !OpenRecordset(rows, sql, {.cursor = Recordset::Static}))
        return {};
    return JoinColumnValues(&rows, field, options);
}
