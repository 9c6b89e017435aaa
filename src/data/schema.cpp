/*
 * Reads the tables, views and indexes of an SQLite database and describes them in terms of Jet and
 * ADO. `Schema::Find` lists the names once. The other lookups start from its entry, read the
 * details at the first request and keep them there, so the pointers and references they return
 * lead into this cache. An entry with an empty `viewSql` is a table, which decides between
 * `FindTable` and `FindView`.
 */
#include "data/schema.h"

#include "data/dberror.h"
#include "data/jet/parser.h"
#include "data/jet/tokens.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "util/values/adotype.h"

#include <algorithm>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

struct DeclaredType {
    QLatin1StringView word;
    int type;
    int size;
};

constexpr int longTextSize = 536870910;

// The first entry that the declared type contains decides. Types of this program come before those
// of others.
constexpr DeclaredType declaredTypes[] = {
    {"LONGTEXT"_L1, Ado::LongVarWChar, longTextSize},
    {"LONGBINARY"_L1, Ado::LongVarBinary, 0},
    {"TEXT"_L1, Ado::VarWChar, 0},
    {"INT"_L1, Ado::Integer, 4},
    {"DOUBLE"_L1, Ado::Double, 8},
    {"CURRENCY"_L1, Ado::Currency, 8},
    {"DECIMAL"_L1, Ado::Decimal, 8},
    {"YESNO"_L1, Ado::Boolean, 2},
    {"DATE"_L1, Ado::Date, 8},
    {"CHAR"_L1, Ado::VarWChar, 0},
    {"CLOB"_L1, Ado::LongVarWChar, longTextSize},
    {"MEMO"_L1, Ado::LongVarWChar, longTextSize},
    {"BLOB"_L1, Ado::LongVarBinary, 0},
    {"BINARY"_L1, Ado::LongVarBinary, 0},
    {"BOOL"_L1, Ado::Boolean, 2},
    {"BIT"_L1, Ado::Boolean, 2},
    {"TIME"_L1, Ado::Date, 8},
    {"MONEY"_L1, Ado::Currency, 8},
};

// `VARCHAR(20)` gets as far as the entry CHAR and then takes the size 20, while `DATETIME` stops
// at DATE. A type that matches no entry, such as REAL, becomes a Double. A column without a type
// becomes a text of any length in the last step.
void SetType(SchemaColumn& column, const QString& declared) {
    const auto row = std::find_if(std::begin(declaredTypes), std::end(declaredTypes),
                                  [&](const DeclaredType& type) {
                                      return declared.contains(type.word, Qt::CaseInsensitive);
                                  });
    if (row != std::end(declaredTypes)) {
        column.type = row->type;
        column.size = row->size;
    } else {
        column.type = declared.isEmpty() ? Ado::VarWChar : Ado::Double;
        column.size = declared.isEmpty() ? 0 : 8;
    }
    if (column.type != Ado::VarWChar)
        return;
    const qsizetype bracket = declared.indexOf(u'(');
    // Takes what is between the opening bracket and the last character. If that is no number, as
    // in `CHAR(20, 5)`, toInt returns 0 and the column counts as a text without a size.
    if (bracket >= 0)
        column.size = QStringView(declared).sliced(bracket + 1).chopped(1).toInt();
    // A text without a size can have any length.
    if (column.size == 0) {
        column.type = Ado::LongVarWChar;
        column.size = longTextSize;
    }
}

/// Returns the contents of an SQLite text literal ('...'), or null when the SQL is anything else.
std::optional<QString> Unquoted(QStringView literal) {
    if (literal.size() < 2 || !literal.startsWith(u'\'') || !literal.endsWith(u'\''))
        return {};
    QString text = literal.sliced(1).chopped(1).toString();
    const qsizetype written = text.size();
    const qsizetype quotes = text.count(u'\'');
    text.replace("''"_L1, "'"_L1);
    // Each replaced pair shortens the text by one, so twice the difference equals the number of
    // quotes only if all of them were doubled. `'it''s'` has 2 quotes inside and loses 1
    // character. `'a' || 'b'` also begins and ends with a quote, but it has 2 quotes inside and
    // loses nothing, so it is not a single literal.
    return (written - text.size()) * 2 == quotes ? std::optional(text) : std::nullopt;
}

// Turns a text into a literal in double quotes and doubles those inside: `'a "b"'` becomes `"a
// ""b"""`. NULL is the same as no default, and other expressions stay as they are.
QString JetDefault(const QString& stored) {
    if (std::optional<QString> text = Unquoted(stored))
        return u'"' + text->replace(u'"', "\"\""_L1) + u'"';
    return stored.compare("NULL"_L1, Qt::CaseInsensitive) == 0 ? QString() : stored;
}

/// Returns the SQL of a view. Views of this program store it as a text: CREATE VIEW [name] AS
/// SELECT '...'
QString ViewText(const QString& name, const QString& sql) {
    const QString head = u"CREATE VIEW [%1] AS SELECT "_s.arg(name);
    if (sql.startsWith(head)) {
        if (const auto text = Unquoted(QStringView(sql).sliced(head.size())))
            return *text;
    }
    // In other views the query follows the first AS. Searching the tokens avoids a match inside a
    // longer word, such as a view named `CLASS`.
    const Jet::Tokens tokens(sql);
    for (const Jet::Token& token : tokens.All()) {
        if (tokens.IsWord(token, u"AS"))
            return sql.sliced(token.start + token.length).trimmed();
    }
    return sql;
}

SchemaView ReadView(const QString& name, const QString& sql) {
    SchemaView view{.name = name, .text = ViewText(name, sql)};
    try {
        Jet::Statement statement = Jet::Parse(Jet::Tokens(view.text));
        if (auto* query = std::get_if<Jet::Query>(&statement))
            view.query = std::make_shared<const Jet::Query>(std::move(*query));
    } catch (const DbError&) {
        // The view has no `query` then.
    }
    return view;
}

}  // namespace

const SchemaColumn* SchemaTable::Find(QStringView column) const {
    const auto found = std::find_if(columns.begin(), columns.end(), [&](const SchemaColumn& each) {
        return column.compare(each.name, Qt::CaseInsensitive) == 0;
    });
    return found == columns.end() ? nullptr : &*found;
}

const SchemaTable* Schema::FindTable(QStringView name) const {
    Entry* entry = Find(name);
    if (!entry || !entry->viewSql.isEmpty())
        return nullptr;
    if (!entry->table)
        entry->table = ReadTable(entry->name);
    return &*entry->table;
}

const SchemaView* Schema::FindView(QStringView name) const {
    Entry* entry = Find(name);
    if (!entry || entry->viewSql.isEmpty())
        return nullptr;
    if (!entry->view)
        entry->view = ReadView(entry->name, entry->viewSql);
    return &*entry->view;
}

const std::vector<SchemaIndex>& Schema::FindIndexes(QStringView table) const {
    // Static, since the function returns a reference.
    static const std::vector<SchemaIndex> none;
    Entry* entry = Find(table);
    if (!entry)
        return none;
    if (!entry->indexes)
        entry->indexes = ReadIndexes(entry->name);
    return *entry->indexes;
}

bool Schema::DrawsKeys(const SchemaTable& table) const {
    // `ReadTable` finds counters only in tables with a rowid, so this is false for the others.
    return Find(u"MSysReplica") && std::ranges::any_of(table.columns, &SchemaColumn::counter);
}

Schema::Entry* Schema::Find(QStringView name) const {
    if (m_entries.empty()) {
        // In LIKE an underscore matches any character. Without the escape, a table named `sqlite1`
        // would be left out along with SQLite's own.
        Statement list(m_database,
                       "SELECT name, iif(type = 'view', sql, '') FROM sqlite_schema "
                       "WHERE type IN ('table', 'view') AND name NOT LIKE 'sqlite@_%' ESCAPE '@'");
        while (list.Step())
            m_entries.emplace(list.Text(0).toCaseFolded(), Entry{list.Text(0), list.Text(1)});
    }
    const auto found = m_entries.find(name.toString().toCaseFolded());
    return found == m_entries.end() ? nullptr : &found->second;
}

// A primary key that is an alias of the rowid has no index in SQLite, so it is not in the result.
std::vector<SchemaIndex> Schema::ReadIndexes(const QString& table) const {
    Statement list(m_database,
                   "SELECT i.name, i.\"unique\", i.origin = 'pk', c.seqno, c.name "
                   "FROM pragma_index_list(?) AS i, pragma_index_info(i.name) AS c "
                   "ORDER BY i.seq DESC, c.seqno");
    list.BindText(1, table);
    std::vector<SchemaIndex> indexes;
    while (list.Step()) {
        // There is one result row for each column of an index, and column number 0 begins a new
        // index. `back()` relies on the ORDER BY for that.
        if (list.Int64(3) == 0)
            indexes.push_back({list.Text(0), list.Int64(1) != 0, list.Int64(2) != 0, {}});
        indexes.back().columns += list.Text(4);
    }
    return indexes;
}

SchemaTable Schema::ReadTable(const QString& name) const {
    SchemaTable table{.name = name};
    // Tables that another program created WITHOUT ROWID have no key here.
    if (sqlite3_table_column_metadata(m_database.Handle(), nullptr, name.toUtf8().constData(),
                                      "rowid", nullptr, nullptr, nullptr, nullptr,
                                      nullptr) == SQLITE_OK)
        table.key = u"rowid"_s;

    // Result 4 tells whether the column is an alias of the rowid, which needs an INTEGER as the
    // only key column: `pk` counts from 1, so a key of two columns has the sum 3. Result 5 tells
    // whether an index begins with the column. Result 6 is the collation of a unique index on this
    // column alone, or null. Both ignore partial indexes, which don't cover all rows. Among
    // several collations, `max` prefers RUSSIAN to SQLite's own BINARY, NOCASE and RTRIM.
    Statement list(
        m_database,
        "SELECT name, type, \"notnull\", dflt_value, "
        "pk AND type = 'INTEGER' COLLATE NOCASE AND sum(pk) OVER () = 1, "
        "name IN (SELECT c.name FROM pragma_index_list(?1) AS i, pragma_index_info(i.name) AS c "
        "WHERE c.seqno = 0 AND NOT i.partial), "
        "(SELECT max(c.coll) FROM pragma_index_list(?1) AS i, pragma_index_xinfo(i.name) AS c "
        "WHERE i.\"unique\" AND NOT i.partial AND c.key AND c.name = f.name "
        "AND (SELECT count(*) FROM pragma_index_info(i.name)) = 1) "
        "FROM pragma_table_xinfo(?1) AS f WHERE hidden <> 1 ORDER BY cid");
    list.BindText(1, name);
    while (list.Step()) {
        // Without a rowid, SQLite doesn't number an INTEGER primary key by itself, so it is no
        // counter then.
        SchemaColumn column{.name = list.Text(0),
                            .counter = !table.key.isEmpty() && list.Int64(4) != 0,
                            .nullable = list.Int64(2) == 0,
                            .indexed = list.Int64(5) != 0,
                            .defaultValue = JetDefault(list.Text(3))};
        SetType(column, list.Text(1));
        // The index of another program may accept texts that differ only in letter case, which are
        // equal here.
        column.unique = Ado::IsText(column.type) ? list.Text(6) == u"RUSSIAN" : !list.IsNull(6);
        // SQLite reports an alias of the rowid as nullable unless it was declared NOT NULL, and
        // lists no index for it. But it is never null, and rows are found directly by it.
        if (column.counter) {
            table.key = column.name;
            column.nullable = false;
            column.indexed = true;
        }
        // This comes after the key was set, so a hidden column can still be the table's key.
        if (column.name != QStringView(hiddenKey))
            table.columns.push_back(std::move(column));
    }
    return table;
}
