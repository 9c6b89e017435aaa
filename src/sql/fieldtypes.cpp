/*
 * Classifies fields by their name and ADO type, and turns values into text. The name tests heed
 * letter case, and digits at the end don't matter for "Calc" and "Pic", so "SumCalc2" passes.
 */
#include "sql/fieldtypes.h"

#include "util/text/trim.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

bool IsCalcField(const QString& field) {
    return TrimTrailingDigits(field).endsWith(u"Calc");
}

bool IsPictureField(const QString& field) {
    return TrimTrailingDigits(field).endsWith(u"Pic");
}

bool IsReplicationField(const QString& field) {
    return field.startsWith(u"Gen_") || field.startsWith(u"s_");
}

bool IsOwnField(const QString& field) {
    return field == u"ID" || field == u"AddTime" || field == u"Favorites" || field == u"Dead";
}

QString GetFieldFormatByType(int type, const QString& field) {
    if (Ado::IsFractional(type))
        return u"Standard"_s;
    if (type == Ado::Boolean)
        return u"Да/Нет"_s;
    if (!Ado::IsDate(type))
        return {};
    // The name decides whether the hours are shown: "AddTime" gets them, "Birthday" only the day.
    return field.contains(u"Time", Qt::CaseInsensitive) ? u"dd.MM.yyyy HH:mm"_s : u"dd.MM.yyyy"_s;
}

QString VarToText(const QVariant& value, const QString& defaultValue, bool booleanAsDigit) {
    const QString text = Values::HasValue(value) ? Values::ToText(value) : defaultValue;
    // The text is tested and not the type, so a default of "True" becomes "1" too.
    if (booleanAsDigit && text == u"True")
        return u"1"_s;
    return booleanAsDigit && text == u"False" ? QString() : text;
}
