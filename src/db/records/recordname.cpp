/*
 * Builds a short text for each visible record that meets a condition. It picks up to three naming
 * fields, adds the key as the last column when the user may see it, and reads them in one query.
 * The position of the key matters, because it is taken off the end of each row's texts again and
 * used only when the others are empty.
 */
#include "db/records/recordname.h"

#include "db/queries/viewquery.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the first texts of a table, such as surname, first name and patronymic.
QStringList NamingFields(const QString& table, const QString& repeated) {
    constexpr qsizetype enough = 3;
    QStringList fields;
    for (const FieldShape& field : FieldsOf(table)) {
        // Long memo texts are passed over, and so are calculated, hidden and confidential fields,
        // whose values must not show up in a name.
        const bool isText = IsTextFieldType(field.type) && !IsMemoFieldType(field.type);
        if (isText && !IsCalcField(field.name) && field.name != repeated &&
            !IsFieldHidden(table, field.name) && !IsConfidentialField(table, field.name))
            fields += field.name;
        if (fields.size() == enough)
            break;
    }
    return fields;
}

}  // namespace

QStringList NamesOfRecords(const QString& table, const QString& condition, const QString& repeated,
                           int most) {
    QStringList fields = NamingFields(table, repeated);
    const QString key = KeyFieldOf(table);
    const bool showsKey = !key.isEmpty() && !IsFieldHidden(table, key);
    if (showsKey)
        fields += key;
    // With no column to show there is no query to build, so the result is empty even if records
    // match.
    if (fields.isEmpty())
        return {};
    QStringList columns;
    for (const QString& field : std::as_const(fields))
        columns += QuoteName(field);
    Recordset rows;
    rows.Open(u"SELECT TOP %1 %2 FROM %3 WHERE %4"_s.arg(
                  QString::number(most), columns.join(u", "), QuoteName(table),
                  ViewQuery{.table = table, .filters = condition}.Where()),
              CDb::Instance().Con(), Recordset::Static);
    QStringList names;
    for (; !rows.Eof(); rows.MoveNext()) {
        QStringList texts;
        for (const QString& field : std::as_const(fields))
            texts += Values::ToText(rows.Fields(field).Value()).simplified().left(50);
        // With a visible key, the texts "Симонов", "", "7" give the number "7" and the name
        // "Симонов". If both naming texts were empty, the name would be the caption of the key and
        // "7".
        const QString number = showsKey ? texts.takeLast() : QString();
        texts.removeAll({});
        if (!texts.isEmpty())
            names += texts.join(u' ');
        else if (showsKey)
            names += CaptionOf(table, key) + u' ' + number;
    }
    return names;
}
