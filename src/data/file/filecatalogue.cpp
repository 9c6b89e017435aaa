/*
 * Lists the tables, views and indexes of an SQLite file and changes its schema. The public edits
 * wrap their work in a `RecordedChange` or `Transaction` and commit at the end, so an exception or
 * early return on the way leaves without a commit. Edits of a column mostly read the table's
 * declaration, change that value and hand it to a helper that writes it back. The `Run` overloads
 * commit nothing and rely on the caller's transaction; they build SQL text that ends in `RunText`.
 * Indexes are stored under the table's name plus their own, and callers see only the short form.
 */
#include "data/file/filecatalogue.h"

#include "data/connection.h"
#include "data/declaration.h"
#include "data/indexnames.h"
#include "data/jet/parser.h"
#include "data/replica/member/recordedchange.h"
#include "data/rewrite.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "util/values/compare.h"

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView keyIndex = u"PrimaryKey";

/// Returns the error for a change that the schema does not allow. Callers recognise it by its
/// number.
DbError Refusal(const QString& text) {
    return {DbError::Kind::Syntax, text};
}

// The reference points into the connection's current schema. Copy the names needed later before
// running anything that changes the schema.
const SchemaTable& RequireTable(Connection& connection, const QString& name) {
    const SchemaTable* table = connection.CurrentSchema().FindTable(name);
    if (!table)
        throw DbError::NoTable(name);
    return *table;
}

const SchemaColumn& RequireColumn(const SchemaTable& table, const QString& name) {
    const SchemaColumn* column = table.Find(name);
    if (!column)
        throw DbError::NoField(name);
    return *column;
}

// Tables and views share one set of names in SQLite, so a new table must not take the name of a
// view either, and the reverse.
void RequireFreeName(Connection& connection, const QString& name) {
    const Schema& schema = connection.CurrentSchema();
    if (schema.FindTable(name) || schema.FindView(name))
        throw Refusal(u"Таблица или запрос '%1' уже существует."_s.arg(name));
}

bool AnyRow(Connection& connection, const QString& sql) {
    // Only the first step is run, so the query stops at the first row it finds, however large the
    // table is.
    return Statement(connection.File(), sql.toUtf8()).Step();
}

/// Returns the name of an index in the file. It begins with the table's name, since the names that
/// callers use are unique only within a table.
QString StoredIndexName(const QString& table, const QString& index) {
    return table + u'.' + index;
}

// Undoes `StoredIndexName`: for the table `Orders`, `Orders.ByDate` becomes `ByDate`. A name
// without the prefix, such as one that SQLite gave to its own index, is returned unchanged.
QString ShortIndexName(const QString& table, const QString& stored) {
    const QString prefix = StoredIndexName(table, {});
    return stored.startsWith(prefix) ? stored.sliced(prefix.size()) : stored;
}

/// Returns the name of the index in the file, or an empty text when there is none.
QString FindIndex(Connection& connection, const QString& table, const QString& index) {
    Statement list(connection.File(), "SELECT name FROM pragma_index_list(?)");
    list.BindText(1, table);
    while (list.Step())
        if (Values::SameText(ShortIndexName(table, list.Text(0)), index))
            return list.Text(0);
    return {};
}

Jet::CreateIndex UniqueIndex(const QString& name, const QString& table,
                             const std::vector<QString>& columns) {
    Jet::CreateIndex index{.name = name, .table = table, .unique = true};
    // The second value means descending, so the key columns are all ascending.
    for (const QString& column : columns)
        index.columns.emplace_back(column, false);
    return index;
}

}  // namespace

std::vector<CatalogueTable> FileCatalogue::Tables() const {
    // The escape makes the underscore literal. Without it, `_` would stand for any character, and
    // a user's table named `sqlite1` would be hidden together with SQLite's internal ones. The
    // view branch comes first, so a view whose name starts with `MSys` is still listed as a view.
    Statement list(m_connection.File(),
                   "SELECT name, CASE WHEN type = 'view' THEN 'VIEW' "
                   "WHEN name LIKE 'MSys%' THEN 'SYSTEM TABLE' ELSE 'TABLE' END "
                   "FROM sqlite_schema WHERE type IN ('table', 'view') "
                   "AND name NOT LIKE 'sqlite@_%' ESCAPE '@' ORDER BY name COLLATE RUSSIAN");
    std::vector<CatalogueTable> tables;
    while (list.Step())
        tables.push_back({list.Text(0), list.Text(1)});
    return tables;
}

const SchemaTable* FileCatalogue::FindTable(QStringView name) const {
    return m_connection.CurrentSchema().FindTable(name);
}

const SchemaView* FileCatalogue::FindView(QStringView name) const {
    return m_connection.CurrentSchema().FindView(name);
}

std::vector<CatalogueIndex> FileCatalogue::Indexes(const QString& table) const {
    // Keeps the schema steady for the whole method, since `found` is still in use when
    // `CurrentSchema` is called again for the indexes.
    const ReadLock lock(m_connection);
    const SchemaTable& found = RequireTable(m_connection, table);
    std::vector<CatalogueIndex> indexes;
    // A counter has no index of its own in the file, because it is a key by itself. It is reported
    // as a unique primary index so that callers find a key here as in other tables.
    for (const SchemaColumn& column : found.columns)
        if (column.counter)
            indexes.push_back({keyIndex.toString(), true, true, {column.name}});

    for (const SchemaIndex& index : m_connection.CurrentSchema().FindIndexes(found.name)) {
        const QString name = ShortIndexName(found.name, index.name);
        // Indexes named by `EnsureIndexed` are an internal matter and are not reported.
        // `Run(DropColumn)` relies on this, as it takes every index listed here for an obstacle.
        if (IsAutomaticIndex(name))
            continue;
        // The key counts as primary in two cases: SQLite itself marks the index so, or `AddKey`
        // created it as an ordinary unique index under the name in `keyIndex`.
        indexes.push_back({.name = index.primary ? keyIndex.toString() : name,
                           .unique = index.unique,
                           .primary = index.primary || name == keyIndex,
                           .columns = index.columns});
    }
    return indexes;
}

void FileCatalogue::EnsureIndexed(const QString& table, const QString& column) {
    // Looks the table and column up anew at each call, so that the second check inside the
    // transaction sees the schema of that moment. The first check spares the usual case a
    // transaction.
    const auto isIndexed = [&] {
        return RequireColumn(RequireTable(m_connection, table), column).indexed;
    };
    if (isIndexed())
        return;
    // Uses no `RecordedChange`, since the program creates such indexes by itself. A master that was
    // restored from a backup would otherwise no longer match its replicas.
    Transaction transaction(m_connection);
    // Another user may have created it while this connection waited for the lock.
    if (!isIndexed())
        Run(Jet::CreateIndex{
            .name = AutomaticIndexName(column), .table = table, .columns = {{column, false}}});
    transaction.Commit();
}

void FileCatalogue::DeleteIndex(const QString& table, const QString& index) {
    Replica::RecordedChange change(m_connection);
    // Throws when the index is not found, and then the change is not committed.
    Run(Jet::DropIndex{.name = index, .table = table});
    change.Commit();
}

void FileCatalogue::SetNullable(const QString& table, const QString& column, bool nullable) {
    const SchemaTable& found = RequireTable(m_connection, table);
    if (RequireColumn(found, column).nullable == nullable)
        return;
    // A copy, because `found` refers into the schema that the change below replaces.
    const QString name = found.name;
    // The search for Null runs inside the change and before the new declaration is written, so a
    // refusal leaves the table as it was. Allowing Null needs no search.
    Alter(name, column, [&](ColumnDeclaration& changed) {
        if (!nullable && AnyRow(m_connection, u"SELECT 1 FROM %1 WHERE %2 IS NULL"_s.arg(
                                                  Bracketed(name), Bracketed(changed.name))))
            throw DbError::Required(changed.name);
        changed.notNull = !nullable;
    });
}

void FileCatalogue::SetDefault(const QString& table, const QString& column,
                               const QString& jetText) {
    const SchemaTable& found = RequireTable(m_connection, table);
    const int type = RequireColumn(found, column).type;
    const QString name = found.name;
    Alter(name, column, [&](ColumnDeclaration& changed) {
        // Stays empty for a blank text, which removes the default.
        QString value;
        if (!jetText.trimmed().isEmpty())
            value = DefaultText(Jet::ParseExpression(Jet::Tokens(jetText)), type, changed.name,
                                m_connection.File());
        // SQLite does not store the value of an added column in rows that are older than the
        // column, but reads it from the declared default. The old default must therefore be
        // written out while `changed` still holds it, or those rows would show the new one.
        if (value != changed.defaultValue)
            WriteOutDefault(name, changed, m_connection.File());
        changed.defaultValue = value;
    });
}

void FileCatalogue::SetPosition(const QString& table, const QString& column, int position) {
    Replica::RecordedChange change(m_connection);
    TableDeclaration declaration = Declaration(table);
    const QString before = declaration.Text();
    auto& columns = declaration.columns;
    // A copy, since the element itself is erased in the next step.
    const ColumnDeclaration moved = declaration.Column(column);
    std::erase_if(columns, [&](const auto& each) { return each.name == moved.name; });
    const bool hiddenKey = !columns.empty() && columns.front().name == Schema::hiddenKey;
    // Positions count from 1 and leave out a hidden key at the front. With the hidden key, A, B
    // and C, moving C to 1 gives place 1, right behind the key; without the key it gives place 0.
    // Positions below 1 count as 1, and too large ones end up last.
    const qsizetype place = std::max(position, 1) - (hiddenKey ? 0 : 1);
    columns.insert(columns.begin() + std::min<qsizetype>(place, columns.size()), moved);
    if (declaration.Text() == before)
        return;
    m_connection.BeforeWrite(declaration.name);
    Rebuild(std::move(declaration), m_connection.File());
    change.Commit();
}

void FileCatalogue::RenameColumn(const QString& table, const QString& column,
                                 const QString& newName) {
    Replica::RecordedChange change(m_connection);
    m_connection.BeforeWrite({});
    TableDeclaration declaration = Declaration(table);
    const QString name = declaration.Column(column).name;
    // Tries the new name on a temporary copy, so `declaration` stays unchanged for the renaming. A
    // change of case only is exempt, because the column would collide with itself.
    if (!Values::SameText(name, newName))
        TableDeclaration(declaration).Add({.name = newName});  // throws when the name is taken

    std::vector<IndexRenaming> indexes;
    for (const SchemaIndex& index : m_connection.CurrentSchema().FindIndexes(declaration.name)) {
        QStringList columns = index.columns;
        std::replace(columns.begin(), columns.end(), name, newName);
        // The new name is derived from the columns before and after. An index is left out of the
        // list when that name already exists in the table, which also covers an index whose name
        // does not change.
        const QString renamed = IndexNameAfterRenaming(ShortIndexName(declaration.name, index.name),
                                                       index.columns, columns);
        if (FindIndex(m_connection, declaration.name, renamed).isEmpty())
            indexes.push_back({index.name, StoredIndexName(declaration.name, renamed)});
    }
    RenameInPlace(declaration, name, newName, indexes, m_connection.File());
    change.NoteRenamed(declaration.name, name, newName);
    change.Commit();
}

void FileCatalogue::RetypeColumn(const QString& table, const QString& definition) {
    // This statement is never run. It only lets the parser read the definition of a single column.
    const Jet::Tokens tokens(u"ALTER TABLE %1 ADD COLUMN %2"_s.arg(Bracketed(table), definition));
    ColumnDeclaration column = ColumnDeclaration::Of(
        std::get<Jet::AddColumn>(Jet::Parse(tokens)).column, m_connection.File());
    Replica::RecordedChange change(m_connection);
    m_connection.BeforeWrite({});
    // A copy, as the old type is still needed while the column is being changed.
    const SchemaColumn before = RequireColumn(RequireTable(m_connection, table), column.name);
    if (before.counter || column.key)
        throw Refusal(u"Тип счётчика '%1' нельзя изменить."_s.arg(before.name));
    // Takes the spelling of the schema. The search in `index.columns` below compares exactly and
    // would miss the column otherwise.
    column.name = before.name;
    // A unique index allows only Null to occur in several rows.
    for (const CatalogueIndex& index : Indexes(table)) {
        // Rows that all took the same default would collide in the index, while several Nulls do
        // not. So the column loses both its default and its ban on Null.
        if (index.unique && !index.primary && index.columns.contains(column.name)) {
            column.notNull = false;
            column.defaultValue.clear();
        }
    }
    const TableDeclaration declaration = Declaration(table);
    change.NoteRetyping(declaration.name, column, before.type);
    RetypeInPlace(declaration, column, before.type, m_connection.File());
    change.Commit();
}

// Finds the table in any accepted spelling, then reads its declaration from the file under the
// stored name. The result is a value that callers may edit freely.
TableDeclaration FileCatalogue::Declaration(const QString& table) const {
    return TableDeclaration::Read(RequireTable(m_connection, table).name, m_connection.File());
}

void FileCatalogue::Alter(const QString& table, const QString& column, const Edit& edit) {
    Replica::RecordedChange change(m_connection);
    m_connection.BeforeWrite(table);
    const TableDeclaration before = Declaration(table);
    TableDeclaration after = before;
    // Edits only the copy. When `edit` throws, nothing has been redeclared and the commit is not
    // reached.
    edit(after.Column(column));
    Redeclare(before, after, m_connection.File());
    change.Commit();
}

void FileCatalogue::Run(const Jet::CreateTable& statement) {
    RequireFreeName(m_connection, statement.table);
    TableDeclaration table{.name = statement.table};
    for (const Jet::ColumnDefinition& definition : statement.columns)
        table.Add(ColumnDeclaration::Of(definition, m_connection.File()));
    // The key is created below as a unique index, which in SQLite would accept Null, so the
    // columns themselves must forbid it.
    for (const QString& column : statement.primaryKey)
        table.Column(column).notNull = true;
    table.RequireKey();
    RunText(table.Text());

    // Must follow the creation of the table, because `Run(CreateIndex)` looks the table and its
    // columns up in the current schema.
    for (const Jet::ColumnDefinition& definition : statement.columns)
        AddIndexes(table.name, definition);
    AddKey(table.name, statement.primaryKey);
}

void FileCatalogue::Run(const Jet::AddColumn& statement) {
    TableDeclaration table = Declaration(statement.table);
    ColumnDeclaration column = ColumnDeclaration::Of(statement.column, m_connection.File());
    // Existing rows need a value.
    if (column.notNull && column.Default().isEmpty() && !column.key) {
        // Text gets a default, so it can be added to a filled table. For other types no value is
        // chosen: a required number without a default is accepted in an empty table and refused
        // when there is one row.
        if (column.IsText())
            column.defaultValue = u"''"_s;
        else if (AnyRow(m_connection, u"SELECT 1 FROM "_s + Bracketed(table.name)))
            throw DbError::Required(column.name);
    }
    table.Add(column);
    if (column.key) {
        // The new key replaces the hidden one and keeps its values.
        std::erase_if(table.columns,
                      [](const auto& each) { return each.name == Schema::hiddenKey; });
        // SQLite's `ALTER TABLE` cannot add a primary key column, so the table is built anew.
        Rebuild(table, m_connection.File());
    } else {
        RunText(u"ALTER TABLE %1 ADD COLUMN %2"_s.arg(Bracketed(table.name), column.Text()));
    }
    AddIndexes(table.name, statement.column);
}

void FileCatalogue::Run(const Jet::DropColumn& statement) {
    TableDeclaration table = Declaration(statement.table);
    const QString column = table.Column(statement.column).name;
    // A counter is refused here too, since `Indexes` lists it as a key.
    for (const CatalogueIndex& index : Indexes(table.name))
        if (index.columns.contains(column))
            throw Refusal(
                u"Поле '%1' нельзя удалить: оно входит в индекс '%2'."_s.arg(column, index.name));
    // SQLite does not drop a column that an index uses, so the automatic index has to go first.
    const QString automatic = AutomaticIndexName(column);
    if (!FindIndex(m_connection, table.name, automatic).isEmpty())
        Run(Jet::DropIndex{.name = automatic, .table = table.name});
    RunText(u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(Bracketed(table.name), Bracketed(column)));
}

void FileCatalogue::Run(const Jet::CreateIndex& statement) {
    const SchemaTable& table = RequireTable(m_connection, statement.table);
    const QString name = table.name;
    // Also finds automatic indexes, although `Indexes` does not list them.
    if (!FindIndex(m_connection, name, statement.name).isEmpty())
        throw Refusal(u"В таблице '%1' уже есть индекс '%2'."_s.arg(name, statement.name));
    QStringList columns;
    for (const auto& [column, descending] : statement.columns)
        columns +=
            Bracketed(RequireColumn(table, column).name) + (descending ? u" DESC"_s : QString());
    try {
        RunText(
            u"CREATE %1INDEX %2 ON %3 (%4)"_s.arg(statement.unique ? u"UNIQUE "_s : QString(),
                                                  Bracketed(StoredIndexName(name, statement.name)),
                                                  Bracketed(name), columns.join(u", "_s)));
    } catch (const DbError& error) {
        // SQLite's error contains the fields and not the index, which does not exist yet.
        if (error.kind() == DbError::Kind::Duplicate)
            throw DbError::Duplicate(statement.name, name);
        throw;
    }
}

void FileCatalogue::Run(const Jet::DropIndex& statement) {
    const QString table = RequireTable(m_connection, statement.table).name;
    const QString stored = FindIndex(m_connection, table, statement.name);
    // The key that `Indexes` reports for a counter ends here as well, because no index of that
    // name is stored.
    if (stored.isEmpty())
        throw Refusal(u"Индекс '%2' таблицы '%1' не найден или держит её счётчик."_s.arg(
            table, statement.name));
    RunText(u"DROP INDEX "_s + Bracketed(stored));
}

void FileCatalogue::Run(const Jet::CreateView& statement) {
    RequireFreeName(m_connection, statement.name);
    // The result is not used. The call is there for its error, so that a query that cannot be
    // described is refused before it is stored.
    m_connection.Describe(statement.text);
    // The view holds the query's own text as a string literal and not its translation. Quotes are
    // doubled for that: `a = 'x'` is stored as `a = ''x''`. Both arguments are put in by one call,
    // so a `%1` inside the query is not replaced.
    RunText(u"CREATE VIEW %1 AS SELECT '%2'"_s.arg(
        Bracketed(statement.name), QString(statement.text).replace(u'\'', u"''"_s)));
}

void FileCatalogue::Run(const Jet::Drop& statement) {
    const Schema& schema = m_connection.CurrentSchema();
    const SchemaTable* table = schema.FindTable(statement.name);
    const SchemaView* view = schema.FindView(statement.name);
    // The kind must match: dropping a table does not accept the name of a view. SQLite removes a
    // table's indexes together with it.
    if (statement.view ? !view : !table)
        throw DbError::NoTable(statement.name);
    const QString name = view ? view->name : table->name;
    RunText((view ? u"DROP VIEW "_s : u"DROP TABLE "_s) + Bracketed(name));
}

void FileCatalogue::AddIndexes(const QString& table, const Jet::ColumnDefinition& column) {
    if (column.unique)
        Run(UniqueIndex(column.name, table, {column.name}));
    if (column.primaryKey)
        AddKey(table, {column.name});
}

/// Creates a unique index for the key, unless that is a counter, which is a key by itself.
void FileCatalogue::AddKey(const QString& table, const std::vector<QString>& columns) {
    const SchemaTable& found = RequireTable(m_connection, table);
    // Only a counter that is the whole key needs no index. A key of two columns gets one even if a
    // counter is among them.
    const bool counter = columns.size() == 1 && RequireColumn(found, columns[0]).counter;
    if (!columns.empty() && !counter)
        Run(UniqueIndex(keyIndex.toString(), table, columns));
}

// Takes SQLite's own SQL, which goes to the file directly and is not translated from Jet.
void FileCatalogue::RunText(const QString& sql) {
    m_connection.File().Run(sql.toUtf8());
}
