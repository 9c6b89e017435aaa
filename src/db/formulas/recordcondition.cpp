#include "db/formulas/recordcondition.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/formulas/filters.h"
#include "db/queries/visiblerows.h"
#include "sql/filters/matchesfilter.h"
#include "util/text/dates.h"
#include "util/text/quote.h"
#include "util/text/words.h"
#include "util/values/number.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// "SELECT ...", "EXISTS (...)", also in brackets.
bool IsQuery(const QString& value) {
    const qsizetype start = value.startsWith(u'(') ? 2 : 1;
    return FindWord(value, u"SELECT") == start || FindWord(value, u"EXISTS") == start;
}

QVariant Ask(const FormulaText& expression) {
    const bool isWhole = FindWord(expression.Text(), u"SELECT") == 1;
    const QString query = isWhole ? expression.Text() : u"SELECT "_s + expression.Text();
    return CDb::Instance().Con().QueryValue(expression.IsAdministrators() ? query
                                                                          : WithUserRules(query));
}

/// A missing number counts as 0. A field of whole numbers is compared with one.
QVariant AsNumber(const QVariant& value, int type) {
    if (Values::ToText(value).isEmpty())
        return 0;
    return Ado::IsWhole(type) ? Values::Convert(value, type).value_or(value) : value;
}

}  // namespace

QString YesNoWord(const QString& value) {
    if (QStringList{u"True"_s, u"-1"_s, u"1"_s}.contains(value))
        return u"Да"_s;
    return QStringList{u"False"_s, u"0"_s}.contains(value) ? u"Нет"_s : value;
}

bool IsRuleExpression(const QString& value, int fieldType) {
    if (IsQuery(value))
        return true;
    if (!Ado::IsDate(fieldType))
        return Ado::IsNumber(fieldType) && IsEnclosedOnce(value, u"[", u"]");
    // A date with further conditions behind it is a filter's value, whatever they say.
    const bool hasTail = ContainsWord(value, u"AND") || ContainsWord(value, u"OR");
    return ContainsWord(value, u"NOW") && !DatePhraseFromText(value) && !hasTail;
}

bool IsReadableRuleValue(const FilterField& field, const QString& op, const QString& value) {
    if (IsRuleExpression(value, field.type))
        return true;
    const QString sought = field.type == Ado::Boolean ? YesNoWord(value) : value;
    const auto reads = [&](const FilterField& as) {
        return ReadFilter(as, op, sought, GetFilterOptions(true)).IsReadable();
    };
    // A record is tested without the field's format.
    return reads(field) && reads({.name = field.name, .type = field.type});
}

QVariant EvaluateRuleValue(const FormulaText& value, int fieldType, Recordset& rows) {
    if (!IsRuleExpression(value, fieldType))
        return fieldType == Ado::Boolean ? YesNoWord(value) : value.Text();
    if (IsQuery(value))
        return Ask(value);
    if (Ado::IsDate(fieldType))
        return Ask(value.As(SubstituteRecordsetValues(value, &rows)));
    return rows.Fields(value.Text().sliced(1).chopped(1)).Value();
}

bool TestRecordCondition(Recordset& rows, const QString& field, const QString& op,
                         const FormulaText& value) {
    return Quietly(false, [&] {
        const Field& tested = rows.Fields(field);
        const int type = tested.Type();
        QVariant own = tested.Value();
        QVariant sought = EvaluateRuleValue(value, type, rows);
        if (Ado::IsNumber(type)) {
            own = AsNumber(own, type);
            sought = AsNumber(sought, type);
        }
        const Jet::ResultColumn stored = tested.Column();
        return MatchesFilter(
            own, op, sought,
            {.name = tested.Name(), .type = type, .mask = GetEditMask(stored.table, stored.field)},
            GetFilterOptions(true));
    });
}
