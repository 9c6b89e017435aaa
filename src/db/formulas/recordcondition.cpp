#include "db/formulas/recordcondition.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/formulas/filters.h"
#include "sql/matchesfilter.h"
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

QVariant Ask(const QString& expression) {
    const bool isWhole = FindWord(expression, u"SELECT") == 1;
    return CDb::Instance().Con().QueryValue(isWhole ? expression : u"SELECT "_s + expression);
}

/// Yes and No as a filter knows them.
QString YesNoWord(const QString& value) {
    if (QStringList{u"True"_s, u"-1"_s, u"1"_s}.contains(value))
        return u"Да"_s;
    return QStringList{u"False"_s, u"0"_s}.contains(value) ? u"Нет"_s : value;
}

/// A missing number counts as 0. A field of whole numbers is compared with one.
QVariant AsNumber(const QVariant& value, int type) {
    if (Values::ToText(value).isEmpty())
        return 0;
    return Ado::IsWhole(type) ? Values::Convert(value, type).value_or(value) : value;
}

}  // namespace

QVariant EvaluateRuleValue(const QString& value, int fieldType, Recordset& rows) {
    if (IsQuery(value))
        return Ask(value);
    if (Ado::IsDate(fieldType)) {
        const bool isReckoned = ContainsWord(value, u"NOW") && !DatePhraseFromText(value);
        return isReckoned ? Ask(SubstituteRecordsetValues(value, &rows)) : value;
    }
    if (fieldType == Ado::Boolean)
        return YesNoWord(value);
    if (Ado::IsNumber(fieldType) && IsEnclosedOnce(value, u"[", u"]"))
        return rows.Fields(value.sliced(1).chopped(1)).Value();
    return value;
}

bool TestRecordCondition(Recordset& rows, const QString& field, const QString& op,
                         const QString& value) {
    return Quietly(false, [&] {
        const Field& tested = rows.Fields(field);
        const int type = tested.Type();
        QVariant own = tested.Value();
        QVariant sought = EvaluateRuleValue(value, type, rows);
        if (Ado::IsNumber(type)) {
            own = AsNumber(own, type);
            sought = AsNumber(sought, type);
        }
        return MatchesFilter(own, op, sought, {.name = tested.Name(), .type = type},
                             GetFilterOptions(true));
    });
}
