#include "data/jetfile/jetquery.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

using Piece = JetQuery::Piece;

Piece Table(const QString& name, const QString& alias = {}) {
    return {.attribute = Piece::Source, .name1 = name, .name2 = alias};
}
Piece Column(const QString& expression, const QString& name = {}) {
    return {.attribute = Piece::Column, .expression = expression, .name1 = name};
}
Piece Join(int kind, const QString& left, const QString& right, const QString& on) {
    return {
        .attribute = Piece::Join, .flag = kind, .expression = on, .name1 = left, .name2 = right};
}
Piece Options(int bits, const QString& count = {}) {
    return {.attribute = Piece::Options, .flag = bits, .name1 = count};
}
Piece Clause(Piece::Attribute attribute, const QString& expression, const QString& order = {}) {
    return {.attribute = attribute, .expression = expression, .name1 = order};
}
Piece Kind(int kind) {
    return {.attribute = Piece::Kind, .flag = kind};
}

constexpr int inner = 1;
constexpr int left = 2;
constexpr int right = 3;

}  // namespace

TEST(JetQuery, IsPutTogetherFromItsPieces) {
    const struct {
        const char* what;
        std::vector<Piece> pieces;
        QString sql;
        int objectFlags = 0;
    } cases[] = {
        {"all columns of one table", {Options(1), Table(u"tblMain"_s)}, u"SELECT * FROM tblMain"_s},
        {"names that need brackets",
         {Column(u"[Вес, кг]"_s, u"К оплате"_s), Column(u"1"_s, u"Select"_s),
          Table(u"Архив карт"_s, u"Where"_s)},
         u"SELECT [Вес, кг] AS [К оплате], 1 AS [Select] FROM [Архив карт] AS [Where]"_s},
        {"a join inside another one",
         {Column(u"A.X"_s), Table(u"A"_s), Table(u"B"_s), Table(u"C"_s), Table(u"D"_s),
          Join(left, u"A"_s, u"B"_s, u"A.X=B.X"_s), Join(right, u"c"_s, u"b"_s, u"C.X=B.X"_s)},
         u"SELECT A.X FROM C RIGHT JOIN (A LEFT JOIN B ON A.X=B.X) ON C.X=B.X, D"_s},
        {"two conditions of one join",
         {Column(u"P.X"_s), Table(u"A"_s), Table(u"B"_s, u"P"_s),
          Join(inner, u"A"_s, u"P"_s, u"A.X=P.X"_s), Join(inner, u"A"_s, u"P"_s, u"A.Y=P.Y"_s)},
         u"SELECT P.X FROM A INNER JOIN B AS P ON (A.X=P.X) AND (A.Y=P.Y)"_s},
        {"a condition that belongs to an inner join",
         {Column(u"A.X"_s), Table(u"A"_s), Table(u"B"_s), Table(u"C"_s),
          Join(inner, u"A"_s, u"B"_s, u"A.X=B.X"_s), Join(left, u"A"_s, u"C"_s, u"A.X=C.X"_s),
          Join(inner, u"B"_s, u"A"_s, u"B.Y=A.Y"_s), Join(left, u"B"_s, u"C"_s, u"B.Z=C.Z"_s)},
         u"SELECT A.X FROM (A INNER JOIN B ON (A.X=B.X) AND (B.Y=A.Y)) LEFT JOIN C "
         u"ON (A.X=C.X) AND (B.Z=C.Z)"_s},
        {"all clauses",
         {Options(2 | 16 | 32, u"5"_s), Column(u"City"_s), Column(u"Count(*)"_s, u"N"_s),
          Table(u"tblMain"_s), Clause(Piece::Where, u"Paid=Yes"_s),
          Clause(Piece::GroupBy, u"City"_s), Clause(Piece::GroupBy, u"Street"_s),
          Clause(Piece::Having, u"Count(*)>1"_s), Clause(Piece::OrderBy, u"Count(*)"_s, u"D"_s),
          Clause(Piece::OrderBy, u"City"_s)},
         u"SELECT DISTINCT TOP 5 PERCENT City, Count(*) AS N FROM tblMain "
         u"WHERE Paid=Yes GROUP BY City, Street HAVING Count(*)>1 "
         u"ORDER BY Count(*) DESC, City"_s},
        {"a union",
         {Kind(9), Clause(Piece::Source, u"SELECT X FROM A;\r\n"_s),
          Clause(Piece::Source, u"SELECT Y FROM B"_s), Options(2)},
         u"SELECT X FROM A UNION SELECT Y FROM B"_s},
        {"a union that only the list of objects tells",
         {Clause(Piece::Source, u"SELECT X FROM A"_s), Clause(Piece::Source, u"SELECT Y FROM B"_s)},
         u"SELECT X FROM A UNION ALL SELECT Y FROM B"_s,
         0x80},

        {"patterns of the old engine",
         {Options(1), Table(u"tblMain"_s),
          Clause(Piece::Where,
                 u"City Like \"нал*\" Or [Like] = '*' And Not Note Like '5%_?#[*#]' & [City] & '*' "
                 u"AND Name ALike 'а%' And (Street LIKE '?*') & '*'"_s)},
         u"SELECT * FROM tblMain WHERE City Like \"нал%\" Or [Like] = '*' And Not Note Like "
         u"'5[%][_]_[0-9][*#]' & [City] & '%' AND Name Like 'а%' And (Street LIKE '_%') & '*'"_s},

        {"a deletion", {Kind(5), Options(1), Table(u"tblMain"_s)}, {}},
        {"a deletion without its kind", {Options(1), Table(u"tblMain"_s)}, {}, 32},
        {"a parameter", {{.attribute = Piece::Parameter}, Options(1), Table(u"tblMain"_s)}, {}},
        {"a join with a missing table",
         {Column(u"A.X"_s), Table(u"A"_s), Join(inner, u"A"_s, u"B"_s, u"A.X=B.X"_s)},
         {}},
        {"no pieces", {}, {}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        const JetQuery query{
            .name = u"Q"_s, .objectFlags = each.objectFlags, .pieces = each.pieces};
        EXPECT_EQ(query.Sql().toStdString(), each.sql.toStdString());
    }
}
