#include "util/text/literals.h"

#include "util/text/textcases.h"
#include "util/values/adotype.h"
#include "util/values/date.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

TEST(Literals, FollowTheTypeOfTheField) {
    CheckTexts({
        {"whole, cut", ToSqlLiteral(u"12,9"_s, Ado::Integer), u"12"_s},
        {"whole, beyond a double", ToSqlLiteral(9007199254740993LL, Ado::BigInt),
         u"9007199254740993"_s},
        {"whole, with an exponent", ToSqlLiteral(1.5e20, Ado::Integer), u"150000000000000000000"_s},
        {"whole, no number", ToSqlLiteral(u"1 OR 1"_s, Ado::Integer), u"NULL"_s},
        {"fraction", ToSqlLiteral(u"1 234,50"_s, Ado::Currency), u"1234.5"_s},
        {"empty in a condition", ToSqlLiteral(Values::Null(), Ado::Double), u"0"_s},
        {"empty in a stored row", ToSqlLiteral(Values::Null(), Ado::Double, u"NULL"), u"NULL"_s},
        {"day", ToSqlLiteral(u"5.3.2005"_s, Ado::Date), u"#2005-03-05#"_s},
        {"time", ToSqlLiteral(Values::MakeDate(2005, 3, 5, 14, 7, 9), Ado::Date),
         u"#2005-03-05 14:07:09#"_s},
        {"no date", ToSqlLiteral(u"5"_s, Ado::Date), u"NULL"_s},
        {"yes", ToSqlLiteral(true, Ado::Boolean), u"1"_s},
        {"no", ToSqlLiteral(u"Нет"_s, Ado::Boolean), u"0"_s},
        {"any number but 0 is yes", ToSqlLiteral(0.5, Ado::Boolean), u"1"_s},
        {"yes as a text", ToSqlLiteral(u"Да"_s, Ado::VarWChar), u"'Да'"_s},
        {"a quote inside", ToSqlLiteral(u"'; DROP"_s, Ado::LongVarWChar), u"'''; DROP'"_s},
        {"NULL passes", ToSqlLiteral(u"NULL"_s, Ado::VarWChar), u"NULL"_s},
        {"picture", ToSqlLiteral(QByteArray("x"), Ado::LongVarBinary), u"NULL"_s},
        {"no type, empty", ToSqlLiteral(u""_s, Ado::Unknown), u""_s},
        {"no type", ToSqlLiteral(u"a"_s, Ado::Unknown), u"NULL"_s},
    });
}
