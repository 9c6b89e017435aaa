/*
 * Turns field values into what the user sees, and looks up the names and formats that this needs.
 * `GetFieldText` finds the field in the current row, has the value formatted by its type and puts
 * the default in place of an empty result. The formats and the link fields chosen for a table are
 * read from the database settings under keys that begin with the table's name.
 */
#include "db/rows/fieldtexts.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/fieldtypes.h"
#include "sql/text/clauses.h"
#include "util/files/linkkind.h"
#include "util/text/parts.h"
#include "util/text/replace.h"
#include "util/values/format.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

// A missing value stays missing unless text is asked for; then it counts as false and gives "0" or
// "Нет".
QVariant BooleanText(const QVariant& value, const FieldTextOptions& options) {
    if (!Values::HasValue(value) && !options.asText)
        return value;
    const bool inWords = !options.format.isEmpty() || !options.lineBreak.isEmpty();
    if (inWords)
        return value.toBool() ? u"Да"_s : u"Нет"_s;
    const int digit = value.toBool();
    return options.asText ? QVariant(QString::number(digit)) : digit;
}

QVariant ShownValue(const QVariant& value, int type, const FieldTextOptions& options) {
    // Yes/no comes first because it isn't a text type either, and a given format would otherwise
    // go to `Values::Format` instead of choosing words.
    if (type == Ado::Boolean)
        return BooleanText(value, options);
    if (IsTextFieldType(type) && !options.lineBreak.isEmpty())
        return ReplaceLineBreaks(Values::ToText(value), options.lineBreak, true);
    if (!IsTextFieldType(type) && !options.format.isEmpty())
        return Values::Format(value, TranslateFormatName(options.format));
    return options.asText ? Values::ToText(value) : value;
}

}  // namespace

// Replaces the known names wherever they occur; other formats, such as "dd.MM.yyyy", come back
// unchanged.
QString TranslateFormatName(const QString& format) {
    QString name = format;
    return name.replace(u"Основной"_s, u"Standard"_s)
        .replace(u"Денежный"_s, u"Currency"_s)
        .replace(u"Процентный"_s, u"Percent"_s);
}

QString DefaultColumnFormat(int type, const QString& field) {
    if (Ado::IsNumber(type))
        return u"General Number"_s;
    if (!IsDateFieldType(type))
        return {};
    // Fields with "UDF" in their names show the time as well; the format of other date fields
    // depends on type and name.
    return field.contains(u"UDF", Qt::CaseInsensitive) ? u"dd.MM.yyyy HH:mm"_s
                                                       : GetFieldFormatByType(type, field);
}

QString GetFieldFormatSetting(const Recordset& rows, const QString& field, bool translated) {
    const QString table = GetSqlSourceTable(rows.Source());
    // The key has the form "tblMain.ID.Format".
    const QString format = CDb::Instance().GetDbSetting(table + u'.' + field + u".Format"_s);
    return translated ? TranslateFormatName(format) : format;
}

QVariant GetFieldText(Recordset* rows, const QString& field, const FieldTextOptions& options) {
    // Without rows the index is -1, which the other overload answers with the default value.
    return GetFieldText(rows, rows ? rows->FieldIndex(field) : -1, options);
}

QVariant GetFieldText(Recordset* rows, int index, const FieldTextOptions& options) {
    return Quietly(options.defaultValue, [&] {
        // The order matters: whether the rows are open is settled before their position and fields
        // are asked for.
        const bool hasField = RecordsetIsOpen(rows) && !rows->Bof() && !rows->Eof() && index >= 0 &&
                              index < rows->FieldCount();
        if (!hasField)
            return options.defaultValue;
        const Field& field = rows->Fields(index);
        const QVariant shown = ShownValue(field.Value(), field.Type(), options);
        // Emptiness is judged on the finished text. With `asText` a missing yes/no value has
        // become "0" or "Нет" by now and doesn't give the default.
        return Values::ToText(shown).isEmpty() ? options.defaultValue : shown;
    });
}

QString GetFieldTextWithCaption(Recordset* rows, const QString& field, const QString& separator) {
    const QString text = Values::ToText(GetFieldText(rows, field));
    return text.isEmpty() ? QString() : field + separator + text;
}

QString GetNextFieldName(Recordset* rows, const QString& field) {
    const QStringList names = GetRecordsetFieldNames(rows);
    const qsizetype index = names.indexOf(field);
    // Without the test an unknown field, at -1, would give the first name. Past the last field the
    // result is empty.
    return index < 0 ? QString() : names.value(index + 1);
}

QString ColumnNumbersToFieldNames(const QString& numbers, Recordset* rows, bool fromOne) {
    const QStringList fields = GetRecordsetFieldNames(rows);
    QStringList names;
    for (const QString& number : numbers.split(u'_')) {
        // `fromOne` counts as 1 here. With the fields ID, Name and Sum, "1_0_3" gives the indexes
        // 0, -1 and 2, and so "ID_''_Sum".
        const int index = number.toInt() - fromOne;
        if (index == -1)
            names += u"''"_s;
        else
            // A number without a field repeats the name before it.
            names += fields.value(index, names.value(names.size() - 1));
    }
    return names.join(u'_');
}

QString GetLinkButtonsText(const QString& table) {
    if (table.trimmed().isEmpty())
        return {};
    const QString buttons = CDb::Instance().GetDbSetting(table + u".LinkButtons"_s);
    const QString fileLink = u'=' + QString::number(int(LinkKind::File));
    // The text before the first link to a file ends with that field's name, and what precedes its
    // last blank belongs to earlier entries. The first entry has no blank before it, so the whole
    // text is taken.
    return GetTextAfterLast(GetTextBefore(buttons, fileLink), u" ", {.whole = true}).trimmed();
}
