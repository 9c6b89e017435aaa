#include "db/formulas/filters.h"
#include "db/formulas/recordcondition.h"
#include "db/queries/viewquery.h"
#include "db/rows/columnvalues.h"
#include "db/rows/delimitedrows.h"
#include "db/rows/textsearch.h"
#include "db/users/rights.h"
#include "reports/model/reporterror.h"
#include "reports/model/reportquery.h"
#include "reports/model/sourcechange.h"
#include "reports/reportpractice.h"
#include "sql/filters/filteroperator.h"
#include "util/values/clock.h"
#include "util/values/date.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Visits, of which "г" has no patient, no price and no time. What people type must find the same
/// ones in a grid and in a report, and a rule must hide them.
struct FilterSpellings : ReportPractice {
    FilterSpellings() {
        for (const QString& sql :
             {u"ALTER TABLE tblVisits ADD COLUMN Seen DATETIME"_s,
              u"ALTER TABLE tblVisits ADD COLUMN Done YESNO"_s, u"DELETE FROM tblVisits"_s})
            db.Con().Execute(sql);
        db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Mobile TEXT(30)"_s);
        db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Result TEXT(30)"_s);
        db.StoreSetting(u"tblVisits.Mobile.EditMask"_s, u"+7 (###) ###-##-##"_s);
        for (const QString& values :
             {u"1, 'а', 100, #2026-12-04 10:15:00#, 1"_s, u"2, 'б', 1234567.89, #2026-12-04#, 0"_s,
              u"1, 'в', 1500, #2026-12-06 18:30:00#, 1"_s, u"NULL, 'г', NULL, NULL, 0"_s,
              u"2, 'д', 1.5, #2026-12-07#, 0"_s})
            db.Con().Execute(
                u"INSERT INTO tblVisits (MainID, Notes, Price, Seen, Done) VALUES (%1)"_s.arg(
                    values));
        for (const QString& stored :
             {u"Mobile = '+7 (948) 383-75-35', Result = '6,6 %' WHERE Notes = 'а'"_s,
              u"Mobile = '8-948-383-75-35', Result = '66 %' WHERE Notes = 'б'"_s,
              u"Mobile = '+7 (495) 204-71-52', Result = '6_6' WHERE Notes = 'в'"_s,
              u"Mobile = '+7 (948) 495-10-20', Result = '[6]*' WHERE Notes = 'д'"_s})
            db.Con().Execute(u"UPDATE tblVisits SET "_s + stored);
        db.Con().Execute(
            u"CREATE VIEW qdfSeen AS SELECT tblVisits.*, tblMain.City, tblMain.Paid, "
            u"LEFT(tblMain.City, 1) AS "
            u"LetterCalc FROM tblVisits LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s);
    }

    QString Notes(const QString& where) {
        return JoinQueryFieldValues(u"SELECT Notes FROM qdfSeen%1 ORDER BY ID"_s.arg(
                                        where.isEmpty() ? where : u" WHERE "_s + where),
                                    u"Notes"_s, {.separator = QString()});
    }
    QString InGrid(const std::vector<FilterRow>& filters) {
        const auto rows =
            TextToRecordset(FilterRowsToText(filters), {},
                            {.names = u"ID TurnOn Conj LeftBracket Field Op Value RightBracket"_s});
        const QString problem = UserFiltersProblem(rows.get(), u"qdfSeen"_s);
        const QString found = Notes(UserFiltersWhere(rows.get(), u"qdfSeen"_s));
        return problem.isEmpty() ? found : u"?"_s + found;
    }
    QString InReport(const std::vector<FilterRow>& filters) {
        ReportDefinition report = ReportOn(u"qdfSeen"_s, {u"Notes"_s});
        report.sort = u"Notes"_s;
        report.filters = filters;
        return Found(report).section(u' ', 0, 0);
    }
    QString Coloured(const FilterRow& row) {
        Recordset rows;
        rows.Open(u"SELECT * FROM qdfSeen ORDER BY ID"_s, db.Con(), Recordset::Keyset);
        QString notes;
        for (; !rows.Eof(); rows.MoveNext())
            if (TestRecordCondition(rows, row.field, row.op, row.value))
                notes += rows.Fields(u"Notes"_s).Value().toString();
        return notes;
    }
    QString FoundByText(const FilterRow& row) {
        Recordset rows;
        rows.Open(u"SELECT * FROM qdfSeen ORDER BY ID"_s, db.Con(), Recordset::Keyset);
        const TextSearch search{.field = row.field,
                                .text = row.value,
                                .wholeField = row.op == u"=",
                                .editMask = GetFilterField(u"qdfSeen"_s, row.field).mask};
        QString notes;
        for (const QVariant& found : search.FindAll(rows, 10)) {
            rows.SetBookmark(found);
            notes += rows.Fields(u"Notes"_s).Value().toString();
        }
        return notes;
    }
    QString Found(const ReportDefinition& report) {
        const ReportFieldList source = ReportFieldList::For(report);
        try {
            const ReportQuery query =
                ReportQuery::For(report, source, ReportPlan::For(report, source));
            return JoinQueryFieldValues(query.sql, u"Notes"_s, {.separator = QString()});
        } catch (const ReportError& error) {
            return u"? "_s + QString::fromUtf8(error.what());
        }
    }
    /// Returns the notes that a report finds, or why it refuses the values.
    QString WithMarkers(const QString& condition, const QStringList& values) {
        ReportDefinition report =
            ReportOn(u"SELECT Notes FROM tblVisits WHERE %1 ORDER BY ID"_s.arg(condition));
        FitFiltersToMarkers(report);
        for (size_t i = 0; i < report.filters.size(); ++i)
            report.filters[i].value = values.value(qsizetype(i));
        return Found(report);
    }
    QString UnderRule(const FilterRow& row) {
        db.SetUser({.id = 7, .role = u"Врач"_s});
        db.SetPermissions(
            {.records = {{u"qdfSeen"_s, row.field, row.op, row.value, Permission::Hidden}}});
        const QString seen = Notes(GetRecordsPermissionWhere(u"qdfSeen"_s));
        db.SetPermissions({});
        db.SetNoUser();
        return seen;
    }
};

}  // namespace

TEST_F(FilterSpellings, FindTheSameRowsInAGridAReportAndARule) {
    const Values::ClockForTests clock(Values::MakeDate(2026, 12, 9, 12, 0));
    const struct {
        QString field, op;
        QStringList spellings;
        QString found;   // "?" when the value is refused
        QString spared;  // by a rule that hides them
    } cases[] = {
        {u"City"_s, u"="_s, {u"Клин;Тверь"_s, u"клин; ТВЕРЬ"_s}, u"абвд"_s, u"г"_s},
        {u"City"_s, u"="_s, {u" Клин "_s}, u"ав"_s, u"бгд"_s},
        {u"City"_s, u"Содержит"_s, {u"лин;"_s, u"лин; "_s}, u"ав"_s, u"бгд"_s},
        {u"City"_s, u"="_s, {u""_s}, u"г"_s, u"абвд"_s},
        {u"City"_s, u"<>"_s, {u"Клин"_s, u"Клин; Ржев"_s}, u"бгд"_s, u"ав"_s},
        {u"City"_s, u"<>"_s, {u""_s}, u"абвд"_s, u"г"_s},
        {u"City"_s, u"Не содержит"_s, {u"ли"_s}, u"бгд"_s, u"ав"_s},
        {u"LetterCalc"_s, u"<>"_s, {u"К"_s}, u"бгд"_s, u"ав"_s},
        {u"LetterCalc"_s, u"="_s, {u"К"_s}, u"ав"_s, u"бгд"_s},
        {u"Price"_s,
         u"="_s,
         {u"1500"_s, u"1 500"_s, u"1 500,00 руб."_s, u"1.500,00"_s},
         u"в"_s,
         u"абгд"_s},
        {u"Price"_s, u">"_s, {u"1,5"_s, u"1.5 р."_s}, u"абв"_s, u"гд"_s},
        {u"Price"_s, u"<>"_s, {u"1500"_s}, u"абд"_s, u"в"_s},
        {u"Price"_s, u">"_s, {u"1.500"_s, u"дорого"_s, u"100; много"_s}, u"?"_s, {}},
        {u"Done"_s, u"="_s, {u"Да"_s, u"да"_s, u"ДА"_s}, u"ав"_s, u"бгд"_s},
        {u"Done"_s, u"="_s, {u"нет"_s}, u"бгд"_s, u"ав"_s},
        {u"Done"_s, u"="_s, {u"может быть"_s}, u"?"_s, {}},
        // Without a patient there is no tick.
        {u"Paid"_s, u"="_s, {u"Нет"_s}, u"абвд"_s, u""_s},
        {u"Paid"_s, u"="_s, {u"Да"_s}, u""_s, u"абвгд"_s},
        {u"Seen"_s, u"="_s, {u""_s}, u"г"_s, u"абвд"_s},
        {u"Seen"_s, u"="_s, {u"4.12.2026 10:15"_s, u"10:15"_s}, u"а"_s, u"бвгд"_s},
        {u"Seen"_s, u"="_s, {u"прошлая неделя"_s}, u"абв"_s, u"гд"_s},
        {u"Seen"_s, u"<="_s, {u"ПРОШЛАЯ НЕДЕЛЯ"_s}, u"абв"_s, u"гд"_s},
        {u"Seen"_s, u">"_s, {u"Прошлая неделя"_s}, u"д"_s, u"абвг"_s},
        {u"Seen"_s, u"="_s, {u"октябрь 2026"_s, u"31.02.2026"_s, u"05.13.2026"_s}, u"?"_s, {}},
    };
    const auto expect = [&](const FilterRow& row, const QString& found, const QString& spared) {
        SCOPED_TRACE(row.ToText().toStdString());
        EXPECT_EQ(InGrid({row}), found);
        EXPECT_EQ(InReport({row}), found);
        EXPECT_EQ(UnderRule(row), spared);
        // A missing number counts as 0 there.
        if (row.field != u"Price") {
            EXPECT_EQ(Coloured(row), QString(found).remove(u'?'));
        }
    };
    for (const auto& each : cases)
        for (const QString& value : each.spellings)
            expect({.field = each.field, .op = each.op, .value = value}, each.found, each.spared);

    const struct {
        QString op, found, spared;
    } days[] = {{u"="_s, u"аб"_s, u"вгд"_s}, {u"<>"_s, u"вд"_s, u"аб"_s},
                {u"<"_s, u""_s, u"абвгд"_s}, {u"<="_s, u"аб"_s, u"вгд"_s},
                {u">"_s, u"вд"_s, u"абг"_s}, {u">="_s, u"абвд"_s, u"г"_s}};
    for (const auto& each : days)
        for (const QString& value : {u"04.12.2026"_s, u"4.12.2026"_s, u"4.12.26"_s, u"04/12/2026"_s,
                                     u"2026-12-04"_s, u"4 декабря 2026"_s, u"04,12,2026 г."_s})
            expect({.field = u"Seen"_s, .op = each.op, .value = value}, each.found, each.spared);
}

TEST_F(FilterSpellings, FindANumberByItsDigitsAndEachSignAsItself) {
    const struct {
        QString field, op;
        QStringList spellings;
        QString found;
    } cases[] = {
        {u"Mobile"_s, u"="_s, {u"89483837535"_s, u"9483837535"_s, u"948 383-75-35"_s}, u"а"_s},
        {u"Mobile"_s, u"="_s, {u"8-948-383-75-35"_s}, u"аб"_s},
        {u"Mobile"_s,
         u"Содержит"_s,
         {u"89483837535"_s, u"9483837535"_s, u"+79483837535"_s, u"3837535"_s, u"383 75-35"_s,
          u"8 948 38"_s},
         u"аб"_s},
        {u"Mobile"_s, u"Содержит"_s, {u"(495)"_s}, u"в"_s},
        {u"Mobile"_s, u"Содержит"_s, {u"495"_s}, u"вд"_s},
        {u"Mobile"_s, u"Содержит"_s, {u"74951"_s, u"9483837535 Анна"_s}, {}},
        {u"Mobile"_s, u"Не содержит"_s, {u"3837535"_s}, u"вгд"_s},
        {u"Mobile"_s, u"Начинается с"_s, {u"8948383"_s}, u"аб"_s},
        {u"Mobile"_s, u"Начинается с"_s, {u"9483837535"_s}, u"а"_s},
        {u"Mobile"_s, u"Кончается на"_s, {u"83-75-35"_s}, u"аб"_s},
        {u"Mobile"_s, u"LIKE"_s, {u"89483837535"_s}, u"а"_s},
        {u"Result"_s, u"Содержит"_s, {u"6,6 %"_s}, u"а"_s},
        {u"Result"_s, u"Содержит"_s, {u"%"_s}, u"аб"_s},
        {u"Result"_s, u"Не содержит"_s, {u"%"_s}, u"вгд"_s},
        {u"Result"_s, u"Содержит"_s, {u"_"_s}, u"в"_s},
        {u"Result"_s, u"Начинается с"_s, {u"[6]"_s}, u"д"_s},
        {u"Result"_s, u"LIKE"_s, {u"6%6*"_s}, u"абв"_s},
        // Pasted with what stood behind it, a text still doesn't find a longer word.
        {u"Mobile"_s, u"Содержит"_s, {u"383-75-35\t"_s, u"9483837535\r\n"_s}, u"аб"_s},
        {u"Result"_s, u"Содержит"_s, {u"6 "_s, u"6\t"_s, u"6\r\n"_s}, u"абв"_s},
        {u"Result"_s, u"Содержит"_s, {u"6 % "_s, u"6 %\r\n"_s}, u"аб"_s},
        {u"Result"_s, u"="_s, {u"66 % "_s, u"66 %\r\n"_s}, u"б"_s},
        {u"Result"_s, u"Содержит"_s, {u" "_s}, u"аб"_s},
        {u"Result"_s, u"Не содержит"_s, {u"6 "_s, u"6\t"_s}, u"гд"_s},
        {u"Result"_s, u"Начинается с"_s, {u"66\t"_s, u"66 % "_s}, u"б"_s},
        {u"Result"_s, u"Кончается на"_s, {u"6 "_s, u"6\r\n"_s}, u"в"_s},
        {u"Result"_s, u"Не кончается на"_s, {u"6 "_s}, u"абгд"_s},
        {u"Result"_s, u"LIKE"_s, {u"*6 "_s}, u""_s},
    };
    for (const auto& each : cases) {
        for (const QString& value : each.spellings) {
            const FilterRow row{.field = each.field, .op = each.op, .value = value};
            SCOPED_TRACE(row.ToText().toStdString());
            EXPECT_EQ(InGrid({row}), each.found);
            EXPECT_EQ(InReport({row}), each.found);
            EXPECT_EQ(UnderRule(row), QString(u"абвгд"_s)
                                          .remove(QRegularExpression(u"[%1]"_s.arg(
                                              each.found.isEmpty() ? u"-"_s : each.found))));
            EXPECT_EQ(Coloured(row), each.found);
            if (each.op == u"=" || each.op == u"Содержит") {
                EXPECT_EQ(FoundByText(row), each.found);
            }
        }
    }
}

/// "г" has no city, no price and no time, so it is none of what is left out.
TEST_F(FilterSpellings, LeaveOutOnlyWhatTheBracketsBehindNotDescribe) {
    const FilterRow all{.field = u"ID"_s, .op = u">"_s, .value = u"0"_s};
    const struct {
        FilterRow first, second;
        QString found;
    } cases[] = {
        {{.field = u"City"_s, .value = u"Клин"_s},
         {.field = u"Price"_s, .op = u">"_s, .value = u"1000"_s},
         u"гд"_s},
        {{.field = u"Result"_s, .op = u"Содержит"_s, .value = u"%"_s},
         {.field = u"Seen"_s, .value = u"7.12.2026"_s},
         u"вг"_s},
        {{.field = u"Price"_s, .op = u"<>"_s, .value = u"100"_s},
         {.field = u"Mobile"_s, .value = u"1"_s},
         u"а"_s},
    };
    for (auto [first, second, found] : cases) {
        first.conjunction = u"И НЕ"_s;
        first.leftBracket = u"("_s;
        second.conjunction = u"ИЛИ"_s;
        second.rightBracket = u")"_s;
        EXPECT_EQ(InGrid({all, first, second}), found);
        EXPECT_EQ(InReport({all, first, second}), found);
    }
}

TEST_F(FilterSpellings, FindEachRowEitherByAFilterOrByItsOpposite) {
    const FilterRow all{.field = u"ID"_s, .op = u">"_s, .value = u"0"_s};
    const std::pair<QString, QStringList> fields[] = {
        {u"City"_s, {u""_s, u"Клин"_s, u"Клин;Тверь"_s, u"Клин;"_s}},
        {u"Result"_s, {u""_s, u"6 "_s, u" "_s}},
        {u"Mobile"_s, {u""_s, u"9483837535"_s}},
        {u"LetterCalc"_s, {u""_s, u"К"_s}},
        {u"Price"_s, {u""_s}},
        {u"Seen"_s, {u""_s}},
        {u"Done"_s, {u"Да"_s, u"Нет"_s}},
    };
    for (const auto& [field, values] : fields) {
        for (const QString& op :
             FilterOperator::WordsFor(GetFilterField(u"qdfSeen"_s, field).type)) {
            for (const QString& value : values) {
                FilterRow row{.field = field, .op = op, .value = value};
                const QString found = InGrid({all, row});
                row.conjunction = u"И НЕ"_s;
                QString both = found + InGrid({all, row});
                std::ranges::sort(both);
                EXPECT_EQ(both, u"абвгд"_s) << qPrintable(row.ToText() + u": "_s + found);
            }
        }
    }
}

/// Each marker must find what plain SQL finds, whatever way its condition is written.
TEST_F(FilterSpellings, AMarkerFindsWhatPlainSqlFinds) {
    const Values::ClockForTests clock(Values::MakeDate(2026, 12, 9, 12, 0));
    const QString day = u"Seen >= #2026-12-04# AND Seen < #2026-12-05#"_s;
    const struct {
        QStringList conditions;
        QStringList values;
        QString plain;
    } cases[] = {
        {{u"Seen = <FILTER1>"_s, u"Seen=#<FILTER1>#"_s, u"(Seen) = (<FILTER1>)"_s,
          u"<FILTER1> = Seen"_s, u"Seen = '<FILTER1>'"_s, u"Seen IN (<FILTER1>)"_s,
          u"Seen BETWEEN <FILTER1> AND <FILTER1>"_s, u"Seen + 0 = <FILTER1>"_s,
          u"Seen >= <FILTER1> AND Seen < <FILTER1> + 1"_s, u"DateValue(Seen) = <FILTER1>"_s,
          u"Seen BETWEEN #<FILTER1># AND #<FILTER1> 23:59:59#"_s,
          u"EXISTS (SELECT m.ID FROM tblMain AS m WHERE Seen = <FILTER1>)"_s,
          u"Seen >= CDate(<FILTER1>) AND Seen < DateAdd('d', 1, <FILTER1>)"_s},
         {u"4 декабря 2026"_s},
         day},
        {{u"Seen <> <FILTER1>"_s, u"Seen NOT IN (<FILTER1>)"_s, u"NOT Seen = <FILTER1>"_s,
          u"NOT(Seen)=<FILTER1>AND Notes<>''"_s},
         {u"4.12.2026"_s},
         u"NOT (%1)"_s.arg(day)},
        {{u"Seen <= <FILTER1>"_s, u"Seen =< <FILTER1>"_s, u"<FILTER1> >= Seen"_s,
          u"Seen BETWEEN #2026-12-01 00:00# AND <FILTER1>"_s,
          u"Seen BETWEEN <FILTER1> - 7 AND <FILTER1>"_s, u"Seen <= <FILTER1> + #23:59:59#"_s,
          u"Seen BETWEEN DateAdd('m', -1, Date()) AND <FILTER1>"_s},
         {u"6.12.2026"_s},
         u"Seen < #2026-12-07#"_s},
        {{u"Seen NOT BETWEEN <FILTER1> AND <FILTER2>"_s},
         {u"4.12.2026"_s, u"6.12.2026"_s},
         u"Seen >= #2026-12-07#"_s},
        {{u"Seen = <FILTER1>"_s}, {u"прошлая неделя"_s}, u"Seen < #2026-12-07#"_s},
        {{u"Seen = <FILTER1>"_s}, {u"4.12.2026; 7.12.2026"_s}, u"%1 OR Notes = 'д'"_s.arg(day)},
        {{u"Seen = <FILTER1>"_s}, {u"10:15"_s}, u"Notes = 'а'"_s},
        {{u"Date() - Seen < <FILTER1>"_s, u"Seen > Date() - <FILTER1>"_s},
         {u"3"_s},
         u"Notes IN ('в', 'д')"_s},
        {{u"Month(Seen) = <FILTER1>"_s, u"Month(Seen) IN (<FILTER1>)"_s},
         {u"11; 12"_s},
         u"Seen > 0"_s},
        {{u"Price > <FILTER1>"_s, u"(Price) > '<FILTER1>'"_s, u"<FILTER1> < Price"_s,
          u"Price > 1 * <FILTER1>"_s},
         {u"1 400,00 р."_s},
         u"Price > 1400"_s},
        {{u"Notes = <FILTER1>"_s, u"'<FILTER1>' = Notes"_s, u"Notes IN ('а', <FILTER1>)"_s,
          u"Notes LIKE '%<FILTER1>%'"_s, u"Notes LIKE '%' + <FILTER1> + '%'"_s,
          u"InStr('<FILTER1>', Notes) > 0"_s},
         {u" а; в"_s},
         u"Notes IN ('а', 'в')"_s},
        {{u"Done = <FILTER1>"_s}, {u"да"_s}, u"Done"_s},
        {{u"Phone LIKE '%' & <FILTER1> & '%'"_s, u"InStr(Phone, <FILTER1>) > 0"_s,
          u"Phone LIKE '%' + <FILTER1> + '%'"_s, u"Left(Phone, 2) = <FILTER1>"_s},
         {u"08"_s},
         u"Notes = 'а'"_s},
        {{u"Price = <FILTER1> OR Notes = <FILTER1>"_s}, {u"б"_s}, u"Notes = 'б'"_s},
        {{u"<FILTER1> IS NULL OR Seen = <FILTER1>"_s, u"<FILTER1> = 0 OR MainID = <FILTER1>"_s,
          u"Len('<FILTER1>') = 0 OR Price > <FILTER1>"_s, u"Notes LIKE '%<FILTER1>%'"_s},
         {},
         {}},
        {{u"<FILTER1> = 'все' OR Year(Seen) = <FILTER1>"_s}, {u"все"_s}, {}},
    };
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Phone TEXT(20)"_s);
    db.Con().Execute(u"UPDATE tblVisits SET Phone = IIF(Notes = 'а', '0812', '8120')"_s);
    for (const auto& each : cases)
        for (const QString& condition : each.conditions)
            EXPECT_EQ(WithMarkers(condition, each.values),
                      JoinQueryFieldValues(
                          u"SELECT Notes FROM tblVisits%1 ORDER BY ID"_s.arg(
                              each.plain.isEmpty() ? QString() : u" WHERE "_s + each.plain),
                          u"Notes"_s, {.separator = QString()}))
                << qPrintable(condition + u": "_s + each.values.join(u", "));
}

TEST_F(FilterSpellings, AMarkerRefusesWhatItsFieldCannotHold) {
    const struct {
        QString condition, value, told;
    } cases[] = {
        {u"Seen >= '<FILTER1>'"_s, u"чушь"_s, u"\"чушь\" не подходит для поля \"Seen\""_s},
        {u"Seen < DateAdd('d', 1, <FILTER1>)"_s, u"завтрак"_s, u"\"завтрак\" не подходит"_s},
        {u"Price > '<FILTER1>'"_s, u"дорого"_s, u"\"дорого\" не подходит для поля \"Сумма\""_s},
        {u"Price > <FILTER1>"_s, u"1.500"_s, u"\"1.500\" не подходит"_s},
        {u"Price = <FILTER1>"_s, u"да"_s, u"\"да\" не подходит"_s},
        {u"Done = <FILTER1>"_s, u"2"_s, u"\"2\" не подходит"_s},
        {u"ID IN (SELECT ID FROM tblVisits WHERE Month(Seen) = <FILTER1>)"_s, u"декабрь"_s,
         u"не подходит для поля \"Month(Seen)\""_s},
        {u"Seen BETWEEN <FILTER1> AND <FILTER2>"_s, u"4.12.2026"_s,
         u"Не указано значение фильтра \"Seen\""_s},
        {u"Notes = <FILTER1>"_s, u" "_s, u"Не указано значение"_s},
    };
    for (const auto& [condition, value, told] : cases) {
        const QString found = WithMarkers(condition, {value});
        EXPECT_TRUE(found.contains(told)) << qPrintable(condition + u": "_s + found);
    }
}

TEST_F(FilterSpellings, AMarkerSaysHowManyRowsToTake) {
    ReportDefinition report = ReportOn(u"SELECT TOP <FILTER1> Notes FROM tblVisits ORDER BY ID"_s);
    report.filters = {{.value = u"2"_s}};
    EXPECT_EQ(Found(report), u"аб");
}
