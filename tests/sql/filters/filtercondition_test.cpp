#include "sql/filters/filtercondition.h"

#include "util/values/adotype.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QStringList columns = {u"ID"_s,   u"Name"_s,  u"Ad"_s,   u"Qty"_s,
                             u"Paid"_s, u"Photo"_s, u"Visit"_s};

FilterField FieldNamed(const QString& name) {
    const int type = name == u"Qty"     ? Ado::Integer
                     : name == u"Paid"  ? Ado::Boolean
                     : name == u"Photo" ? Ado::LongVarBinary
                     : name == u"Visit" ? Ado::Date
                                        : Ado::VarWChar;
    return {.name = name, .type = type, .columns = columns};
}

struct Row {
    QString field;
    QString op;
    QString value;
    QString sql;
};

void ExpectSql(const QString& written, const QString& expected) {
    EXPECT_EQ(written.toStdString(), expected.toStdString());
}

QString Constant(const QString& name, const QString& defaultValue) {
    if (name == u"Город")
        return u"Ржев;<Город>"_s;  // names itself
    return name == u"Граница" ? u"5"_s : defaultValue;
}

const FilterOptions options{.splitAlternatives = true, .constant = Constant};

}  // namespace

TEST(FilterCondition, WritesEachTypeInItsForm) {
    const Row rows[] = {
        {u"Name"_s, u"Содержит"_s, u"O'Neil"_s, u"[Name] LIKE '%O''Neil%'"_s},
        {u"Name"_s, u"Содержит"_s, u"Королева"_s, u"[Name] LIKE '%Корол[её]ва%'"_s},
        {u"Name"_s, u"="_s, u""_s, u"([Name] = '' OR [Name] IS NULL)"_s},
        {u"Name"_s, u""_s, u"a;b"_s, u"([Name] = 'a' OR [Name] = 'b')"_s},
        {u"Name"_s, u"<>"_s, u"a; b"_s,
         u"(([Name] <> 'a' OR [Name] IS NULL) AND ([Name] <> 'b' OR [Name] IS NULL))"_s},
        {u"Name"_s, u"LIKE"_s, u"Ив*"_s, u"[Name] LIKE 'Ив%'"_s},
        {u"Name"_s, u"LIKE"_s, u"#[#*?]?["_s, u"[Name] LIKE '[0-9][#*?]_['"_s},
        {u"Name"_s, u"Начинается с"_s, u"Ив*"_s, u"[Name] LIKE 'Ив*%'"_s},
        {u"Name"_s, u"Содержит"_s, u"6_%[x]"_s, u"[Name] LIKE '%6[_][%][[]x]%'"_s},
        {u"Name"_s, u"Не кончается на"_s, u"ов"_s, u"([Name] NOT LIKE '%ов' OR [Name] IS NULL)"_s},
        {u"Ad"_s, u"="_s, u"a;b"_s, u"[Ad] = 'a;b'"_s},
        {u"Qty"_s, u">"_s, u"5;10"_s, u"([Qty] > 5 AND [Qty] > 10)"_s},
        {u"Qty"_s, u"="_s, u"5;"_s, u"([Qty] = 5 OR [Qty] IS NULL)"_s},
        {u"Qty"_s, u">="_s, u""_s, u"TRUE"_s},
        {u"Qty"_s, u"<"_s, u""_s, u"0 = 1"_s},
        {u"Qty"_s, u"="_s, u"-1 000,5"_s, u"[Qty] = -1000.5"_s},
        {u"Qty"_s, u"="_s, u"abc"_s, u"0 = 1"_s},
        {u"Qty"_s, u">"_s, u"1 500,00р."_s, u"[Qty] > 1500"_s},
        {u"Qty"_s, u"Содержит"_s, u"abc"_s, u"[Qty] LIKE 'abc'"_s},
        {u"Paid"_s, u"="_s, u"Да"_s, u"ABS([Paid]) = 1"_s},
        {u"Paid"_s, u"="_s, u"Нет"_s, u"[Paid] = 0"_s},
        {u"Photo"_s, u"="_s, u"x"_s, u""_s},
        {u"Name"_s, u"="_s, u"<Граница>"_s, u"[Name] = '5'"_s},
        {u"Qty"_s, u"<"_s, u"<Граница>;7"_s, u"([Qty] < 5 AND [Qty] < 7)"_s},
        {u"Name"_s, u"="_s, u"<Нет такой>"_s, u"[Name] = '<Нет такой>'"_s},
        {u"Name"_s, u"="_s, u"<Город>"_s,
         u"([Name] = 'Ржев' OR [Name] = 'Ржев' OR [Name] = '<Город>')"_s},
    };
    for (const Row& row : rows)
        ExpectSql(FilterCondition(FieldNamed(row.field), row.op, row.value, options), row.sql);
}

TEST(FilterCondition, TypedTextNeverBecomesSql) {
    const Row rows[] = {
        {u"1=1 OR Name"_s, u"="_s, u"x"_s, {}},
        {u"Missing"_s, u"="_s, u"x"_s, {}},
        {u""_s, u"="_s, u"x"_s, {}},
        {u"Name"_s, u"= 'x' OR 1=1 OR Name ="_s, u"x"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 OR 1=1 /*(*/ ) --"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 OR 1=1"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 OR Secret = 1"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 OR Qty IN (SELECT Qty FROM tblUsers)"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 OR (SELECT 1) = Qty"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 OR Qty = 1) OR (Qty = 2"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 AND Qty = 1, Paid = 1"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 AND Name = 'x"_s, {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 AND "_s + QString(100000, u'('), {}},
        {u"Visit"_s, u"="_s, u"01.01.1900 AND Qty = "_s + u"Abs("_s.repeated(100000), {}},
    };
    for (const Row& row : rows)
        ExpectSql(FilterCondition(FieldNamed(row.field), row.op, row.value), u"0 = 1"_s);
    const FilterOptions behindNot{.isNegated = true};
    ExpectSql(FilterCondition(FieldNamed(u"Name"_s), u"похоже на"_s, u"x"_s, behindNot),
              u"0 = 1"_s);
}

TEST(FilterCondition, GoesOnBehindADateWithOtherColumns) {
    for (const QString& tail :
         {u" AND Visit < #2024-04-01#"_s,
          u" OR [Qty] = 5 and not (Paid = True OR Name LIKE 'a%')"_s,
          u" AND Qty IN (1, -2) AND Name IS NOT NULL AND Year(Visit) BETWEEN 2000 AND 2024"_s,
          u" OR Visit > Now() - 30"_s})
        ExpectSql(FilterCondition(FieldNamed(u"Visit"_s), u">"_s, u"05.03.2024"_s + tail),
                  u"Visit >= #2024-03-06#"_s + tail);
}

TEST(FilterCondition, AssignsLiteralsByType) {
    const Row rows[] = {
        {u"Name"_s, u"Добавить"_s, u"x"_s, u"[Name] = [Name] & 'x'"_s},
        {u"Name"_s, u"Присвоить"_s, u"a;b"_s, u"[Name] = 'a;b'"_s},
        {u"Name"_s, u"="_s, u"NULL"_s, u"[Name] = 'NULL'"_s},
        {u"Qty"_s, u"Добавить"_s, u"5"_s, u"[Qty] = 5"_s},
        {u"Qty"_s, u"Присвоить"_s, u""_s, u"[Qty] = NULL"_s},
        {u"Qty"_s, u"Присвоить"_s, u"abc"_s, u"0 = 1"_s},
        {u"Qty"_s, u"Присвоить"_s, u"1 500 руб."_s, u"[Qty] = 1500"_s},
        {u"Qty"_s, u"Присвоить"_s, u"3,7"_s, u"0 = 1"_s},
        {u"Paid"_s, u"Присвоить"_s, u"Да"_s, u"[Paid] = 1"_s},
        {u"Paid"_s, u"Присвоить"_s, u"Нет"_s, u"[Paid] = 0"_s},
        {u"Paid"_s, u"Присвоить"_s, u"может быть"_s, u"0 = 1"_s},
        {u"Visit"_s, u"Присвоить"_s, u"5.3.2024 10:30"_s, u"[Visit] = #2024-03-05 10:30:00#"_s},
        {u"Visit"_s, u"Присвоить"_s, u"Прошлый год"_s, u"0 = 1"_s},
        {u"Photo"_s, u"Присвоить"_s, u""_s, u"0 = 1"_s},
        {u"Missing"_s, u"Присвоить"_s, u"x"_s, u"0 = 1"_s},
    };
    for (const Row& row : rows)
        ExpectSql(FilterAssignment(FieldNamed(row.field), row.op, row.value), row.sql);
}

TEST(FilterCondition, BracketsHoldOnlyBrackets) {
    EXPECT_EQ(BracketedCondition(u"( ("_s, u"[A] = 1"_s, u") "_s), u"( ([A] = 1) "_s);
    EXPECT_EQ(BracketedCondition(u"(1 = 1 OR "_s, u"[A] = 1"_s, u")"_s), matchesNothing);
    EXPECT_EQ(BracketedCondition(u"("_s, u""_s, u")"_s), u""_s);
}
