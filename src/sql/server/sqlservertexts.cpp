/*
 * Supplies what a connection needs to talk to SQL Server: the driver string, the session settings,
 * the translation of statements, catalogue queries, transactions and locks, and the sorting of
 * errors. `SqlServerTexts` gathers all of it in one constant table of fixed texts and functions. A
 * query is described in two steps: `Describe` writes the question, and `ReadDescription` turns the
 * answer into columns or throws the errors found in it. The short type names that it returns are
 * spelled like the keys of `types`.
 */
#include "sql/server/sqlservertexts.h"

#include "sql/server/meaning.h"
#include "sql/server/outline.h"
#include "sql/server/sending.h"
#include "sql/server/sqlserverchanges.h"
#include "sql/server/translation.h"
#include "util/values/adotype.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The driver ends a value at "};" and knows no way to escape that.
QString DriverSetting(QStringView key, const QString& value) {
    // This is checked before anything is joined, because the rest of such a value would be read as
    // further settings.
    if (value.contains(u"};") || value.contains(QChar(0)))
        throw DbError(
            DbError::Kind::Other,
            u"Пароль и параметры подключения не могут содержать сочетание знаков «};»."_s);
    return u"%1={%2};"_s.arg(key, value);
}

// Accepts "host", "host,port" and "host\instance", with or without "tcp:". For example,
// "tcp:SRV\X,1500" gives the server SRV and the port 1500, while "SRV\X" gives the server SRV\X
// and no port.
QString DriverString(const ServerLogin& login) {
    QString host = login.server.section(u',', 0, 0).trimmed();
    const QString port = login.server.section(u',', 1).trimmed();
    if (host.startsWith(u"tcp:", Qt::CaseInsensitive))
        host.remove(0, 4);
    // With a port the instance needs no looking up.
    const QString instance = port.isEmpty() ? host.section(u'\\', 1) : QString();
    // The instance has to be read before this line, which cuts it off the host.
    host = host.section(u'\\', 0, 0);
    if (host.isEmpty())
        throw DbError(DbError::Kind::Other, u"Не указано имя сервера."_s);
    // These are the SQL Server notations for the own computer, and the driver needs a host name
    // instead. Since the instance is already split off, ".\X" becomes "localhost\X".
    if (host == u"." || host.compare(u"(local)", Qt::CaseInsensitive) == 0)
        host = u"localhost"_s;

    QString text = DriverSetting(u"Driver", u"FreeTDS"_s);
    // The driver looks up the port of a named instance itself, so a port is written only when
    // there is no instance. 1433 is the standard port of the server.
    if (instance.isEmpty())
        text += DriverSetting(u"Server", host) +
                DriverSetting(u"Port", port.isEmpty() ? u"1433"_s : port);
    else
        text += DriverSetting(u"Server", host + u'\\' + instance);
    // Without this setting the server opens the default database of the login.
    if (!login.database.isEmpty())
        text += DriverSetting(u"Database", login.database);
    // With "require" the connection fails if the server cannot encrypt, whereas "request" goes on
    // without encryption in that case.
    return text + DriverSetting(u"TDS_Version", u"7.4"_s) +
           DriverSetting(u"ClientCharset", u"UTF-8"_s) +
           DriverSetting(u"Encryption", login.requiresEncryption ? u"require"_s : u"request"_s) +
           DriverSetting(u"UID", login.user) + DriverSetting(u"PWD", login.password);
}

/// The function reads its pattern from left to right, in any letter case. "mm" is the minute when
/// the last part before it was the hour, and the month otherwise.
constexpr QStringView formatFunction =
    uR"(
CREATE FUNCTION dbo.Format (@date DATETIME, @format NVARCHAR(50) = N'yyyy-MM-dd')
RETURNS NVARCHAR(50)
AS
BEGIN
    IF @date IS NULL RETURN NULL;
    DECLARE @iso NVARCHAR(19) = CONVERT(NVARCHAR(19), @date, 120);
    DECLARE @result NVARCHAR(100) = N'';
    DECLARE @at INT = 1;
    DECLARE @afterHours INT = 0;
    DECLARE @pair NVARCHAR(2);
    DECLARE @place INT;
    WHILE @at <= DATALENGTH(@format) / 2
    BEGIN
        SET @pair = LOWER(SUBSTRING(@format, @at, 2));
        SET @place = CASE
            WHEN LOWER(SUBSTRING(@format, @at, 4)) = N'yyyy' THEN 1
            WHEN @pair = N'yy' THEN 3
            WHEN @pair = N'mm' AND @afterHours = 0 THEN 6
            WHEN @pair = N'dd' THEN 9
            WHEN @pair = N'hh' THEN 12
            WHEN @pair IN (N'mm', N'nn') THEN 15
            WHEN @pair = N'ss' THEN 18
            ELSE 0 END;
        IF @place = 0
        BEGIN
            SET @result = @result + SUBSTRING(@format, @at, 1);
            SET @at = @at + 1;
        END
        ELSE
        BEGIN
            SET @result = @result + SUBSTRING(@iso, @place, 2);
            SET @at = @at + 2;
            SET @afterHours = CASE WHEN @place = 12 THEN 1 ELSE 0 END;
        END;
    END;
    RETURN LEFT(@result, 50);
END)";

QString Translate(const QString& sql, const ServerTexts::FieldTypes& typeOf) {
    // The order is fixed: `KeepMeaningOnServer` gets the statement as the program wrote it, and
    // `ToServerStatement` comes last because it expects a translated one. The first two steps both
    // need the field types.
    return ToServerStatement(TranslateSqlToSqlServer(KeepMeaningOnServer(sql, typeOf), typeOf));
}

/// Unlike the procedure of the same name, this function returns the errors of a broken query as
/// rows. Nothing is raised that could end an open transaction. The 1 asks for the base columns.
QString Describe(const QString& select) {
    // The query travels as a text literal and is only analysed, not run. The NULL says that it has
    // no parameters, and the sorting keeps the columns in the order of the select list.
    return u"SELECT is_hidden, name, system_type_name, max_length, source_table, source_column, "
           u"error_number, error_message FROM sys.dm_exec_describe_first_result_set(%1, NULL, 1) "
           u"ORDER BY column_ordinal"_s.arg(UnicodeLiteral(select));
}

// Every row of the answer is read before anything is thrown, so that the failure carries all
// errors and not just the first.
std::vector<ServerColumn> ReadDescription(const OdbcResult& answer) {
    std::vector<ServerColumn> columns;
    OdbcFailure failure;
    for (const OdbcRow& row : answer.rows) {
        // Values are found by column name, so the order of the select list in `Describe` is free.
        // A missing column gives an empty QVariant, which reads as 0, false or an empty text.
        const auto value = [&](QStringView name) {
            const auto found = std::ranges::find(answer.columns, name, &OdbcColumn::name);
            return found == answer.columns.end() ? QVariant() : row[found - answer.columns.begin()];
        };
        // A sound column has NULL here, which reads as 0. The state 42000 is the same for all
        // records, and `KindOf` goes by the number alone. An erroneous row may also be added to
        // the columns, but these are dropped when the failure is thrown.
        if (const int number = value(u"error_number").toInt())
            failure.records.push_back({u"42000"_s, number, value(u"error_message").toString()});
        // Browse mode adds the keys that the query does not show.
        if (value(u"is_hidden").toBool())
            continue;
        // The length is cut off to get the bare type: "nvarchar(50)" becomes "nvarchar" and
        // "decimal(10,2)" becomes "decimal".
        const QString type = value(u"system_type_name").toString().section(u'(', 0, 0);
        const int bytes = value(u"max_length").toInt();
        // The server counts bytes, and the wide types take two for each character, so nvarchar(50)
        // arrives as 100 and is stored as 50. For nvarchar(max) the server gives -1, which must
        // not be halved.
        const bool isWide = type == u"nvarchar" || type == u"nchar";
        columns.push_back({.name = value(u"name").toString(),
                           .type = type,
                           .length = isWide && bytes > 0 ? bytes / 2 : bytes,
                           .table = value(u"source_table").toString(),
                           .field = value(u"source_column").toString()});
    }
    if (!failure.records.empty())
        throw failure;
    return columns;
}

/// A counter that has been used goes on after its new seed. An unused one would give the seed
/// itself, and is left alone.
QString RestartCounter(const QString& table) {
    // A closing bracket within the name is doubled, so that a]b becomes [a]]b]. The same bracketed
    // form then serves as identifier and, as a literal, as argument of OBJECT_ID and DBCC.
    const QString name = u'[' + QString(table).replace(u']', u"]]"_s) + u']';
    // The table must be empty, or the restarted counter could give out keys that are still in use.
    // After a reseed to 0, a used counter with a step of 1 gives 1 to the next row.
    return u"IF NOT EXISTS (SELECT 1 FROM %1) AND EXISTS (SELECT 1 FROM sys.identity_columns "
           u"WHERE object_id = OBJECT_ID(%2) AND last_value IS NOT NULL) "
           u"DBCC CHECKIDENT (%2, RESEED, 0) WITH NO_INFOMSGS"_s.arg(name, UnicodeLiteral(name));
}

DbError::Kind KindOf(const OdbcFailure::Record& error) {
    using enum DbError::Kind;
    // The search returns the first match, so a number should stand here only once. Several numbers
    // may share a kind, as 2601, 2627 and 1505 do.
    static constexpr std::pair<int, DbError::Kind> kinds[] = {
        {208, NoTable},   {3701, NoTable},   {3705, NoTable},   {4902, NoTable},   {207, NoField},
        {4104, NoField},  {8158, NoField},   {8159, NoField},   {102, Syntax},     {156, Syntax},
        {5074, Syntax},   {2601, Duplicate}, {2627, Duplicate}, {1505, Duplicate}, {1205, Locked},
        {1222, Locked},   {3101, Locked},    {241, Mismatch},   {242, Mismatch},   {245, Mismatch},
        {8114, Mismatch}, {2628, TooLong},   {8152, TooLong},   {515, Required},   {3906, ReadOnly},
    };
    const auto found =
        std::ranges::find(kinds, error.number, &std::pair<int, DbError::Kind>::first);
    // A number that is not in the table is no failure of the lookup but gives `Other`.
    return found == std::end(kinds) ? Other : found->second;
}

// `KindOf` returns `Other` for each of these numbers, so a refused login can be told from other
// errors only by this test.
bool IsLoginRefused(const OdbcFailure::Record& error) {
    static constexpr int numbers[] = {4060, 18452, 18456, 18470, 18486, 18487, 18488};
    return std::ranges::count(numbers, error.number) > 0;
}

}  // namespace

// The opening texts take a shared lock on "Orlanda" for the session, and `isOnlySession` asks
// whether an exclusive one could be had, which is so only while no other session holds its share.
// Both must name the same resource. `begin` takes a second lock that belongs to the transaction,
// so commit and rollback free it. It waits no longer than the LOCK_TIMEOUT of 5000 milliseconds,
// and then answers 0 instead of 1, with the transaction still open.
const ServerTexts& SqlServerTexts() {
    // The table is built at the first call and lives until the program ends, so references to it
    // stay valid. CREATE FUNCTION must be the first statement of its batch, hence the detour
    // through sp_executesql after the IF. `identity` and `changedRows` read @@ROWCOUNT, which the
    // next statement overwrites, so they must directly follow the write. `releaseSavepoint` is
    // empty because Transact-SQL has no such statement. `writeCommit` keeps one row for each
    // program, so `findCommit` finds only the number written last. XACT_STATE() is -1 in a
    // transaction that can only be rolled back, which `transactionIsAlive` reports as 0.
    static const ServerTexts texts{
        .driverString = DriverString,
        .opening = {u"SET LANGUAGE us_english"_s, u"SET DATEFORMAT ymd"_s,
                    u"SET LOCK_TIMEOUT 5000"_s, u"SET TEXTSIZE 2147483647"_s,
                    // Filtered indexes and "names" need these, whatever the server's defaults are.
                    u"SET QUOTED_IDENTIFIER ON; SET ANSI_NULLS ON; SET ANSI_NULL_DFLT_ON ON; "
                    u"SET ANSI_PADDING ON; SET ANSI_WARNINGS ON; SET ARITHABORT ON; "
                    u"SET CONCAT_NULL_YIELDS_NULL ON; SET NUMERIC_ROUNDABORT OFF"_s,
                    u"SET NOCOUNT OFF; SET XACT_ABORT OFF; SET IMPLICIT_TRANSACTIONS OFF"_s,
                    u"EXEC sys.sp_getapplock @Resource = N'Orlanda', @LockMode = 'Shared', "
                    u"@LockOwner = 'Session'"_s},
        // A restore signs in to "master", which is not ours to add to.
        .provisions = {u"IF DB_NAME() <> N'master' AND OBJECT_ID(N'dbo.Format') IS NULL "
                       u"EXEC sys.sp_executesql %1"_s.arg(
                           UnicodeLiteral(formatFunction.trimmed().toString())),
                       // Whoever changes records writes here, whatever rights he has elsewhere.
                       u"IF DB_NAME() <> N'master' AND OBJECT_ID(N'dbo.MSysCommits') IS NULL "
                       u"BEGIN CREATE TABLE dbo.MSysCommits (Program BIGINT NOT NULL PRIMARY KEY, "
                       u"Number BIGINT NOT NULL, Written DATETIME NOT NULL); "
                       u"GRANT SELECT, INSERT, UPDATE, DELETE ON dbo.MSysCommits TO public END"_s,
                       // Programs that have ended leave their rows behind.
                       u"IF OBJECT_ID(N'dbo.MSysCommits') IS NOT NULL "
                       u"DELETE FROM dbo.MSysCommits WITH (READPAST) "
                       u"WHERE Written < DATEADD(month, -3, GETDATE())"_s},

        .translate = Translate,
        .isSingleSelect = IsSingleSelect,
        .isSingleWrite = IsSingleWrite,
        .outline = OutlineAsJet,
        .describe = Describe,
        .readDescription = ReadDescription,
        .types = {{u"bit", Ado::Boolean},
                  {u"tinyint", Ado::SmallInt},
                  {u"smallint", Ado::SmallInt},
                  {u"int", Ado::Integer},
                  {u"bigint", Ado::BigInt},
                  {u"real", Ado::Single},
                  {u"float", Ado::Double},
                  {u"money", Ado::Currency},
                  {u"smallmoney", Ado::Currency},
                  {u"decimal", Ado::Numeric},
                  {u"numeric", Ado::Numeric},
                  {u"date", Ado::Date},
                  {u"datetime", Ado::Date},
                  {u"datetime2", Ado::Date},
                  {u"smalldatetime", Ado::Date},
                  {u"char", Ado::VarChar},
                  {u"varchar", Ado::VarChar},
                  {u"nchar", Ado::VarWChar},
                  {u"nvarchar", Ado::VarWChar},
                  {u"text", Ado::LongVarWChar},
                  {u"ntext", Ado::LongVarWChar},
                  {u"binary", Ado::LongVarBinary},
                  {u"varbinary", Ado::LongVarBinary},
                  {u"timestamp", Ado::LongVarBinary},
                  {u"image", Ado::LongVarBinary}},
        .identity = u"SELECT CONVERT(BIGINT, SCOPE_IDENTITY()), @@ROWCOUNT"_s,
        // The driver would tell the rows of a trigger's last statement.
        .changedRows = u"SELECT @@ROWCOUNT"_s,
        .allowOwnKeys = u"SET IDENTITY_INSERT %1 ON"_s,
        .forbidOwnKeys = u"SET IDENTITY_INSERT %1 OFF"_s,
        .byteLength = u"DATALENGTH(%1)"_s,

        .isOnlySession = u"SELECT APPLOCK_TEST('public', N'Orlanda', 'Exclusive', 'Session')"_s,
        .restore = u"RESTORE DATABASE"_s,
        .lockTable = u"SELECT TOP 1 1 FROM %1 WITH (TABLOCKX, HOLDLOCK)"_s,
        .truncateTable = u"TRUNCATE TABLE %1"_s,
        .restartCounter = RestartCounter,

        .begin =
            u"BEGIN TRANSACTION; DECLARE @answer INT; EXEC @answer = sys.sp_getapplock "
            u"@Resource = N'Orlanda.Write', @LockMode = 'Exclusive', "
            u"@LockOwner = 'Transaction'; SELECT CASE WHEN @answer >= 0 THEN 1 ELSE 0 END"_s,
        .commit = u"COMMIT TRANSACTION"_s,
        .rollback = u"IF @@TRANCOUNT > 0 ROLLBACK TRANSACTION"_s,
        .savepoint = u"SAVE TRANSACTION %1"_s,
        .releaseSavepoint = {},
        .rollbackToSavepoint = u"ROLLBACK TRANSACTION %1"_s,
        .writeCommit =
            u"UPDATE dbo.MSysCommits SET Number = %2, Written = GETDATE() WHERE Program = %1; "
            u"IF @@ROWCOUNT = 0 INSERT INTO dbo.MSysCommits (Program, Number, Written) "
            u"VALUES (%1, %2, GETDATE())"_s,
        .findCommit = u"SELECT COUNT(*) FROM dbo.MSysCommits WHERE Program = %1 AND Number = %2"_s,
        .transactionIsAlive =
            u"SELECT CASE WHEN @@TRANCOUNT > 0 AND XACT_STATE() = 1 THEN 1 ELSE 0 END"_s,

        .objects =
            u"SELECT name, CASE WHEN type = 'V' THEN 1 ELSE 0 END, "
            u"CONVERT(VARCHAR(23), modify_date, 121) FROM sys.objects "
            u"WHERE type IN ('U', 'V') AND is_ms_shipped = 0 AND name NOT IN ('sysdiagrams', "
            u"'MSysCommits') "
            u"AND schema_id IN (SCHEMA_ID(), SCHEMA_ID('dbo'))"_s,
        .columns =
            u"SELECT c.name, TYPE_NAME(c.system_type_id), "
            u"CASE WHEN c.max_length > 0 AND TYPE_NAME(c.system_type_id) IN "
            u"('nchar', 'nvarchar') THEN c.max_length / 2 ELSE c.max_length END, "
            u"c.is_identity, c.is_nullable, OBJECT_DEFINITION(c.default_object_id) "
            u"FROM sys.columns AS c WHERE c.object_id = OBJECT_ID(QUOTENAME(?)) "
            u"ORDER BY c.column_id"_s,
        .indexes =
            u"SELECT i.name, i.is_unique, i.is_primary_key, "
            u"COL_NAME(k.object_id, k.column_id) FROM sys.indexes AS i "
            u"INNER JOIN sys.index_columns AS k "
            u"ON k.object_id = i.object_id AND k.index_id = i.index_id "
            u"WHERE i.object_id = OBJECT_ID(QUOTENAME(?)) AND i.is_hypothetical = 0 "
            u"AND k.key_ordinal > 0 ORDER BY i.index_id, k.key_ordinal"_s,
        .viewDefinition = u"SELECT OBJECT_DEFINITION(OBJECT_ID(QUOTENAME(?)))"_s,
        .changes = SqlServerChangeTexts(),

        .kindOf = KindOf,
        .isLoginRefused = IsLoginRefused,
    };
    return texts;
}
