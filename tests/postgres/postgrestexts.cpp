/*
 * Supplies the PostgreSQL side of a server backend as one table of SQL texts and functions. Some
 * entries are templates with `%1` places or `?` parameters, others are functions that build a
 * statement or interpret what the ODBC driver returns. Statements in the Jet dialect pass through
 * `TranslateToPostgres`, and names in the built statements through `StandardName`. Several entries
 * depend on each other: the locks and transaction numbers taken by one text are what another text
 * asks about.
 */
#include "postgres/postgrestexts.h"

#include "postgres/postgrestranslation.h"
#include "util/values/adotype.h"

#include <algorithm>
#include <sqlext.h>

using namespace Qt::StringLiterals;

namespace {

// The braces keep a semicolon in the password from ending the setting, and a closing brace inside
// is doubled: `a;b}c` becomes `{a;b}}c}`. All values are filled in by one call of `arg`, so a `%1`
// within a value is not replaced again.
QString DriverString(const ServerLogin& login) {
    // "7.4-2" undoes only the statement that failed, not its transaction. With these sizes a text
    // without a limit is told apart from one with a limit.
    return u"Driver={PostgreSQL Unicode};Server=%1;Database=%2;UID=%3;PWD={%4};Protocol=7.4-2;"
           u"UseServerSidePrepare=0;CommLog=0;BoolsAsChar=0;ByteaAsLongVarBinary=1;"
           u"MaxVarcharSize=10000;TextAsLongVarchar=0;UnknownSizes=0"_s.arg(
               login.server, login.database, login.user,
               QString(login.password).replace(u'}', u"}}"_s));
}

/// The server tells names and types, but no base table behind a view.
std::vector<ServerColumn> ReadDescription(const OdbcResult& answer) {
    // Types that are not listed, such as those of text, get an empty type name. SQL_BIGINT goes by
    // `int4` here, so wide and normal integers look the same to the caller.
    static constexpr std::pair<int, QStringView> words[] = {
        {SQL_SMALLINT, u"int2"},       {SQL_INTEGER, u"int4"},
        {SQL_BIGINT, u"int4"},         {SQL_FLOAT, u"float8"},
        {SQL_DOUBLE, u"float8"},       {SQL_NUMERIC, u"numeric"},
        {SQL_LONGVARBINARY, u"bytea"}, {SQL_TYPE_TIMESTAMP, u"timestamp"},
    };
    // This must equal MaxVarcharSize in `DriverString`, the size that the driver reports for a
    // text without a limit. Such a column gets the length 255, while a varchar(50) keeps its 50.
    constexpr int unknownSize = 10000;
    std::vector<ServerColumn> columns;
    for (const OdbcColumn& column : answer.columns) {
        const auto found =
            std::ranges::find(words, column.sqlType, &std::pair<int, QStringView>::first);
        columns.push_back({.name = column.name == unnamedPostgresColumn ? QString() : column.name,
                           .type = found == std::end(words) ? QString() : found->second.toString(),
                           .length = column.size == unknownSize ? 255 : column.size});
    }
    return columns;
}

// Sorts an error by its SQLSTATE, which does not depend on the language of the server's messages.
// `55P03` is what a statement gets when it has waited longer than the lock_timeout of 5000 ms set
// in `opening`, and `40P01` is a deadlock, so both count as locked.
DbError::Kind KindOf(const OdbcFailure::Record& error) {
    using enum DbError::Kind;
    static const std::map<QString, DbError::Kind> kinds = {
        {u"42P01"_s, NoTable},  {u"42809"_s, NoTable},  {u"42703"_s, NoField},
        {u"42601"_s, Syntax},   {u"2BP01"_s, Syntax},   {u"23505"_s, Duplicate},
        {u"55P03"_s, Locked},   {u"40P01"_s, Locked},   {u"22P02"_s, Mismatch},
        {u"22007"_s, Mismatch}, {u"42804"_s, Mismatch}, {u"22001"_s, TooLong},
        {u"23502"_s, Required}, {u"25006"_s, ReadOnly},
    };
    // A state that is not in the table is no failure of the lookup, but gives `Other`.
    return kinds.contains(error.state) ? kinds.at(error.state) : Other;
}

QString Alter(const QString& table, const QString& column, const QString& action) {
    return u"ALTER TABLE %1 ALTER %2 %3"_s.arg(StandardName(table), StandardName(column), action);
}

/// A default has no name of its own here, and goes by that of its column.
ChangeTexts Changes() {
    using Text = const QString&;
    // `quote_ident` keeps capitals in the table's name, which `to_regclass` would otherwise fold
    // to lower case. For a missing table `to_regclass` gives NULL instead of an error, so the
    // queries return no row.
    const QString column =
        u" FROM pg_attribute WHERE attrelid = to_regclass(quote_ident(?)) AND attname = ?"_s;
    return {
        .declaredType = u"SELECT format_type(atttypid, atttypmod)"_s + column,
        .defaultName = u"SELECT attname::text"_s + column + u" AND atthasdef"_s,
        .setNullable =
            [](Text table, Text name, Text, bool nullable) {
                // PostgreSQL changes this property without hearing the column's type again, so the
                // third argument is not used.
                return Alter(table, name, nullable ? u"DROP NOT NULL"_s : u"SET NOT NULL"_s);
            },
        .addDefault =
            [](Text table, Text name, Text, Text value) {
                // The value is translated as part of a whole SELECT and then cut out again. The
                // section leaves out the first word and the last two: `SELECT 1 + 2 AS q` would
                // give `1 + 2`, with the spaces inside the value kept.
                const QString select = TranslateToPostgres(u"SELECT "_s + value);
                return Alter(table, name, u"SET DEFAULT "_s + select.section(u' ', 1, -3));
            },
        .dropDefault = [](Text table, Text name) { return Alter(table, name, u"DROP DEFAULT"_s); },
        .renameColumn =
            [](Text table, Text name, Text newName, Text) {
                return u"ALTER TABLE %1 RENAME %2 TO %3"_s.arg(
                    StandardName(table), StandardName(name), StandardName(newName));
            },
        .dropIndex = [](Text, Text index) { return u"DROP INDEX %1"_s.arg(StandardName(index)); },
        .dropObstacle = [](Text, Text) { return QString(); },
        .refreshView =
            [](Text view, Text select) {
                // The view is dropped and made anew from its Jet text, which is translated
                // together with the CREATE VIEW around it.
                return u"DROP VIEW %1; %2"_s.arg(
                    StandardName(view),
                    TranslateToPostgres(u"CREATE VIEW [%1] AS %2"_s.arg(view, select)));
            },
    };
}

}  // namespace

// Two advisory locks work across these texts. Each session shares lock 1 from its opening on, so
// `isOnlySession` can take it exclusively only while no other session is there; a session's own
// share does not stand in its way. Lock 2 is exclusive and taken by `begin`, so transactions begun
// this way run one after another, and it is released when they end. `transactionIsAlive` gives 1
// while the number taken by `begin` is still assigned, and 0 once the transaction is gone.
const ServerTexts& PostgresTexts() {
    // `writeCommit` keeps one row per program and overwrites its number: after program 7 has
    // stored 3 and then 4, `findCommit` gives 0 for 3 and 1 for 4. In `columns`, the stored type
    // modifier of a varchar is its limit plus 4, so 54 gives 50, and a text without a limit has -1
    // and gives 255. `last_key` and `end_own_keys` are not built into PostgreSQL, so the database
    // must define them before these texts can be used.
    static const ServerTexts texts{
        .driverString = DriverString,
        .opening = {u"SET lock_timeout = 5000; SET search_path = public, pg_catalog"_s,
                    u"SELECT pg_advisory_lock_shared(1)"_s},
        .provisions =
            {u"CREATE TABLE IF NOT EXISTS \"MSysCommits\" (program int8 PRIMARY KEY, number int8); "
             u"GRANT ALL ON \"MSysCommits\" TO PUBLIC"_s},

        .translate = TranslateToPostgres,
        .isSingleSelect = [](const QString& statement) { return statement.startsWith(u"SELECT"); },
        .isSingleWrite = [](const QString&) { return true; },
        // Views are kept in their Jet text.
        .outline = [](const QString& text) { return text; },
        .describe =
            [](const QString& select) { return u"SELECT * FROM (%1) AS q LIMIT 0"_s.arg(select); },
        .readDescription = ReadDescription,
        .types = {{u"int2", Ado::Boolean},
                  {u"int4", Ado::Integer},
                  {u"int8", Ado::Integer},
                  {u"float8", Ado::Double},
                  {u"numeric", Ado::Currency},
                  {u"timestamp", Ado::Date},
                  {u"bytea", Ado::LongVarBinary}},
        .identity = u"SELECT last_key()"_s,
        .allowOwnKeys = u"SELECT set_config('orlanda.own_keys', '%1', false)"_s,
        .forbidOwnKeys = u"SELECT end_own_keys('%1')"_s,
        .byteLength = u"octet_length(%1)"_s,

        .isOnlySession = u"SELECT pg_try_advisory_xact_lock(1)::int"_s,
        .lockTable = u"LOCK TABLE %1"_s,
        .truncateTable = u"TRUNCATE TABLE %1 RESTART IDENTITY"_s,
        .restartCounter =
            [](const QString& table) {
                // With false as its last argument, setval makes 1 the next number handed out
                // rather than the last one used. The condition leaves the counter alone while the
                // table still has a row, so that a new key can't collide with an old one.
                return u"SELECT setval(pg_get_serial_sequence('%1', 'ID'), 1, false) "
                       u"WHERE NOT EXISTS (SELECT FROM %1)"_s.arg(StandardName(table));
            },

        // Taking the transaction's number makes it one that `transactionIsAlive` can see.
        .begin = u"BEGIN; SELECT txid_current(); SELECT 1 FROM pg_advisory_xact_lock(2)"_s,
        .commit = u"COMMIT"_s,
        .rollback = u"ROLLBACK"_s,
        .savepoint = u"SAVEPOINT %1"_s,
        .releaseSavepoint = u"RELEASE %1"_s,
        .rollbackToSavepoint = u"ROLLBACK TO %1"_s,
        .writeCommit =
            u"INSERT INTO \"MSysCommits\" VALUES (%1, %2) "
            u"ON CONFLICT (program) DO UPDATE SET number = %2"_s,
        .findCommit = u"SELECT Count(*) FROM \"MSysCommits\" WHERE program = %1 AND number = %2"_s,
        .transactionIsAlive = u"SELECT (txid_current_if_assigned() IS NOT NULL)::int"_s,

        .objects =
            u"SELECT relname::text, (relkind = 'v')::int, xmin::text FROM pg_class "
            u"WHERE relkind IN ('r', 'v') AND relnamespace = 'public'::regnamespace "
            u"AND relname <> 'MSysCommits'"_s,
        .columns =
            u"SELECT attname::text, typname::text, "
            u"CASE WHEN atttypmod > 4 THEN atttypmod - 4 ELSE 255 END, "
            u"(attidentity <> '')::int, (NOT attnotnull)::int, "
            u"regexp_replace(pg_get_expr(adbin, adrelid), '::[a-z ]+$', '') "
            u"FROM pg_attribute JOIN pg_type ON pg_type.oid = atttypid "
            u"LEFT JOIN pg_attrdef ON adrelid = attrelid AND adnum = attnum "
            u"WHERE attrelid = to_regclass(quote_ident(?)) AND attnum > 0 "
            u"AND NOT attisdropped ORDER BY attnum"_s,
        .indexes =
            u"SELECT relname::text, indisunique::int, indisprimary::int, attname::text "
            u"FROM pg_index JOIN pg_class ON pg_class.oid = indexrelid "
            u"CROSS JOIN unnest(indkey) WITH ORDINALITY AS k(number, place) "
            u"JOIN pg_attribute ON attrelid = indrelid AND attnum = k.number "
            u"WHERE indrelid = to_regclass(quote_ident(?)) ORDER BY indexrelid, k.place"_s,
        .viewDefinition = u"SELECT obj_description(to_regclass(quote_ident(?)), 'pg_class')"_s,
        .changes = Changes(),

        .kindOf = KindOf,
        .isLoginRefused =
            [](const OdbcFailure::Record& error) { return error.text.contains(u"FATAL"); },
    };
    return texts;
}
