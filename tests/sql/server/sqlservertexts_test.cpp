/*
 * Checks the dialect object for SQL Server: the driver string built from a login, the error text
 * of a failed opening, the query that describes a result with the reading of its answer, and the
 * outline that Jet's parser has to accept. Apart from the closed port, which goes through a real
 * Connection, the cases hand made-up input straight to SqlServerTexts(), so no server has to run.
 */
#include "sql/server/sqlservertexts.h"

#include "data/connection.h"
#include "data/jet/parser.h"
#include "data/odbc/link/servererrors.h"
#include "util/values/value.h"
#include "util/values_print.h"

#include <QFile>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Joins the error's text with its SQL, so that the search for the password covers both. If the
// opening succeeds, the result is empty and the startsWith check fails.
QString OpeningError(const QString& connectionString, const QString& password) {
    try {
        Connection().OpenServer(connectionString, password, SqlServerTexts());
    } catch (const DbError& error) {
        return error.Text() + error.Sql();
    }
    return {};
}

TEST(SqlServerTexts, EachValueOfTheLoginStaysOneValue) {
    const auto driverString = SqlServerTexts().driverString;
    // The server text "tcp:clinic, 1444" is split into Server and Port and loses its prefix. The
    // semicolon in the password stays inside the braces around the value, so no second Database
    // setting comes of it.
    EXPECT_EQ(driverString({u"tcp:clinic, 1444"_s, u"База"_s, u"sa"_s, u"a;Database=x}"_s}),
              u"Driver={FreeTDS};Server={clinic};Port={1444};Database={База};TDS_Version={7.4};"
              u"ClientCharset={UTF-8};Encryption={require};UID={sa};PWD={a;Database=x}};"_s);
    // The leading dot becomes localhost. Without a port and a database their settings are left
    // out, which is why TDS_Version follows Server at once.
    const QString local = driverString({.server = u".\\EXPRESS"_s, .requiresEncryption = false});
    EXPECT_TRUE(local.contains(u"Server={localhost\\EXPRESS};TDS_Version"));
    EXPECT_TRUE(local.contains(u"Encryption={request};"));
    // Here "};" would close the PWD value in the middle of the password and begin a DumpFile
    // setting, so the login is refused.
    EXPECT_THROW(driverString({.server = u"clinic"_s, .password = u"a};DumpFile={x"_s}), DbError);
}

TEST(SqlServerTexts, AClosedPortGivesTheReasonAndTheTypedStringStaysOutOfTheDriver) {
    // The path must not exist before the test, or the last check fails whatever reaches the
    // driver.
    const QString dump = qEnvironmentVariable("HOME") + u"/dump"_s;
    const QString error =
        OpeningError(u"Server=127.0.0.1,1;User ID=sa;DumpFile="_s + dump, u"Тайна7"_s);
    EXPECT_TRUE(error.startsWith(u"Не удалось подключиться к серверу '127.0.0.1,1'."))
        << error.toStdString();
    EXPECT_FALSE(error.contains(u"Тайна7"));
    EXPECT_FALSE(QFile::exists(dump));
}

TEST(SqlServerTexts, ADescriptionDropsHiddenColumnsAndCountsCharacters) {
    const QVariant null = Values::Null();
    const OdbcResult answer{
        .columns = {{u"is_hidden"_s},
                    {u"name"_s},
                    {u"system_type_name"_s},
                    {u"max_length"_s},
                    {u"source_table"_s},
                    {u"source_column"_s}},
        .rows = {{false, u"Doctor"_s, u"nvarchar(50)"_s, 100, u"tblDoctors"_s, u"Name"_s},
                 {false, null, u"nvarchar(max)"_s, -1, null, null},
                 {true, u"ID"_s, u"int"_s, 4, u"tblDoctors"_s, u"ID"_s}}};
    // The lengths arrive in bytes: nvarchar takes two for a character, so 100 is told as 50, while
    // -1 for max stays. The nulls come out as empty texts.
    QStringList told;
    for (const ServerColumn& column : SqlServerTexts().readDescription(answer))
        told << column.name << column.type << QString::number(column.length) << column.field;
    EXPECT_EQ(told.join(u'|'), u"Doctor|nvarchar|50|Name||nvarchar|-1|"_s);
    // The statement travels as a literal inside another one, so its quotes are doubled.
    EXPECT_TRUE(SqlServerTexts().describe(u"SELECT 'a'"_s).contains(u"N'SELECT ''a'''"));
}

TEST(SqlServerTexts, ADescriptionOfABrokenQueryIsAFailure) {
    const OdbcResult answer{.columns = {{u"error_number"_s}, {u"error_message"_s}},
                            .rows = {{207, u"Invalid column name 'Gone'."_s},
                                     {11501, u"The batch could not be analyzed."_s}}};
    try {
        SqlServerTexts().readDescription(answer);
        ADD_FAILURE();
    } catch (const OdbcFailure& failure) {
        // 'Gone' stands in the first row alone, so this row's message has to survive the general
        // one behind it.
        const DbError error = StatementError(failure, SqlServerTexts());
        EXPECT_EQ(error.kind(), DbError::Kind::NoField);
        EXPECT_TRUE(error.Text().contains(u"'Gone'"));
    }
}

TEST(SqlServerTexts, ABackslashAtTheEndOfALineIsNoContinuation) {
    // T-SQL drops a backslash together with the line break behind it inside a literal. The text is
    // therefore cut between the two, and the leading NVARCHAR(MAX) keeps the joined parts from
    // being cut at the length limit of shorter types.
    EXPECT_EQ(SqlServerTexts().translate(u"UPDATE t SET a = 'D:\\Снимки\\\r\nb'"_s, {}),
              u"UPDATE t SET a = (CONVERT(NVARCHAR(MAX), '') + N'D:\\Снимки\\' + '\r\nb')"_s);
}

// A view that can't be parsed has no keys, so its grid would be read-only.
TEST(SqlServerTexts, TheOutlineOfATranslatedViewParses) {
    const ServerTexts& texts = SqlServerTexts();
    for (const QString& item : {
             u"IIf(Paid = True, 'да', IIf(IsNull(Price), 'нет', 'END'))"_s,
             u"Switch(Price > 1, 1, True, 2) + CInt(Price)"_s,
             u"Format(Seen, 'yyyy') & Mid(BirthDate, 2) & Int((Now() - Seen) / 365)"_s,
             u"(SELECT TOP 1 CStr(Price) FROM tblB WHERE Seen > #2024-03-05# ORDER BY ID)"_s,
         }) {
        const QString sent = texts.translate(u"SELECT ID, %1 AS X FROM tblA"_s.arg(item), {});
        EXPECT_NO_THROW(Jet::Parse(Jet::Tokens(texts.outline(sent)))) << sent.toStdString();
    }
    // The owner goes in front of tables and columns, and so does the N of a literal, but a call
    // such as dbo.Own(b) keeps its owner.
    EXPECT_EQ(texts.outline(u"SELECT dbo.t.a, N'я', dbo.Own(b) FROM [dbo].[t]"_s),
              u"SELECT t.a, 'я', dbo.Own(b) FROM [t]"_s);
}

}  // namespace
