#include "sql/text/references.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

namespace {

/// A record whose texts look like references themselves.
std::optional<QString> Value(const Reference& reference) {
    const std::pair<QString, QString> values[] = {
        {u"Price"_s, u"2.5"_s},         {u"Qty"_s, u"4"_s},
        {u"Note"_s, u"'[Qty] <ID>'"_s}, {u"ID"_s, u"7"_s},
        {u"tblMain.ID"_s, u"9"_s},      {u"tblMain.Город"_s, u"'Ржев'"_s},
        {u"Sum_Footer"_s, u"100"_s},    {u"Full name"_s, u"'Anna'"_s},
    };
    const QString name =
        reference.table.isEmpty() ? reference.field : reference.table + u'.' + reference.field;
    for (const auto& [key, value] : values)
        if (key == name)
            return value;
    return {};
}

QString Square(const QString& text) {
    return SubstituteReferences(text, Value, {.unresolvedEnds = true});
}

QString Angle(const QString& text) {
    return SubstituteReferences(text, Value,
                                {.brackets = ReferenceBrackets::Angle, .unresolved = u"NULL"_s});
}

}  // namespace

TEST(References, InSquareBrackets) {
    CheckTexts({
        {"fields", Square(u"[Price] * [Qty] + [Price]"_s), u"2.5 * 4 + 2.5"_s},
        {"a table's", Square(u"'a' & [tblMain].[Город]&[ID]"_s), u"'a' & 'Ржев'&7"_s},
        {"inserted text is not read again", Square(u"[Note] & [Qty]"_s), u"'[Qty] <ID>' & 4"_s},
        {"literals are left alone", Square(u"'[Qty]' & \"[Qty]\" & [Qty]"_s),
         u"'[Qty]' & \"[Qty]\" & 4"_s},
        {"an open quotation mark takes the rest", Square(u"[Qty] & 'a [Qty]"_s), u"4 & 'a [Qty]"_s},
        {"an unknown name ends it", Square(u"[Qty] + [Nosuch] + [Qty]"_s),
         u"4 + [Nosuch] + [Qty]"_s},
        {"or does not", SubstituteReferences(u"[Nosuch] + [Qty]"_s, Value), u"[Nosuch] + 4"_s},
    });
}

TEST(References, InAngleBrackets) {
    CheckTexts({
        {"a name", Angle(u"select SUM(Amount) from t where ID = <ID>"_s),
         u"select SUM(Amount) from t where ID = 7"_s},
        {"a name of two words", Angle(u"a = <Full name>"_s), u"a = 'Anna'"_s},
        {"a table's, behind a comparison",
         Angle(u"WHERE Amount < 0 AND MainID=<tblMain>.<ID>>=1"_s),
         u"WHERE Amount < 0 AND MainID=9>=1"_s},
        {"unknown ones", Angle(u"a = <Xyz>, b = <tblGone>.<ID>"_s), u"a = NULL, b = NULL"_s},
        {"comparisons are none", Angle(u"a <> 1 AND b < 2 AND c > 3 AND d <b AND e> 5"_s),
         u"a <> 1 AND b < 2 AND c > 3 AND d <b AND e> 5"_s},
        {"stored text is none", Angle(u"a = '<b>' AND ID = <ID>"_s), u"a = '<b>' AND ID = 7"_s},
        {"Russian names are none", Angle(u"<ДАТА>"_s), u"<ДАТА>"_s},
        {"in a path quotation marks mean nothing",
         SubstituteReferences(u"C:\\d'Or\\<ID>.doc"_s, Value,
                              {.brackets = ReferenceBrackets::Angle, .plainText = true}),
         u"C:\\d'Or\\7.doc"_s},
    });
}

TEST(References, TellWhereTheyStand) {
    const auto found = FindReferences(u"[tblA].[x] & ([tblA].[y]) & 'a' +[Sum_Footer]"_s);
    ASSERT_EQ(found.size(), 3u);
    EXPECT_TRUE(found[0].isOwnWord);
    EXPECT_FALSE(found[1].isOwnWord);
    EXPECT_TRUE(found[0].besideAmpersand);
    EXPECT_FALSE(found[1].besideAmpersand);
    EXPECT_EQ(found[0].FooterField(), QString());
    EXPECT_EQ(found[2].FooterField(), u"Sum"_s);
}

TEST(References, RepairedSql) {
    CheckTexts({
        {"NULL among the values of IIf",
         RepairSubstitutedSql(u"SELECT IIf(a IS NULL, 'NULL', NULL) FROM t"_s),
         u"SELECT IIf(a IS NULL, 'NULL', '') FROM t"_s},
        {"a comparison with NULL",
         RepairSubstitutedSql(u"SELECT IIF(x = NULL, 1, 2) FROM t WHERE y IS NULL"_s),
         u"SELECT IIF(x LIKE 0, 1, 2) FROM t WHERE y IS NULL"_s},
        {"an assignment", RepairSubstitutedSql(u"UPDATE t SET a = NULL, b = IIf(c, 1, NULL)"_s),
         u"UPDATE t SET a = NULL, b = IIf(c, 1, NULL)"_s},
    });
}
