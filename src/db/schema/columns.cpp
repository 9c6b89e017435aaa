/*
 * Reads and changes properties of table columns through the catalogue of the one CDb instance.
 * Lookups go through FindTableColumn or the table's field names and answer with a plain fallback
 * when a column is missing. The setters run in Guarded and return false on failure. Changing
 * whether a field may be Null also rewrites the stored values, in one transaction with the change
 * of structure.
 */
#include "db/schema/columns.h"

#include "data/replica/member/marks.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/columntypes.h"
#include "sql/fieldtypes.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

std::optional<SchemaColumn> FindTableColumn(const QString& table, const QString& field) {
    using Found = std::optional<SchemaColumn>;
    // A failure to read the catalogue gives the same empty result as a missing column, so callers
    // can't tell them apart.
    return Quietly(Found(), [&]() -> Found {
        for (const SchemaColumn& column : CDb::Instance().Cat().Columns(GetBaseTable(table)))
            if (Values::SameText(column.name, field))
                return column;
        return {};
    });
}

bool IsFieldNullable(const QString& table, const QString& field) {
    const std::optional<SchemaColumn> column = FindTableColumn(table, field);
    return column && column->nullable;
}

int GetFieldPosition(const QString& table, const QString& field) {
    // Counts from 0. An unknown field also gives 0, the position of the first one.
    return std::max(0, int(GetTableFieldNames(table).indexOf(field)));
}

bool SetFieldNullable(const QString& table, const QString& field, bool nullable) {
    CDb& db = CDb::Instance();
    // A fixed structure counts as success, though nothing is changed.
    if (db.HasFixedStructure())
        return true;
    return Guarded(false, [&] {
        const std::optional<SchemaColumn> column = FindTableColumn(table, field);
        if (!column)
            throw DbError::NoField(field);
        const int type = column->type;
        const QString empty = IsTextFieldType(type) ? u"\"\""_s : u"0"_s;
        // Only text and yes/no fields are made to refuse Null. Others stay as they are, and the
        // call still returns true.
        if (!nullable && !IsTextFieldType(type) && type != Ado::Boolean)
            return true;
        const auto replace = [&](const QString& value, const QString& condition) {
            db.Con().Execute(u"UPDATE %1 SET %2 = %3 WHERE %2 %4"_s.arg(
                QuoteName(table), QuoteName(field), value, condition));
        };
        Transaction transaction(db.Con());
        // Null and an empty text look alike. Replicas replace them by themselves, and marks would
        // cost their unsent edits.
        const UnmarkedWrites unmarked(db.Con());
        // Nulls have to go before the column is told to refuse them, because rows that still hold
        // one would conflict with the new rule.
        if (!nullable)
            replace(empty, u"IS NULL"_s);
        db.Cat().SetNullable(table, field, nullable);
        db.Cat().SetDefault(table, field, nullable ? QString() : empty);
        // This can't come earlier, as the column takes Null only after SetNullable. A 0 stays,
        // since it may be a real value.
        if (nullable && IsTextFieldType(type))
            replace(u"NULL"_s, u"= ''"_s);
        transaction.Commit();
        return true;
    });
}

bool SetFieldDefault(const QString& table, const QString& field, const QString& jetText) {
    return Guarded(false, [&] {
        // The text is passed on as an expression, so a text default brings its own quotes, like
        // the `""` in SetFieldNullable.
        CDb::Instance().Cat().SetDefault(table, field, jetText);
        return true;
    });
}

bool SetFieldOrder(const QString& table, const QString& field, int position) {
    return Guarded(false, [&] {
        // The catalogue counts from 1 and callers count from 0, as GetFieldPosition does: position
        // 0 is passed as 1.
        CDb::Instance().Cat().SetPosition(table, field, position + 1);
        return true;
    });
}

QString GetUserFieldType(const QString& table, const QString& field) {
    const FieldShape shape = GetFieldType(table, field);
    return GetUserFieldType(shape.type, shape.size);
}

TableStructure CopyTableStructureSql(const QString& source, const QString& copy, bool addKey,
                                     Engine engine) {
    return Guarded(TableStructure(), [&] {
        TableStructure structure;
        std::vector<FieldShape> columns;
        const QString sql = u"SELECT * FROM "_s + QuoteName(source);
        for (const Jet::ResultColumn& column : CDb::Instance().Con().Describe(sql).columns) {
            // Replication fields are left out of both the name list and the statement, so the two
            // keep the same columns in the same order.
            if (IsReplicationField(column.name))
                continue;
            structure.fields += column.name;
            columns.push_back({column.name, column.type, column.size, column.counter});
        }
        // Only the text is built. Creating the table is up to the caller.
        structure.createSql = BuildCreateTableSqlFromColumns(copy, columns, addKey, engine);
        return structure;
    });
}
