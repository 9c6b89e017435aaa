/*
 * Runs a list of queries against a small database file and compares answers and translations with
 * those stored in the list. ReadLine turns a line into a Query, Answer runs it in a transaction
 * that is rolled back, and SentText shows its SQL Server form. With a server given, a second test
 * sends it the same queries, plus the filters from AllFilters, and compares its answers with the
 * file's. Since all queries share the same rows, none may leave a change behind.
 */
#include "data/connection.h"
#include "data/dbfile.h"
#include "data/jet/parser.h"
#include "data/recordset.h"
#include "sql/filters/filtercondition.h"
#include "sql/filters/filteroperator.h"
#include "sql/server/outline.h"
#include "sql/server/sqlservertexts.h"
#include "util/values/value.h"

#include <QFile>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// IDs are handed out in this order, so the visits are 1 to 4 and DoctorID 1 means Орлов. The
// stored answers depend on these rows. The last visit leaves most fields Null but has an empty
// Patient, which keeps the two apart.
constexpr QStringView rows[] = {
    u"CREATE TABLE Doctors (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Name TEXT(50))",
    u"CREATE TABLE Visits (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, DoctorID INTEGER, "
    u"Patient TEXT(50), Qty INTEGER, Price CURRENCY, Weight DOUBLE, Seen DATETIME, "
    u"Paid YESNO NOT NULL DEFAULT 0, Notes LONGTEXT)",
    u"INSERT INTO Doctors (Name) VALUES ('Орлов')",
    u"INSERT INTO Doctors (Name) VALUES ('Ёлкина')",
    u"INSERT INTO Visits (DoctorID, Patient, Qty, Price, Weight, Seen, Paid, Notes) "
    u"VALUES (1, 'Юрьева Анна', 3, 1200.5, 0.125, #2025-03-05#, True, '1 000,5 руб.')",
    u"INSERT INTO Visits (DoctorID, Patient, Qty, Price, Weight, Seen, Paid, Notes) "
    u"VALUES (2, 'ёжиков', 2, 10, 2.5, #2024-12-31 14:30:00#, False, 'Да')",
    u"INSERT INTO Visits (DoctorID, Patient, Qty, Price, Weight, Seen, Paid, Notes) "
    u"VALUES (1, 'Иванов', -7, -0.125, -1.015, #1960-02-29 08:05:09#, True, '5.3.2025')",
    u"INSERT INTO Visits (Patient, Notes) VALUES ('', '-2,5')",
};

// Must name the tables created above: SentText looks up types only in these, and the server test
// drops them.
constexpr QStringView tables[] = {u"Visits", u"Doctors"};

/// A line of the list: a whole statement, or a part of one that reads or changes the visits.
struct Query {
    QString before;
    QString part;
    QString behind;
    QString update = {};  ///< Runs before the query, and is undone.

    QString Sql() const { return before + part + behind; }
};

// Returns 0 for an unknown field. The table name goes into the SQL unquoted, and the columns are
// described anew on each call.
int TypeIn(Connection& connection, const QString& table, const QString& field) {
    for (const Jet::ResultColumn& column :
         connection.Describe(u"SELECT * FROM %1"_s.arg(table)).columns) {
        if (column.name.compare(field, Qt::CaseInsensitive) == 0)
            return column.type;
    }
    return 0;
}

// The first word decides the kind of line; a line without a known word is a formula computed for
// all visits. The file is needed only for the type of a filtered field.
Query ReadLine(const QString& line, Connection& file) {
    const auto behind = [&](QStringView word) { return line.sliced(word.size() + 1); };
    const QString visits = u"SELECT ID FROM Visits WHERE "_s;
    if (line.startsWith(u"SELECT "))
        return {{}, line, {}};
    if (line.startsWith(u"WHERE "))
        return {visits, behind(u"WHERE"), u" ORDER BY ID"_s};
    // SET Qty = 5 runs as an update, then Qty is read back. The column is the second word, so a
    // space must follow it, and only the first column set is shown.
    if (line.startsWith(u"SET "))
        return {u"SELECT "_s, line.section(u' ', 1, 1), u" AS x FROM Visits ORDER BY ID"_s,
                u"UPDATE Visits "_s + line};
    // The parts stand in double quotes, as in FILTER Seen "=" "2024" "d MMMM yyyy". Splitting at
    // the quotes puts the operator at 1, the value at 3, the format at 5 and the mask at 7; those
    // left out are empty. A value can therefore hold no double quote.
    if (line.startsWith(u"FILTER ")) {
        const QString name = line.section(u' ', 1, 1);
        const FilterField field{.name = name,
                                .type = TypeIn(file, u"Visits"_s, name),
                                .format = line.section(u'"', 5, 5),
                                .mask = line.section(u'"', 7, 7),
                                .columns = {name}};
        return {visits,
                FilterCondition(field, line.section(u'"', 1, 1), line.section(u'"', 3, 3),
                                {.splitAlternatives = true}),
                u" ORDER BY ID"_s};
    }
    return {u"SELECT "_s, line, u" AS x FROM Visits ORDER BY ID"_s};
}

QString ToShownText(const QVariant& value) {
    return Values::IsNull(value) ? u"Null"_s : Values::ToText(value);
}

/// Returns the rows, or the reason why there are none.
QString Answer(Connection& connection, const Query& query) {
    try {
        connection.Begin();
        // Undoes the update even when the query throws. The recordset is declared later, so it is
        // gone before the rollback.
        const auto undo = qScopeGuard([&] { connection.Rollback(); });
        if (!query.update.isEmpty())
            connection.Execute(query.update);
        Recordset found;
        found.Open(query.Sql(), connection, Recordset::Static, Recordset::ReadOnlyLock);
        QStringList lines;
        for (; !found.Eof(); found.MoveNext()) {
            QStringList values;
            for (int i = 0; i < found.FieldCount(); ++i)
                values += ToShownText(found.Fields(i).Value());
            lines += values.join(u"; ");
        }
        // Two rows of two fields read as "1; Орлов | 2; Ёлкина"; no rows give an empty text.
        return lines.join(u" | ");
    } catch (const DbError& error) {
        return u"error: "_s + error.Text();
    }
}

/// Every field with each of its operators and with what people type, fitting or not.
QStringList AllFilters(Connection& file) {
    // The text starts with a bar, so the first value is the empty one.
    const QStringList values =
        u"|а|ИВАНОВ|ёж|анна |о_а|%а*|5|-2,5|1 200,5|1.015|0|Да|нет|5.3.2025|"
        u"05.03|12.2024|2024|сегодня|прошлый год|14:30|> 2|2;3|'|100%"_s.split(u'|');
    QStringList lines;
    for (const Jet::ResultColumn& column : file.Describe(u"SELECT * FROM Visits"_s).columns) {
        const bool isText = Ado::IsText(column.type);
        for (const QString& op : FilterOperator::WordsFor(column.type)) {
            for (const QString& value : values) {
                // Where punctuation stands among the letters is the collation's own matter.
                if (isText && (op == u"<" || op == u">") && !value.isEmpty() &&
                    !value[0].isLetterOrNumber())
                    continue;
                // Filling all three places in one call keeps a % in a value, as in 100%, from
                // being taken for a placeholder.
                const QString filter = u"FILTER %1 \"%2\" \"%3\""_s.arg(column.name, op, value);
                lines += filter;
                // Dates are tried a second time with a display format, which ReadLine finds as the
                // third quoted part.
                if (Ado::IsDate(column.type))
                    lines += filter + u" \"d MMMM yyyy\""_s;
            }
        }
    }
    return lines;
}

/// The queries of `answers.txt`, each with what a file answers and with the text for SQL Server.
struct SameAnswers : testing::Test {
    SameAnswers() {
        const QString path = folder.filePath(u"visits.ldb"_s);
        DbFile::Create(path);
        file.Open(path);
        for (const QStringView sql : rows)
            file.Execute(sql.toString());
        QFile stored(listPath);
        EXPECT_TRUE(stored.open(QFile::ReadOnly));
        list = QString::fromUtf8(stored.readAll());
    }

    /// Returns the text without what is the same in all lines of a kind.
    QString SentText(const Query& query) {
        // Any other name, such as an alias, has type 0 and is not looked up in the file.
        const auto typeOf = [&](const QString& table, const QString& field) {
            const bool isKnown = std::ranges::count(tables, QStringView(table)) > 0;
            return isKnown ? TypeIn(file, table, field) : 0;
        };
        const auto translated = [&](const QString& sql) {
            const QString sent = SqlServerTexts().translate(sql, typeOf);
            EXPECT_EQ(SqlServerTexts().translate(sent, typeOf), sent) << "second pass";
            return sent;
        };
        // For a change only the UPDATE is shown, without the start that such lines share; the
        // SELECT that reads the result back is not translated here.
        if (!query.update.isEmpty())
            return translated(query.update).sliced(QStringView(u"UPDATE Visits ").size());
        const QString sent = translated(query.Sql());
        // A view with such a formula must stay readable, or its rows could not be edited any more.
        EXPECT_NO_THROW(Jet::Parse(Jet::Tokens(OutlineAsJet(sent)))) << sent.toStdString();
        // If the translation touched the frame, the whole text is listed. Otherwise only the part
        // remains: WHERE Paid gives "Paid <> 0".
        if (!sent.startsWith(query.before) || !sent.endsWith(query.behind))
            return sent;
        return sent.sliced(query.before.size()).chopped(query.behind.size());
    }

    const QString listPath = QStringLiteral(TESTS_FOLDER "/sql/server/answers.txt");
    // Declared before the connection, so that the folder is deleted after the file in it is
    // closed.
    QTemporaryDir folder;
    Connection file;
    QString list;
};

}  // namespace

/// With ACCEPT_ANSWERS set, it writes the answers into the list instead of only comparing them.
TEST_F(SameAnswers, AFileAnswersAsListedAndTheServerGetsTheListedText) {
    QString now;
    for (const QString& line : list.split(u'\n')) {
        // Old answers are dropped and made anew below their query. Other lines, comments and "  !"
        // marks among them, are copied.
        if (line.startsWith(u"  =") || line.startsWith(u"  >"))
            continue;
        now += line + u'\n';
        if (line.isEmpty() || line.startsWith(u'#') || line.startsWith(u' '))
            continue;
        const Query query = ReadLine(line, file);
        now += u"  = %1\n  > %2\n"_s.arg(Answer(file, query), SentText(query));
    }
    // Splitting "a\n" gives "a" and "", and each gets a line end, one more than the list had.
    now.chop(1);
    // Compared before writing, so a run that accepts new answers still reports them as a
    // difference.
    EXPECT_EQ(now.toStdString(), list.toStdString());
    if (QFile stored(listPath);
        qEnvironmentVariableIsSet("ACCEPT_ANSWERS") && stored.open(QFile::WriteOnly))
        stored.write(now.toUtf8());
}

/// Runs on a server when COMPARE_SERVER names an empty database there, as in "Data Source=host;
/// Initial Catalog=test;User ID=sa", and COMPARE_PASSWORD holds the password.
TEST_F(SameAnswers, SqlServerAnswersLikeAFile) {
    const QString address = qEnvironmentVariable("COMPARE_SERVER");
    if (address.isEmpty())
        GTEST_SKIP() << "COMPARE_SERVER names no server";
    Connection server;
    server.OpenServer(address, qEnvironmentVariable("COMPARE_PASSWORD"), SqlServerTexts());
    // Fails when the database has such a table, so that only our own are dropped.
    for (const QStringView sql : rows)
        server.Execute(sql.toString());
    const auto clean = qScopeGuard([&] {
        for (const QStringView table : tables)
            server.ExecuteAsWritten(u"DROP TABLE %1"_s.arg(table));
    });

    QString differences;
    const QStringList lines = list.split(u'\n') + AllFilters(file);
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QString& line = lines[i];
        const bool isQuery = !line.isEmpty() && !line.startsWith(u'#') && !line.startsWith(u' ');
        // A query's line is followed by "  =" and "  >", so a "  !" comes third and exempts the
        // query from the comparison. Past the end of the list value() gives an empty text.
        if (!isQuery || lines.value(i + 3).startsWith(u"  !"))
            continue;
        const Query query = ReadLine(line, file);
        // The file is asked again instead of trusting the stored answer, since the generated
        // filters have none. Differences are collected, so that one run shows them all.
        if (const QString answer = Answer(server, query); answer != Answer(file, query))
            differences += u"%1\n  = %2\n  ~ %3\n  > %4\n"_s.arg(line, Answer(file, query), answer,
                                                                 SentText(query));
    }
    EXPECT_TRUE(differences.isEmpty()) << differences.toStdString();
}
