/*
 * Lookups here turn their source, an open recordset or a description of `SELECT * FROM` the table,
 * into a list of field shapes and search it in field order. A search without a match gives a
 * default shape, and callers recognise it by its empty name. Functions built on `FieldsOf` take an
 * unreadable database for a table without fields, while those built directly on `ColumnsOf`, such
 * as `GetStoredField` and the password checks, let a failed lock throw. Passwords are recognised
 * by the stored field, so an alias in a view doesn't hide them.
 */
#include "db/tables/fields.h"

#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/passwords.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/text/numbers.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using FieldShapes = std::vector<FieldShape>;

/// One without a name when none passes.
template <class Test>
FieldShape FirstField(const FieldShapes& fields, const Test& test) {
    const auto found = std::find_if(fields.begin(), fields.end(), test);
    return found == fields.end() ? FieldShape() : *found;
}

FieldShape FindField(const FieldShapes& fields, const QString& name) {
    return FirstField(fields, [&](const auto& each) { return Values::SameText(each.name, name); });
}

// The key is left out only when spelt exactly "ID", whereas `FindField` ignores letter case.
FieldShape FirstOfType(const FieldShapes& fields, int type, SkippedFields skipped = {}) {
    return FirstField(fields, [&](const FieldShape& field) {
        return field.type == type && !(skipped.calculated && IsCalcField(field.name)) &&
               !(skipped.key && field.name == u"ID");
    });
}

FieldShape FirstText(const FieldShapes& fields) {
    return FirstField(fields, [](const auto& each) { return IsTextFieldType(each.type); });
}

QStringList NamesOf(const FieldShapes& fields) {
    QStringList names;
    for (const FieldShape& field : fields)
        names += field.name;
    return names;
}

bool IsPasswordColumn(const QString& table, const QString& field) {
    return Values::SameText(table, u"tblUsers") && Values::SameText(field, u"UserPassword");
}

}  // namespace

std::vector<Jet::ResultColumn> ColumnsOf(const QString& table, Connection& connection) {
    // Taken outside the `try`: a locked file must not pass for a table without fields.
    const ReadLock lock(connection);
    try {
        return connection.Describe(u"SELECT * FROM "_s + QuoteName(table)).columns;
    } catch (const DbError&) {
        // Once the lock is held, a failed description is taken to mean that there is no such
        // table.
        return {};
    }
}

std::vector<FieldShape> FieldsOf(Recordset* rows) {
    FieldShapes fields;
    // A null recordset ends the loop before its first use and gives an empty list.
    for (int i = 0; rows && i < rows->FieldCount(); ++i) {
        const Field& field = rows->Fields(i);
        fields.push_back({field.Name(), field.Type(), field.DefinedSize(),
                          field.Property(u"ISAUTOINCREMENT"_s).toBool()});
    }
    return fields;
}

std::vector<FieldShape> FieldsOf(const QString& table, Connection& connection) {
    // This also swallows the failed lock that `ColumnsOf` lets through, so a caller who must tell
    // a locked database from a missing table has to use `ColumnsOf` or hold a `ReadLock` first.
    return Quietly(FieldShapes(), [&] {
        FieldShapes fields;
        for (const Jet::ResultColumn& column : ColumnsOf(table, connection))
            fields.push_back({column.name, column.type, column.size, column.counter});
        return fields;
    });
}

bool RecordsetHasField(Recordset* rows, const QString& field) {
    return !field.isEmpty() && !FindField(FieldsOf(rows), field).name.isEmpty();
}

QStringList GetRecordsetFieldNames(Recordset* rows) {
    return NamesOf(FieldsOf(rows));
}

int GetFieldTypeInRecordset(Recordset* rows, const QString& field) {
    return FindField(FieldsOf(rows), field).type;
}

QString GetFieldNamesByType(Recordset* rows, int type, SkippedFields skipped) {
    return FirstOfType(FieldsOf(rows), type, skipped).name;
}

QString GetRecordsetFieldNamesByType(Recordset* rows, const std::vector<int>& types) {
    const FieldShapes fields = FieldsOf(rows);
    // The order of the types outranks the order of the fields: the last field of the first type
    // wins over the first field of the second type.
    for (const int type : types) {
        const FieldShape field = FirstOfType(fields, type, {.calculated = true, .key = true});
        if (!field.name.isEmpty())
            return field.name;
    }
    return {};
}

QString GetTextFieldNames(Recordset* rows) {
    return FirstText(FieldsOf(rows)).name;
}

bool RecordsetHasFieldOfType(Recordset* rows, int type, const QString& pattern) {
    const FieldShape field = FirstField(FieldsOf(rows), [&](const FieldShape& each) {
        return each.type == type && (pattern.isEmpty() || IsLike(each.name, pattern, true));
    });
    return !field.name.isEmpty();
}

QString FindFieldByPatterns(Recordset* rows, bool matchCase, const QStringList& patterns) {
    const QStringList names = GetRecordsetFieldNames(rows);
    // Patterns form the outer loop, so list the most specific one first: a later field that
    // matches it beats an earlier field that matches only the next pattern.
    for (const QString& pattern : patterns)
        for (const QString& name : names)
            if (IsLike(name, pattern, matchCase))
                return name;
    return {};
}

QStringList GetTableFieldNames(const QString& table) {
    return NamesOf(FieldsOf(table));
}

bool FieldExistsInTable(const QString& table, const QString& field, Connection& connection) {
    return !FindField(FieldsOf(table, connection), field.trimmed()).name.isEmpty();
}

FieldShape GetFieldType(const QString& table, const QString& field) {
    return FindField(FieldsOf(table), field);
}

StoredField GetStoredField(const QString& table, const QString& field, Connection& connection) {
    for (const Jet::ResultColumn& column : ColumnsOf(table, connection))
        if (Values::SameText(column.name, field))
            return {column.table, column.field};
    return {};
}

bool IsPasswordField(const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field);
    return IsPasswordColumn(stored.table, stored.field);
}

bool IsPasswordField(const Field& field) {
    // The recordset carries the stored names itself, so this overload needs no description of a
    // table. A missing property becomes a text that matches neither name.
    return IsPasswordColumn(Values::ToText(field.Property(u"BASETABLENAME"_s)),
                            Values::ToText(field.Property(u"BASECOLUMNNAME"_s)));
}

QString ToStoredValue(const QString& value, const QString& table, const QString& field) {
    // Without the lock, a password field that can't be described would pass for an ordinary one.
    const ReadLock lock(CDb::Instance().Con());
    return IsPasswordField(table, field) ? ToStoredPassword(value) : value;
}

QString GetTableFieldNamesByType(const QString& table, int type) {
    return FirstOfType(FieldsOf(table), type).name;
}

QString FindTableFieldLike(const QString& table, const QString& pattern) {
    return FirstField(FieldsOf(table),
                      [&](const FieldShape& each) { return IsLike(each.name, pattern, true); })
        .name;
}

QString CaptionOf(const QString& table, const QString& field) {
    return CDb::Instance().GetFieldCaption(table, field,
                                           {.returnFieldIfNotFound = true, .tryPairTable = true});
}

QString GetFirstTextField(const QString& table, bool caption, const QString& preferredField) {
    const FieldShapes fields = FieldsOf(table);
    // A preferred field that is missing or holds no text gives way to the first text field. If
    // there is none either, the name stays empty.
    FieldShape field = FindField(fields, preferredField);
    if (!IsTextFieldType(field.type))
        field = FirstText(fields);
    return caption ? CaptionOf(table, field.name) : field.name;
}

QStringList GetTableFieldList(const QString& table, bool captions,
                              const std::optional<QStringList>& checked) {
    QStringList items;
    for (const QString& field : GetTableFieldNames(table)) {
        const QString item = captions ? CaptionOf(table, field) : field;
        // `checked` must hold the same kind of text as the items, captions or names, in the same
        // letter case. With "Name" checked, the fields Name and Age give "Name|1" and "Age|0".
        const QString mark = checked && checked->contains(item) ? u"|1"_s : u"|0"_s;
        items += checked ? item + mark : item;
    }
    return items;
}

QString GetNewFieldName(const QString& table, const QString& base, bool numberFirst) {
    int largest = 0;
    // `largest` stays 0 only while no field begins with `base`; a match without a number counts as
    // 1. So "Field" alone leads to "Field2", and "Field" with "Field7" to "Field8". With no match
    // the result is "Field", or "Field1" when `numberFirst` is set. The number is sought in the
    // whole name, so digits within `base` count too.
    for (const QString& field : GetTableFieldNames(table))
        if (field.startsWith(base, Qt::CaseInsensitive))
            largest = std::max({1, largest, GetFirstNumber(field).toInt()});
    return largest == 0 && !numberFirst ? base : base + QString::number(largest + 1);
}

QString GetNewFieldCaption(const QString& table, const QString& base) {
    // The search and the first caption use the trimmed text, but a numbered caption is built on
    // `base` as given. A blank at its end thus separates the number: "Field " gives "Field" first
    // and "Field 2" next.
    const QString start = base.trimmed();
    SettingsList captions;
    TableToDictionary(
        captions, u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "_s +
                      QuoteValue(EscapeLike(table) + u".%.Caption"_s) +
                      u" AND SettingValue LIKE "_s + QuoteValue(EscapeLike(start) + u'%'));
    int largest = 0;
    // `sliced` needs a caption at least as long as `start`. The LIKE condition ensures that, since
    // it admits only captions that begin with the escaped `start`.
    for (const auto& [name, caption] : captions)
        largest = std::max({1, largest, TextToLong(caption.sliced(start.size()).trimmed())});
    return largest == 0 ? start : base + QString::number(largest + 1);
}

QString FieldValueToSql(const QVariant& value, Recordset* rows, const QString& field) {
    // Without a field there is no type to go by, so the value returns as plain text and not as a
    // quoted literal.
    if (field.isEmpty())
        return Values::ToText(value);
    return ToSqlLiteral(value, GetFieldTypeInRecordset(rows, field));
}

QString ValueToSqlForField(const QString& value, const QString& table, const QString& field) {
    // A password is hashed before it is quoted, so the literal holds the hash. If the database
    // can't be read, `ToStoredValue` throws, where `GetFieldType` alone would quietly report type
    // 0.
    return ToSqlLiteral(ToStoredValue(value, table, field), GetFieldType(table, field).type);
}
