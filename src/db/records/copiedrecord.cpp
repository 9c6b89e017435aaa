/*
 * Reads a record from tagged clipboard text and turns it into values for a new record. FromText
 * splits the text into names and raw texts without looking at a table. ValuesFor then matches them
 * to the columns of a table, drops what may not be copied and converts the rest to the field
 * types. ValuesBelow starts from that result and removes what depended on the former parent.
 */
#include "db/records/copiedrecord.h"

#include "db/records/innerlinks.h"
#include "db/records/rowsave.h"
#include "db/schema/columns.h"
#include "db/schema/indexes.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/references.h"
#include "util/text/numbers.h"
#include "util/text/trim.h"
#include "util/values/compare.h"
#include "util/values/typedtext.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Caps how many fields are taken from the clipboard, whose text can come from any program.
constexpr size_t mostFields = 1000;

/// Returns Null for an empty text. Throws when the field can't hold it.
QVariant ValueFor(const FieldShape& field, const QString& caption, const QString& text) {
    // This comes before the test for an empty text, so a yes/no field gets a yes or no and not
    // Null.
    if (field.type == Ado::Boolean)
        return TextToBoolean(text);
    if (text.isEmpty())
        return Values::Null();
    // The program writes numbers and dates in one spelling, which is not a matter of judgement.
    const std::optional<QVariant> stored = Values::Convert(text, field.type);
    // Text goes on to ReadTyped even when it converts, as the size of the field is checked there.
    // So do numbers and dates that Convert can't read, and these then give the user a reason.
    if (stored && !Ado::IsText(field.type))
        return *stored;
    const Values::TypedValue read =
        Values::ReadTyped(text, {.type = field.type,
                                 .size = field.size,
                                 .hasLines = field.type == Ado::LongVarWChar,
                                 .caption = caption});
    if (!read.problem.isEmpty())
        throw DbError(DbError::Kind::Mismatch, read.problem);
    return read.value;
}

/// Returns whether the default of a field is a formula that reads the other field.
bool HasDefaultFrom(const QString& otherField, const QString& table, const QString& field) {
    CDb& db = CDb::Instance();
    const QString formula = db.GetFormulaSetting(table + u'.' + field + u".DefaultValue"_s).Text();
    // A formula may write a reference in either kind of brackets and by caption or field name, so
    // the name is resolved before it is compared.
    for (const ReferenceBrackets brackets : {ReferenceBrackets::Square, ReferenceBrackets::Angle})
        for (const Reference& each : FindReferences(formula, {.brackets = brackets}))
            if (Values::SameText(db.GetFieldByCaptionOrField(table, each.field), otherField))
                return true;
    return false;
}

}  // namespace

CopiedRecord CopiedRecord::FromText(const QString& clipboard) {
    const QString text = TrimAll(clipboard);
    CopiedRecord record;
    if (!text.startsWith(u'<') || !text.endsWith(u'>'))
        return record;
    for (qsizetype open = 0; open >= 0 && record.m_values.size() < mostFields;) {
        // A '>' is always found, since the text ends with one. In "<Name>Ann</Name>" start is 6,
        // the name is the 4 characters from 1, and the value is the 3 from 6.
        const qsizetype start = text.indexOf(u'>', open) + 1;
        const QString name = text.sliced(open + 1, start - open - 2);
        const QString endTag = u"</"_s + name + u'>';
        const qsizetype end = text.indexOf(endTag, start, Qt::CaseInsensitive);
        // Without a closing tag the reading stops, and the fields read so far are kept.
        if (end < 0)
            break;
        record.m_values.emplace_back(name, TrimAll(text.sliced(start, end - start)));
        // The search goes on behind the closing tag, so tags inside a value stay part of it.
        open = text.indexOf(u'<', end + endTag.size());
    }
    return record;
}

bool CopiedRecord::IsForeignTo(const QString& table) const {
    const auto isKnown = [&](const auto& value) { return FieldExistsInTable(table, value.first); };
    // Of 5 fields, 2 known ones make the record foreign (4 < 5), but 2 of 4 don't. A record
    // without fields is never foreign.
    return std::ranges::count_if(m_values, isKnown) * 2 < std::ssize(m_values);
}

FieldValues CopiedRecord::ValuesFor(const QString& table) const {
    const ReadLock lock(CDb::Instance().Con());
    const QString baseTable = GetBaseTable(table);
    const QStringList unique = GetUniqueIndexFields(baseTable);
    const std::vector<Jet::ResultColumn> columns = ColumnsOf(table);
    FieldValues values;
    for (const Jet::ResultColumn& column : columns) {
        // If the clipboard repeats a name, the first value wins.
        const auto copied = std::ranges::find_if(m_values, [&](const auto& value) {
            return Values::SameText(value.first, column.name);
        });
        if (copied == m_values.end() || !IsOwnColumn(column, columns, baseTable))
            continue;
        // Types and indexes are looked up by the stored field name, but rights and the result go
        // by the column name, which may differ in a query.
        const FieldShape field = GetFieldType(baseTable, column.field);
        if (field.counter || IsPictureField(field.name) || IsReplicationField(field.name) ||
            unique.contains(field.name) || IsPasswordField(table, column.name) ||
            !MayChangeField(table, column.name))
            continue;
        const QVariant value = ValueFor(field, CDb::Instance().GetFieldCaption(table, column.name),
                                        copied->second.toString());
        // An empty value is passed on as Null where the field allows it, which overrides the
        // default. Elsewhere it is left out.
        if (Values::HasValue(value) || IsFieldNullable(baseTable, field.name))
            values.emplace_back(column.name, value);
    }
    return values;
}

FieldValues CopiedRecord::ValuesBelow(const QString& table, const ParentLink& above,
                                      const QVariant& value) const {
    // All values are converted before any is dropped, so one that doesn't fit throws even if its
    // field would be removed below.
    FieldValues values = ValuesFor(table);
    std::erase_if(values, [&](const auto& each) {
        return each.first == above.linkField || HasDefaultFrom(above.linkField, table, each.first);
    });
    DropForeignLinks(values, table, above, value);
    return values;
}
