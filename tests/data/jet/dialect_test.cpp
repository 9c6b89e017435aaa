/*
 * Runs statements of the Jet dialect on a small database and compares their answers as text.
 * Answer takes a SELECT through tokens, preparation and binding to a header line and rows; other
 * statements give the number of rows they touched, and a DbError gives its kind and message.
 * Expect runs a list of such cases in order on one connection, so a later case sees what an
 * earlier one wrote. Each test starts with a fresh database, and a few look at the connection
 * directly where the text would not show enough.
 */
#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/jet/tokens.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QStringList>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

/// Statements of the dialect run on a small practice; what they answer is written as text: the
/// columns as name:type, the rows with "|" between their values.
class Dialect : public testing::Test {
protected:
    Dialect() {
        const QString path = m_folder.filePath(u"practice.mdb"_s);
        DbFile::Create(path);
        m_connection.Open(path);
        Transaction transaction(m_connection);
        for (
            const char16_t* statement : {
                // The answers below rest on these rows. Жук (1) is dead, lives in city 1 and has
                // two exams; Ёлка (2) lives in city 2 and has one; Ель (3) has neither a CityID
                // nor an exam. Ёлка's city is written 'РЖЕВ' to test letter case. Москва (3) is a
                // city without a region. The views build on each other: qdfMain uses qdfCities,
                // which joins the regions.
                u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                u"[Name] TEXT(255) WITH COMP NOT NULL DEFAULT \"\", [City] TEXT(50) WITH COMP NOT "
                u"NULL DEFAULT \"\", CityID INTEGER, Born DATETIME, Dead YESNO NOT NULL DEFAULT 0, "
                u"Price CURRENCY, Rate DOUBLE, Note LONGTEXT WITH COMP NOT NULL DEFAULT \"\")",
                u"CREATE TABLE tblCities (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                u"[Name] TEXT(50) WITH COMP NOT NULL DEFAULT \"\", RegionID INTEGER)",
                u"CREATE TABLE tblRegions (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                u"[Name] TEXT(50) WITH COMP NOT NULL DEFAULT \"\")",
                u"CREATE TABLE tblExams (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                u"PatientID INTEGER, Visit DATETIME, Amount CURRENCY, Paid YESNO NOT NULL DEFAULT "
                u"0)",
                u"INSERT INTO tblRegions (Name) VALUES ('Тверская')",
                u"INSERT INTO tblCities (Name, RegionID) VALUES ('Ржев', 1)",
                u"INSERT INTO tblCities (Name, RegionID) VALUES ('Старица', 1)",
                u"INSERT INTO tblCities (Name) VALUES ('Москва')",
                u"INSERT INTO tblMain (Name, City, CityID, Born, Dead, Price, Rate) VALUES "
                u"('Жук', 'Ржев', 1, #1980-03-05#, True, 10.5, 0.1)",
                u"INSERT INTO tblMain (Name, City, CityID, Born, Price, Rate) VALUES ('Ёлка', "
                u"'РЖЕВ', 2, #1990-12-31 10:30#, 0.1, 2.5)",
                u"INSERT INTO tblMain (Name, City) VALUES ('Ель', 'Москва')",
                u"INSERT INTO tblExams (PatientID, Visit, Amount, Paid) VALUES (1, #2024-01-02#, "
                u"100, True)",
                u"INSERT INTO tblExams (PatientID, Visit, Amount) VALUES (1, #2024-02-02#, 200.55)",
                u"INSERT INTO tblExams (PatientID, Visit, Amount) VALUES (2, #2024-03-02#, 300)",
                u"CREATE VIEW qdfCities AS SELECT c.*, r.Name AS RegionCalc, c.Name & ', ' & "
                u"r.Name AS FullCalc FROM tblCities AS c LEFT JOIN tblRegions AS r ON c.RegionID = "
                u"r.ID ORDER BY c.Name",
                u"CREATE VIEW qdfMain AS SELECT tblMain.*, a.Name AS CityName, a.FullCalc, "
                u"(SELECT Max(Visit) FROM tblExams WHERE PatientID = tblMain.ID) AS LastVisitCalc "
                u"FROM tblMain LEFT JOIN qdfCities AS a ON tblMain.CityID = a.ID",
                u"CREATE VIEW qdfAlive AS SELECT * FROM tblMain WHERE NOT Dead",
            })
            m_connection.Execute(QString::fromUtf16(statement));
        transaction.Commit();
    }

    // The word SELECT has to be in capitals here; anything else goes to Execute, which gives a
    // number of rows and no header.
    QString Answer(const QString& sql) {
        try {
            if (!sql.startsWith(u"SELECT"))
                return QString::number(m_connection.Execute(sql));
            const Jet::Tokens tokens(sql);
            const auto prepared = m_connection.Prepare(tokens);
            Statement rows(m_connection.File(), prepared->selection.rows);
            // The tokens that the statement was prepared from are used again for binding, before
            // the first step.
            m_connection.Bind(rows, tokens);
            QStringList columns;
            for (const Jet::ResultColumn& column : prepared->selection.columns)
                columns.append(column.name + u':' + QString::number(column.type));
            // The header stands even if no row follows, so "ID:3" alone means an empty result. The
            // numbers follow the declared types: INTEGER gives 3, DOUBLE 5, CURRENCY 6, DATETIME
            // 7, YESNO 11 and TEXT 202.
            QStringList lines = {columns.join(u'|')};
            while (rows.Step()) {
                QStringList values;
                for (int i = 0; i < columns.size(); ++i) {
                    // Read with the column's type, since dates and yes/no values have to come out
                    // as such and not as bare numbers.
                    const QVariant value = rows.Value(i, prepared->selection.columns[i].type);
                    // NULL is spelled out, to be told from an empty text.
                    values.append(Values::IsNull(value) ? u"NULL"_s : Values::ToText(value));
                }
                lines.append(values.join(u'|'));
            }
            return lines.join(u'\n');
        } catch (const DbError& error) {
            return error.KindName() + u": "_s + error.Text();
        }
    }

    struct Case {
        const char16_t* sql;
        const char16_t* answer;
    };
    // Compared as UTF-8 strings, so that a failure prints readable Cyrillic; the statement is
    // added to the message.
    void Expect(std::initializer_list<Case> cases) {
        for (const auto& [sql, answer] : cases) {
            EXPECT_EQ(Answer(QString::fromUtf16(sql)).toStdString(),
                      QString::fromUtf16(answer).toStdString())
                << QString::fromUtf16(sql).toStdString();
        }
    }

    QTemporaryDir m_folder;
    Connection m_connection;
};

// The power binds tighter than the minus, so -2^2 is -4, and the backslash divides to a whole
// number: 7\2 is 3. A division by zero gives NULL instead of an error. The & operator takes NULL
// for an empty text, while + passes it on. Half a day counts as 0.5: 28 February 10:00 plus 1.5 is
// 29 February 22:00.
TEST_F(Dialect, Calculates) {
    // Price * 3 stays currency, but adding a double makes the sum a double. InStr ignores letter
    // case and takes the start as an optional first argument; given as the third, 4 does not act
    // as a start that finds 'б' earlier on. In the last case 'л' is at 2 in 'Ёлка', the search for
    // a space goes on from 3 and finds the added one at 5, so LEFT takes 5 - 1 = 4 letters.
    Expect({
        {u"SELECT 2.5--4, 5/2, 7\\2, 7 Mod 4, -2^2",
         u"Expr1000:5|Expr1001:5|Expr1002:3|Expr1003:3|"
         u"Expr1004:5\n6,5|2,5|3|3|-4"},
        {u"SELECT 1/0, 'a' & 1 & NULL, 'a' + NULL, 1 + '2'",
         u"Expr1000:5|Expr1001:202|Expr1002:202|Expr1003:5\nNULL|a1|NULL|3"},
        {u"SELECT #2024-03-06# - #2024-03-01#, #2024-02-28 10:00# + 1.5",
         u"Expr1000:5|Expr1001:7\n5|29.02.2024 22:00:00"},
        {u"SELECT Price * 3, Price + Rate, -Price, Rate / 2 FROM tblMain WHERE ID = 1",
         u"Expr1000:6|Expr1001:5|Expr1002:6|Expr1003:5\n31,5|10,6|-10,5|0,05"},
        {u"SELECT IIf(Dead, Born, Null), Nz(CityID, 0), Switch(Price > 1, 'много', True, 'мало') "
         u"FROM tblMain",
         u"Expr1000:7|Expr1001:3|Expr1002:202\n05.03.1980|1|много\nNULL|2|мало\nNULL|0|мало"},
        {u"SELECT InStr('абба', 'Б'), InStr(3, 'абба', 'б'), InStr('абба', 4, 'б')",
         u"Expr1000:3|Expr1001:3|Expr1002:3\n2|3|0"},
        {u"SELECT LEFT(Name, INSTR(INSTR(1, Name, 'л') + 1, Name & ' ', ' ') - 1) FROM tblMain",
         u"Expr1000:202\nЖук\nЁлка\nЕль"},
    });
}

// 'Ржев' and 'РЖЕВ' are one value for comparing, DISTINCT, GROUP BY and UNION. Hence the UNION
// with 'ржев' leaves two cities and the group counts 2.
TEST_F(Dialect, ComparesTextsWithoutLetterCase) {
    // A number in an IN list beside texts is no error. The range [А-Г] in LIKE also takes small
    // letters: both spellings end in 'в', so nothing is left. Ё sorts between Е and Ж, although
    // its code lies before А; sorting by code would put Ёлка first.
    Expect({
        {u"SELECT ID FROM tblMain WHERE City = 'ржев'", u"ID:3\n1\n2"},
        {u"SELECT ID FROM tblMain WHERE City IN ('рЖЕВ', 5)", u"ID:3\n1\n2"},
        {u"SELECT ID FROM tblMain WHERE City LIKE 'рж%' AND NOT City LIKE '%[А-Г]'", u"ID:3"},
        {u"SELECT DISTINCT LEFT([City], 150) FROM tblMain ORDER BY 1",
         u"Expr1000:202\nМосква\nРжев"},
        {u"SELECT Name FROM tblMain ORDER BY Name", u"Name:202\nЕль\nЁлка\nЖук"},
        {u"SELECT City, COUNT(*) AS N FROM tblMain GROUP BY City ORDER BY N DESC",
         u"City:202|N:3\nРжев|2\nМосква|1"},
        {u"SELECT COUNT(*) FROM (SELECT City FROM tblMain UNION SELECT 'ржев')", u"Expr1000:3\n2"},
        {u"SELECT MAX(City) FROM tblMain", u"Expr1000:202\nРжев"},
    });
}

// The type of the field decides how the text is read. '1,4' is not rounded to 1, and a word that
// is no number finds nothing, not even with <>. Dates are read with the day first, and LIKE works
// on the date as it is written out, so '05.03%' finds 5 March.
TEST_F(Dialect, ReadsATextAsTheTypeItIsComparedWith) {
    Expect({
        {u"SELECT ID FROM tblMain WHERE CityID = '1'", u"ID:3\n1"},
        {u"SELECT ID FROM tblMain WHERE CityID = '1,4'", u"ID:3"},
        {u"SELECT ID FROM tblMain WHERE CityID <> 'слово'", u"ID:3"},
        {u"SELECT ID FROM tblMain WHERE Born = '05.03.1980'", u"ID:3\n1"},
        {u"SELECT ID FROM tblMain WHERE Born LIKE '05.03%'", u"ID:3\n1"},
        {u"SELECT ID FROM tblMain WHERE Born = #1990-12-31 10:30#", u"ID:3\n2"},
    });
}

TEST_F(Dialect, TakesAnyNonZeroNumberForYes) {
    // Row 1 is the only dead one, and each spelling must find exactly it. Even 5 counts as yes, so
    // Dead <> 5 is false for that row.
    for (const char16_t* condition :
         {u"Dead", u"Dead = 1", u"Dead = True", u"ABS(Dead) = 1", u"1 = Dead", u"Dead = -1",
          u"Dead <> 0", u"NOT (Dead <> 5)", u"CBool(Dead)", u"Dead IN (1)", u"Dead = 'True'"})
        EXPECT_EQ(Answer(u"SELECT ID FROM tblMain WHERE "_s + QString::fromUtf16(condition)),
                  u"ID:3\n1"_s)
            << QString::fromUtf16(condition).toStdString();
    // In sums and in sorting, yes is -1: the single dead row makes the sum -1 and comes first,
    // before the zeros. As a result column a comparison has the yes/no type and is not a number.
    Expect({
        {u"SELECT SUM(Dead) FROM tblMain", u"Expr1000:5\n-1"},
        {u"SELECT Dead = False, Price > 5 FROM tblMain WHERE ID = 1",
         u"Expr1000:11|Expr1001:11\nFalse|True"},
        {u"SELECT ID FROM tblMain ORDER BY Dead, ID DESC", u"ID:3\n1\n3\n2"},
        {u"SELECT ID FROM tblMain WHERE TRUE AND 0 = 1", u"ID:3"},
    });
}

// Names are found in any letter case, and the header shows them as they were declared. An alias
// can be used by a later column and in WHERE.
TEST_F(Dialect, FindsNamesWhereTheyAreMeant) {
    // A second ID gets its table's name in front, M.ID, to keep the header unambiguous. A star
    // beside tblRegions.* does not repeat the fields. An unknown field is an error even if no row
    // could be found, and so is a plain field beside COUNT without GROUP BY.
    Expect({
        {u"SELECT name, CITY FROM TBLMAIN WHERE id = 1", u"Name:202|City:202\nЖук|Ржев"},
        {u"SELECT Price AS Цена, Цена * 2 AS Дважды FROM tblMain WHERE Дважды > 1",
         u"Цена:6|Дважды:6\n10,5|21"},
        {u"SELECT S.*, M.ID FROM tblExams AS S, tblMain AS M WHERE S.PatientID = M.ID ORDER BY ID "
         u"DESC",
         u"ID:3|PatientID:3|Visit:7|Amount:6|Paid:11|M.ID:3\n3|2|02.03.2024|300|False|2\n"
         u"2|1|02.02.2024|200,55|False|1\n1|1|02.01.2024|100|True|1"},
        {u"SELECT tblRegions.*, * FROM tblRegions", u"ID:3|Name:202\n1|Тверская"},
        {u"SELECT Type, Date FROM (SELECT 1 AS Type, 2 AS [Date])", u"Type:3|Date:3\n1|2"},
        {u"SELECT Nope FROM tblMain", u"noField: База данных не может найти поле 'Nope'."},
        {u"SELECT ID FROM tblMain WHERE 0 = 1 ORDER BY Nope",
         u"noField: База данных не может найти поле 'Nope'."},
        {u"SELECT * FROM tblNone",
         u"noTable: База данных не может найти таблицу или запрос 'tblNone'."},
        {u"SELECT City, COUNT(*) FROM tblMain",
         u"syntax: Ошибка синтаксиса в команде: поле 'City' не входит ни в GROUP BY, ни в итоговую "
         u"функцию"},
    });
}

// The first FULL JOIN has two pairs, plus Ель without a city and Москва without a patient: 4 rows.
// The second pairs the exam of Ёлка, then adds the two exams of Жук, whom qdfAlive leaves out, and
// Ель: 4 again.
TEST_F(Dialect, JoinsAndSubselects) {
    // In the nested join the condition P.Dead belongs to the ON. Ёлка is alive, so she keeps her
    // row with NULL instead of vanishing from the answer.
    Expect({
        {u"SELECT C.Name, M.Name FROM tblMain AS M RIGHT JOIN tblCities AS C ON M.CityID = C.ID "
         u"ORDER BY C.ID",
         u"Name:202|M.Name:202\nРжев|Жук\nСтарица|Ёлка\nМосква|NULL"},
        {u"SELECT COUNT(*) FROM tblMain AS M FULL JOIN qdfCities AS C ON M.CityID = C.ID",
         u"Expr1000:3\n4"},
        {u"SELECT COUNT(*) FROM tblExams AS E FULL JOIN qdfAlive AS M ON E.PatientID = M.ID",
         u"Expr1000:3\n4"},
        {u"SELECT M.Name, E.Amount FROM tblMain AS M LEFT JOIN (tblExams AS E INNER JOIN tblMain "
         u"AS "
         u"P ON P.ID = E.PatientID) ON E.PatientID = M.ID AND P.Dead ORDER BY M.ID, E.ID",
         u"Name:202|Amount:6\nЖук|100\nЖук|200,55\nЁлка|NULL\nЕль|NULL"},
        {u"SELECT Name, (SELECT COUNT(*) FROM tblExams WHERE PatientID = tblMain.ID) AS N FROM "
         u"tblMain WHERE EXISTS (SELECT * FROM tblExams WHERE PatientID = tblMain.ID AND Paid)",
         u"Name:202|N:3\nЖук|2"},
        {u"SELECT Name FROM tblMain WHERE ID NOT IN (SELECT PatientID FROM tblExams)",
         u"Name:202\nЕль"},
        {u"SELECT T.City, T.N FROM (SELECT City, COUNT(*) AS N FROM tblMain GROUP BY City) AS T "
         u"WHERE T.N > 1",
         u"City:202|N:3\nРжев|2"},
        {u"SELECT TOP 1 City FROM tblMain ORDER BY ID DESC", u"City:202\nМосква"},
    });
}

// The type of a calculated column must be known without a row: Max(LastVisitCalc) over nothing is
// NULL and still a date. The order that qdfCities sets inside holds for a SELECT from it, so
// Москва comes first.
TEST_F(Dialect, LooksThroughViews) {
    // The WHERE of qdfAlive applies before the join. Applied after it, the cities without a living
    // patient would be lost; here the dead Жук leaves his city with NULL.
    Expect({
        {u"SELECT ID, FullCalc, LastVisitCalc FROM qdfMain",
         u"ID:3|FullCalc:202|LastVisitCalc:7\n1|Ржев, Тверская|02.02.2024\n2|Старица, "
         u"Тверская|02.03.2024\n3|NULL|NULL"},
        {u"SELECT Name, RegionCalc FROM qdfCities",
         u"Name:202|RegionCalc:202\nМосква|NULL\n"
         u"Ржев|Тверская\nСтарица|Тверская"},
        {u"SELECT Max(LastVisitCalc) FROM qdfMain WHERE 0 = 1", u"Expr1000:7\nNULL"},
        {u"SELECT M.Name FROM tblCities AS C LEFT JOIN qdfAlive AS M ON M.CityID = C.ID ORDER BY "
         u"C.ID",
         u"Name:202\nNULL\nЁлка\nNULL"},
    });
}

// A LEFT JOIN may be dropped if nothing uses its columns and it finds at most one row for each row
// on the left. Every case checks the answer together with the number of tables still read, as a
// wrongly dropped join would change the first and a needlessly kept one the second.
TEST_F(Dialect, LeavesOutOnlyJoinsThatCannotChangeTheAnswer) {
    for (const char16_t* statement : {
             // '1' and '01' are different texts but equal numbers, so the unique Code promises one
             // match for City but two for ID 1. Part is just half of a unique pair and also
             // matches twice. Both joins give 2 + 1 + 1 = 4 rows and have to stay.
             u"CREATE TABLE tblCodes (Code TEXT(9), Part INTEGER, Kind INTEGER)",
             u"CREATE UNIQUE INDEX Code ON tblCodes (Code)",
             u"CREATE UNIQUE INDEX Pair ON tblCodes (Part, Kind)",
             u"INSERT INTO tblCodes VALUES ('1', 1, 1)",
             u"INSERT INTO tblCodes VALUES ('01', 1, 2)",
         })
        m_connection.Execute(QString::fromUtf16(statement));
    // Created past the dialect, with a unique column that tells letter cases apart. The dialect's
    // comparison does not, so two patients find both rows: 2 + 2 + 1 = 5.
    m_connection.File().Run(
        "CREATE TABLE tblForeign (Town TEXT UNIQUE); INSERT INTO tblForeign VALUES ('ржев'), "
        "('Ржев')");
    const QString join = u"SELECT COUNT(*) FROM tblMain AS M LEFT JOIN "_s;
    // COUNT(FullCalc) needs the cities but not the regions: & turns a missing region into an empty
    // text, so FullCalc is NULL only where the city is missing. Filtering by its text needs all
    // three tables. Inner joins stay, because they leave out Ель. With OR C.ID = 3 the key no
    // longer fixes one row, and the matches are 2 + 2 + 1 = 5.
    const struct {
        QString sql;
        int answer;
        int tables;
    } cases[] = {
        {u"SELECT COUNT(1) FROM qdfMain"_s, 3, 1},
        {u"SELECT SUM(CityID) FROM (SELECT * FROM qdfMain ORDER BY FullCalc) AS Shown"_s, 3, 1},
        {u"SELECT COUNT(*) FROM qdfMain WHERE CityName = 'Ржев'"_s, 1, 2},
        {u"SELECT COUNT(*) FROM qdfMain WHERE FullCalc LIKE '%Тверская'"_s, 2, 3},
        {u"SELECT COUNT(FullCalc) FROM qdfMain"_s, 2, 2},
        {u"SELECT COUNT(Trim(FullCalc)) FROM qdfMain"_s, 2, 2},
        {u"SELECT COUNT(Trim(Note & '')) FROM qdfMain"_s, 3, 1},
        {u"SELECT COUNT(Trim(CityName)) FROM qdfMain"_s, 2, 2},
        {u"SELECT COUNT(NULL) FROM qdfMain"_s, 0, 1},
        {u"SELECT TOP 1 ID FROM qdfMain ORDER BY CityName DESC"_s, 2, 2},
        {u"SELECT TOP 1 COUNT(*) FROM qdfMain GROUP BY CityName"_s, 1, 2},
        {u"SELECT COUNT(*) FROM qdfMain AS M WHERE EXISTS "
         u"(SELECT * FROM tblCities WHERE Name = M.CityName)"_s,
         2, 3},
        {u"SELECT COUNT(*) FROM qdfMain AS M INNER JOIN tblCities AS C ON C.Name = M.CityName"_s, 2,
         3},
        {u"SELECT COUNT(*) FROM tblMain AS M INNER JOIN tblCities AS C ON C.ID = M.CityID"_s, 2, 2},
        {join + u"tblExams AS E ON E.PatientID = M.ID"_s, 4, 2},
        {join + u"tblCities AS C ON C.ID = M.CityID OR C.ID = 3"_s, 5, 2},
        {join + u"tblCities AS C ON C.ID = C.RegionID + C.ID - 1"_s, 6, 2},
        {join + u"tblCodes AS C ON C.Code = M.City"_s, 3, 1},
        {join + u"tblCodes AS C ON C.Code = M.ID"_s, 4, 2},
        {join + u"tblCodes AS C ON C.Part = M.ID"_s, 4, 2},
        {join + u"tblForeign AS F ON F.Town = M.City"_s, 5, 2},
        // The key in the ON is that of a table outside the sub-select, not of the joined one.
        {u"SELECT ("_s + join +
             u"tblExams AS E ON O.ID = M.ID) FROM tblRegions AS R, tblRegions AS O"_s,
         5, 4},
    };
    for (const auto& [sql, answer, tables] : cases) {
        SCOPED_TRACE(sql.toStdString());
        EXPECT_EQ(m_connection.QueryValue(sql).toInt(), answer);
        // Counts the table aliases in the generated SQL, so this depends on how that text is
        // written.
        EXPECT_EQ(m_connection.Prepare(Jet::Tokens(sql))->selection.rows.count("] AS t"), tables);
    }
}

// A view can be written to as long as the fields being set belong to one table; a calculated field
// belongs to none. Deleting needs a view of a single table, while an insert through qdfMain adds
// to tblMain.
TEST_F(Dialect, WritesThroughViewsToOneTable) {
    // Setting CityName renames the city itself, as the join that follows shows. The limits of
    // qdfAlive also hold for writing: Rate changes in two rows and the dead one keeps 0.1, and ID
    // < 3 deletes row 2 but not the dead row 1. One row deleted and one added leave 3, the new one
    // with ID 4.
    Expect({
        {u"UPDATE qdfMain SET Name = Name & '!' WHERE CityName = 'Старица'", u"1"},
        {u"UPDATE qdfMain SET CityName = 'Зубцов' WHERE ID = 2", u"1"},
        {u"SELECT M.Name, C.Name FROM tblMain AS M INNER JOIN tblCities AS C ON C.ID = M.CityID "
         u"WHERE M.ID = 2",
         u"Name:202|C.Name:202\nЁлка!|Зубцов"},
        {u"UPDATE qdfAlive SET Rate = 7", u"2"},
        {u"SELECT Rate FROM tblMain WHERE Dead", u"Rate:5\n0,1"},
        {u"UPDATE qdfMain SET FullCalc = 'x'",
         u"readOnly: Данные доступны только для чтения. Поле 'FullCalc' вычисляется."},
        {u"UPDATE qdfMain SET Name = 'a', CityName = 'b'",
         u"readOnly: Данные доступны только для чтения. Поля принадлежат разным таблицам."},
        {u"DELETE FROM qdfMain WHERE ID = 3",
         u"readOnly: Данные доступны только для чтения. Удалять "
         u"можно только из запроса по одной таблице."},
        {u"DELETE FROM qdfAlive WHERE ID < 3", u"1"},
        {u"INSERT INTO qdfMain (Name) VALUES ('Новый')", u"1"},
        {u"SELECT @@IDENTITY", u"Expr1000:3\n4"},
        {u"SELECT COUNT(*) FROM tblMain", u"Expr1000:3\n3"},
    });
}

// Text is converted to the type of the field or refused, and an empty text is no number. Price
// accepts a space between thousands and is rounded to four decimals. Any non-zero number is stored
// as yes, and NULL in a yes/no field becomes no, while for Name it is an error.
TEST_F(Dialect, StoresOnlyWhatConverts) {
    // The sum of the IDs is 1 + 2 + 3 = 6 for all rows. If the sub-select saw the rows already
    // written, the second would get 2 + 3 = 5. An insert from the same table likewise copies just
    // the two rows that were there. An ID given explicitly is kept: 1 + 100 = 101.
    Expect({
        {u"UPDATE tblMain SET CityID = '2', Price = '1 234,56789', Dead = 5 WHERE ID = 2", u"1"},
        {u"SELECT CityID, Price, Dead FROM tblMain WHERE ID = 2",
         u"CityID:3|Price:6|Dead:11\n2|1234,5679|True"},
        {u"UPDATE tblMain SET CityID = '' WHERE ID = 2",
         u"mismatch: Значение '' не подходит к типу поля 'CityID'."},
        {u"UPDATE tblMain SET Rate = Name",
         u"mismatch: Значение 'Жук' не подходит к типу поля 'Rate'."},
        {u"UPDATE tblMain SET Name = NULL", u"required: Поле 'Name' должно быть заполнено."},
        {u"UPDATE tblMain SET Dead = NULL WHERE ID = 1", u"1"},
        {u"SELECT COUNT(*) FROM tblMain WHERE Dead = False AND ID = 1", u"Expr1000:3\n1"},
        // A sub-select on the same table sees it as it was.
        {u"UPDATE tblMain SET Rate = (SELECT SUM(ID) FROM tblMain WHERE Nz(Rate, 0) < 3)", u"3"},
        {u"SELECT DISTINCT Rate FROM tblMain", u"Rate:5\n6"},
        {u"INSERT INTO tblCities (Name) SELECT Name & ' 2' FROM tblCities WHERE ID < 3", u"2"},
        {u"INSERT INTO tblCities SELECT ID + 100, Name, RegionID FROM tblCities WHERE ID = 1",
         u"1"},
        {u"SELECT MAX(ID) FROM tblCities", u"Expr1000:3\n101"},
    });
}

TEST_F(Dialect, CarriesAnyTextUnharmed) {
    // Holds what could be mistaken for syntax inside a literal: date and comment marks, brackets,
    // quotes, a semicolon, keywords and parameter signs, and a character that takes two UTF-16
    // units. Doubling the single quotes is the only escaping.
    const QString text = uR"(R & D, [x] #1# -- /* ; WHERE "True" '' ? % 🙂)"_s;
    m_connection.Execute(u"UPDATE tblMain SET Note = '"_s + QString(text).replace(u"'"_s, u"''"_s) +
                         u"' WHERE ID = 1"_s);
    EXPECT_EQ(m_connection.QueryValue(u"SELECT Note FROM tblMain WHERE ID = 1"_s).toString(), text);
    // A second statement after the semicolon is a syntax error, and it must not have run: the
    // three rows are still there.
    EXPECT_TRUE(Answer(u"SELECT 1; DELETE FROM tblMain"_s).startsWith(u"syntax"_s));
    EXPECT_EQ(m_connection.QueryValue(u"SELECT COUNT(*) FROM tblMain"_s), 3);
}

TEST_F(Dialect, ReadsTheClockOncePerStatement) {
    // With the clock fixed at 14:07, the parts of the row can be compared exactly. NOW works
    // without brackets, and Now() - Date() is the part of the day that has passed, about 0.59,
    // hence below 1.
    const Values::ClockForTests clock(Values::MakeDate(2024, 3, 6, 14, 7));
    Expect({{u"SELECT NOW, Date(), Time() & '', Now() - Date() < 1",
             u"Expr1000:7|Expr1001:7|Expr1002:202|Expr1003:11\n06.03.2024 "
             u"14:07:00|06.03.2024|14:07:00|True"}});
}
