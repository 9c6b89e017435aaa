#include "grid/cells/editmask.h"

#include "db/tables/fields.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/text/replace.h"
#include "util/text/trim.h"
#include "util/values/date.h"
#include "util/values/number.h"

using namespace Qt::StringLiterals;

namespace {

QString TidyDate(const QString& typed) {
    // "31 декабря 2005"
    if (Values::ReadDate(typed))
        return typed;
    const QString points =
        IsLike(typed, u"##,##,####") ? QString(typed).replace(u',', u'.') : typed;
    const QString date = TrimAll(KeepNumberChars(points, u".-/: "), u".-/:");
    return IsLike(date, u"##.##.######:##*") ? date.left(10) + u' ' + date.sliced(10) : date;
}

QString TidyNumber(const QString& typed) {
    const QString digits =
        CutAnySuffix(KeepNumberChars(typed, u".,-"), true, {u"."_s, u","_s, u"-"_s});
    // "1E3"
    const std::optional<double> number = Values::ReadNumber(typed);
    return number && number != Values::ReadNumber(digits) ? typed : digits;
}

}  // namespace

QString TidyTypedText(const QString& typed, int adoType) {
    if (!Ado::IsDate(adoType) && !Ado::IsNumber(adoType))
        return typed;
    const QString tidy = Ado::IsDate(adoType) ? TidyDate(typed) : TidyNumber(typed);
    // What holds nothing of the kind must be told, not taken for an emptied cell.
    return tidy.isEmpty() && !typed.trimmed().isEmpty() ? typed : tidy;
}

bool CheckGridEditMask(GridColumn& column) {
    const int type = GetFieldTypeInRecordset(column.Grid().DataSource().get(), column.DataField());
    // Of a list the text is what it shows, and no number.
    if (column.Items().FindByText(column.Text()) < 0) {
        const QString tidy = TidyTypedText(column.Text(), type);
        if (tidy != column.Text())
            column.SetText(tidy);
    }
    const QString mask = GetTagValue(&column, u"EditMask"_s).trimmed();
    const QString text = column.Text();
    if (mask.isEmpty() || text.isEmpty() || IsLike(text, mask, true))
        return true;
    Messages::Installed().ShowMessage(
        u"Введенное значение %1 не соответствует маске ввода %2, которая была задана для поля %3 "
        "в свойствах поля. Введите корректное значение."_s.arg(ToSqlLiteral(text, type), mask,
                                                               QuoteValue(column.Caption(), u'"')),
        Messages::Icon::Critical, u"Ошибка ввода"_s);
    return false;
}
