/*
 * Checks that queries built for lists, sub-tables, lookups, filters and formulas give a restricted
 * user neither hidden rows nor a hidden field. The fixture fills the tables, then signs in a user
 * under two rules for tblMain. The tests build SQL with the query types, run it through Cells and
 * compare the cells, in order, with what that user may see. Several read the view qdfMain, so the
 * rules must reach from a table to its view.
 */
#include "db/queries/visiblerows.h"

#include "db/formulas/formulas.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/queries/levelfield.h"
#include "db/queries/levelvalues.h"
#include "db/queries/lookupsource.h"
#include "db/queries/subtablequery.h"
#include "db/queries/viewquery.h"
#include "db/records/uniquevalue.h"
#include "db/rows/delimitedrows.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"

using namespace Qt::StringLiterals;

namespace {

/// A doctor who may see neither Вера nor anybody's city.
struct VisibleRows : Practice {
    // All three share a birth date, which the test of repeated values needs. Both rules turn on
    // City: one hides the column, the other hides Вера because her city is Ржев.
    VisibleRows() {
        for (const QString& values :
             {u"'Анна', 'Тверь'"_s, u"'Борис', 'Клин'"_s, u"'Вера', 'Ржев'"_s})
            db.Con().Execute(
                u"INSERT INTO tblMain (Name, City, Born) VALUES (%1, #1990-03-05#)"_s.arg(values));
        db.Con().Execute(u"INSERT INTO tblVisits (MainID) SELECT ID FROM tblMain"_s);
        Set(u"tblMain.Born.Unique"_s, u"2"_s);
        db.SetUser({.id = 7, .role = u"Врач"_s});
        db.SetPermissions(
            PermissionRules::FromText(u"tblMain|City|NO"_s, u"tblMain|City|=|Ржев|NO"_s));
    }
    ~VisibleRows() override { db.SetPermissions({}); }

    /// Returns all cells of the result, or those of one field.
    QString Cells(const QString& sql, const QString& field = {}) {
        // A source that may offer nothing gives empty SQL, which counts here as no cells.
        if (sql.isEmpty())
            return {};
        Recordset rows;
        rows.Open(sql, db.Con());
        QStringList cells;
        for (; !rows.Eof(); rows.MoveNext())
            for (int i = 0; i < rows.FieldCount(); ++i)
                if (field.isEmpty() || rows.Fields(i).Name() == field)
                    cells += rows.Fields(i).Value().toString();
        return cells.join(u' ');
    }

    const QString visible = u"Анна Борис"_s;
    const QString name = u"Name"_s;
    const QString view = u"qdfMain"_s;
};

}  // namespace

TEST_F(VisibleRows, EveryQueryForATableAddsTheRulesAndDropsAHiddenSort) {
    const Sort byCity = {{u"City"_s}};
    // This filter and the added condition below hold for every row through their OR, so joining
    // them to the rules without brackets would let Вера in. Sorting by the hidden City would put
    // Клин before Тверь and give Борис Анна; the expected order shows that the sort was dropped.
    const ViewQuery query{
        .table = view, .filters = u"ID = 3 OR 1 = 1"_s, .sort = byCity, .key = u"ID"_s};
    ASSERT_EQ(query.Retries().size(), 2);
    for (const QString& sql : {
             query.Sql(),
             query.Retries()[0].Sql(),
             query.Retries()[1].Sql(),
             SubTableQuery{.table = view,
             .boundField = u"ID"_s,
             .value = u"3"_s,
             .addCondition = u"OR 1 = 1"_s,
             .sort = byCity}
                 .Sql(),
             LookupSource{.table = view}.Sql({.sort = byCity}),
             LookupSource{.table = view, .field = name}.ValuesSql(),
             LevelField{name}.ValuesSql(view, {}, false),
             StoredValuesSql(view, GetFieldType(view, name)),
         })
        EXPECT_EQ(Cells(sql, name), visible) << sql.toStdString();
    EXPECT_EQ(Cells(LookupSource{.table = view, .field = u"City"_s}.Sql({})), QString());
}

// Adding a rule for the view must not show again what the one for its table hides.
TEST_F(VisibleRows, ObeyTheRulesOfTheirViewAndOfItsTable) {
    // These replace the fixture's rules. The first alone would leave Анна and Борис, the second
    // alone Борис and Вера. The last query reads tblMain itself, so the view's rule counts there
    // too.
    db.SetPermissions(
        PermissionRules::FromText({}, u"tblMain|ID|=|3|NO\rqdfMain|Name|=|Анна|NO"_s));
    for (const QString& sql :
         {ViewQuery{.table = view}.Sql(),
          SubTableQuery{.table = view, .boundField = u"Paid"_s, .value = u"0"_s}.Sql(),
          LookupSource{.table = view}.Sql({}), WithUserRules(u"SELECT * FROM tblMain"_s)})
        EXPECT_EQ(Cells(sql, name), u"Борис") << sql.toStdString();
}

// Each text is evaluated twice. As a plain string it counts as typed and obeys the rules, so COUNT
// gives 2; read back as a FormulaText it sees all 3 rows. In the second case 1210 is 1000 plus
// 210, the Windows-1251 code of Т.
TEST_F(VisibleRows, OnlyAnAdministratorsFormulaReadsWhatIsHidden) {
    const struct {
        QString formula;
        QString typed;
        QString stored;
    } cases[] = {
        {u"SELECT MAX(City) FROM tblMain"_s, {}, u"Тверь"_s},
        {u"(SELECT 1000 + Asc(MAX(City)) FROM tblMain)"_s, {}, u"1210"_s},
        {u"SELECT COUNT(1) FROM qdfMain"_s, u"2"_s, u"3"_s},
        {u"1 + (SELECT COUNT(1) FROM (SELECT ID FROM tblMain) AS m)"_s, u"3"_s, u"4"_s},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.formula.toStdString());
        db.SetNoUser();
        Set(u"tblVisits.Notes.DefaultValue"_s, each.formula);
        db.SetUser({.id = 7, .role = u"Врач"_s});
        const FormulaText stored = db.GetFormulaSetting(u"tblVisits.Notes.DefaultValue"_s);
        EXPECT_EQ(EvaluateFormula(each.formula, u"tblVisits"_s).value, each.typed);
        EXPECT_EQ(EvaluateFormula(stored, u"tblVisits"_s).value, each.stored);
    }
}

TEST_F(VisibleRows, AnEmptyLinkFindsNoRowsThatBelongToNobody) {
    db.Con().Execute(u"UPDATE tblVisits SET MainID = 0 WHERE ID > 1"_s);
    // Link 1 finds visit 1, and the added condition brings visit 3. A null or empty link must not
    // be taken for 0, or visit 2, which now holds 0, would appear as well.
    const std::pair<QVariant, QString> cases[] = {{1, u"1 3"_s}, {{}, u"3"_s}, {u""_s, u"3"_s}};
    for (const auto& [link, shown] : cases) {
        SubTableQuery query{.table = u"tblVisits"_s,
                            .boundField = u"MainID"_s,
                            .addCondition = u"OR ID = 3"_s,
                            .valueType = GetFieldType(u"tblVisits"_s, u"MainID"_s).type};
        query.SetMainValue(link);
        EXPECT_EQ(Cells(query.Sql(), u"ID"_s), shown);
    }
}

// The rules must reach tblMain through a view, brackets, an alias, a join, another letter case,
// nesting and UNION. City is left out even as Town, yet a WHERE on it still works: City <> 'Клин'
// leaves Анна and Вера, and the record rule then takes Вера away.
TEST_F(VisibleRows, ALookupQueryOffersNoHiddenRecordOrField) {
    const struct {
        QString query;
        QString offered;
    } cases[] = {
        {u"SELECT Name, City AS Town FROM qdfMain ORDER BY Name DESC"_s, u"Борис Анна"_s},
        {u"SELECT City FROM tblMain"_s, {}},
        {u"SELECT DISTINCT m.Name FROM [tblMain] m WHERE m.City <> 'Клин'"_s, u"Анна"_s},
        {u"SELECT Name FROM (tblMain INNER JOIN tblVisits ON tblMain.ID = MainID)"_s, visible},
        {u"SELECT Name FROM tblVisits, tblmain AS m WHERE m.ID = MainID"_s, visible},
        {u"SELECT Name FROM (SELECT * FROM qdfMain) AS q UNION SELECT Name FROM tblMain"_s,
         visible},
        {u"SELECT (SELECT MAX(Name) FROM tblMain) AS Last FROM tblVisits WHERE ID = 1"_s,
         u"Борис"_s},
    };
    for (const auto& [query, offered] : cases) {
        const LookupSource source{.query = query};
        EXPECT_EQ(Cells(source.Sql({})), offered) << query.toStdString();
        EXPECT_EQ(Cells(source.ValuesSql()).contains(u"Вера"), false) << query.toStdString();
    }
    EXPECT_EQ(LookupSource{.query = u"SELECT City AS Town FROM qdfMain"_s}.ValuesSql(), QString());
}

// City may be named in lower case, in brackets or inside the value after a date, and still nothing
// is found. The last case is the counterpart: the same form with the visible Name finds Анна.
TEST_F(VisibleRows, AFilterOnAHiddenFieldMatchesNothing) {
    const struct {
        QString filter;
        QString found;
    } cases[] = {
        {u"1|city|Начинается с|Т"_s, {}},
        {u"1|[City]|=|Тверь"_s, {}},
        {u"1|Born|=|05.03.1990 AND LEFT(City, 1) = 'Т'"_s, {}},
        {u"1|Born|=|05.03.1990 AND LEFT(Name, 1) = 'А'"_s, u"Анна"_s},
    };
    for (const auto& [filter, found] : cases) {
        const auto rows = TextToRecordset(filter, {}, {.names = u"TurnOn Field Op Value"_s});
        const ViewQuery query{.table = view, .filters = UserFiltersWhere(rows.get(), view)};
        EXPECT_EQ(Cells(query.Sql(), name), found) << filter.toStdString();
    }
}

TEST_F(VisibleRows, TheWarningOfARepeatedValueNamesNoHiddenRecord) {
    MessageLog told;
    // Record 1 is the one being checked, so Борис and Вера are the two others with its date. Вера
    // is counted but not named.
    CheckUniqueValue(TableSettings(view), u"Born"_s, u"05.03.1990"_s, 1);
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].contains(u"(записей: 2): Борис и другие."))
        << told.boxes[0].toStdString();
}
