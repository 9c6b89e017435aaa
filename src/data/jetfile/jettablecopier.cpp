/*
 * Plans a new SQLite table from an old Jet one, copies the rows and then adds the rules that these
 * rows allow. The constructor settles names, types and defaults in `m_declaration`, and
 * `m_columns` links each new column to its old one. Copy() does the rest in a fixed order: filling
 * the table shows which columns hold nulls, and only then can NOT NULL, the counter's position and
 * the indexes follow. What can't be carried over goes to the shared list of losses or to
 * `m_defaults`, while unexpected errors leave Copy() as exceptions.
 */
#include "data/jetfile/jettablecopier.h"

#include "data/connection.h"
#include "data/file/filebackend.h"
#include "data/jet/parser.h"
#include "data/rewrite.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct TypeName {
    int type;
    QStringView name;
};

// A type that is missing here makes TypeOf() return an empty text, and AddColumn() then leaves the
// column out.
constexpr TypeName typeNames[] = {
    {MDB_BOOL, u"YESNO"},      {MDB_BYTE, u"INTEGER"},     {MDB_INT, u"INTEGER"},
    {MDB_LONGINT, u"INTEGER"}, {jetBigNumber, u"INTEGER"}, {MDB_MONEY, u"CURRENCY"},
    {MDB_FLOAT, u"DOUBLE"},    {MDB_DOUBLE, u"DOUBLE"},    {MDB_DATETIME, u"DATETIME"},
    {MDB_TEXT, u"TEXT"},       {MDB_MEMO, u"LONGTEXT"},    {MDB_BINARY, u"LONGBINARY"},
    {MDB_OLE, u"LONGBINARY"},  {MDB_REPID, u"TEXT(38)"},   {MDB_NUMERIC, u"DECIMAL"},
};

/// Returns an empty text for a type that the program doesn't have, such as attached files.
QString TypeOf(const JetColumn& column) {
    const auto* found = std::ranges::find(typeNames, column.type, &TypeName::type);
    if (found == std::end(typeNames) || column.calculated)
        return {};
    return column.type == MDB_TEXT ? u"TEXT(%1)"_s.arg(column.size > 0 ? column.size : 255)
                                   : found->name.toString();
}

/// Returns whether only the exchange between the replicas of Jet uses the column.
bool ServesReplication(const JetColumn& column, const std::vector<JetColumn>& columns) {
    const auto has = [&](QStringView name) {
        return std::ranges::any_of(columns, [&](const JetColumn& each) {
            return name.compare(each.name, Qt::CaseInsensitive) == 0;
        });
    };
    if (!has(u"s_Generation") || !has(u"s_Lineage"))
        return false;
    const QStringList own = {u"s_GUID"_s, u"s_Generation"_s, u"s_Lineage"_s, u"s_ColLineage"_s};
    // Gen_Photo is left out only when the table has a column Photo too; otherwise it counts as
    // data.
    return own.contains(column.name, Qt::CaseInsensitive) ||
           (column.name.startsWith("Gen_"_L1) && has(column.name.sliced(4)));
}

void BindStored(Statement& statement, int parameter, const StoredValue& value) {
    const auto bind = [&](const auto& stored) {
        using Type = std::decay_t<decltype(stored)>;
        if constexpr (std::is_same_v<Type, std::nullptr_t>)
            statement.BindNull(parameter);
        else if constexpr (std::is_same_v<Type, QString>)
            statement.BindText(parameter, stored);
        else if constexpr (std::is_same_v<Type, QByteArray>)
            statement.Bind(parameter, QVariant(stored));
        else
            statement.Bind(parameter, stored);
    };
    std::visit(bind, value);
}

}  // namespace

QStringList JetLosses::Lines() const {
    QStringList lines;
    for (const auto& [kind, names] : m_losses.asKeyValueRange())
        lines += kind + u": "_s + names.join(u", ");
    return lines;
}

// Turns a[1] into a(1), sqlite_x into _sqlite_x, since SQLite reserves that prefix, and an empty
// name into _. Then it appends underscores until `isTaken` answers false, so a callback that
// refuses each name would never let it end.
QString FreeJetName(QString name, const std::function<bool(const QString&)>& isTaken) {
    name.replace(u'[', u'(').replace(u']', u')');
    if (name.isEmpty() || name.startsWith("sqlite_"_L1, Qt::CaseInsensitive))
        name.prepend(u'_');
    while (isTaken(name))
        name += u'_';
    return name;
}

JetTableCopier::JetTableCopier(JetTable& from, Connection& to, JetLosses& losses)
    : m_from(from), m_to(to), m_losses(losses) {
    m_declaration.name = FreeJetName(from.Name(), [&](const QString& name) {
        return to.CurrentSchema().FindTable(name) != nullptr;
    });
    if (m_declaration.name != from.Name())
        losses.Add(u"Переименованы"_s, from.Name() + u" → "_s + m_declaration.name);
    for (int column = 0; column < int(from.Columns().size()); ++column)
        AddColumn(column);
}

JetConversion::Table JetTableCopier::Copy(const std::function<void()>& rowDone) {
    qint64 rows = 0;
    try {
        rows = FillTable(rowDone);
    } catch (const DbError& error) {
        // A row that fails leaves `m_declaration` as the constructor made it, so the only key to
        // be found here is the copied counter.
        const auto counter = std::ranges::find_if(m_declaration.columns, &ColumnDeclaration::key);
        if (error.kind() != DbError::Kind::Duplicate || counter == m_declaration.columns.end())
            throw;
        // The engine lets a counter repeat itself unless it is the primary key.
        m_losses.Add(u"Счётчики с повторами стали обычными полями"_s, Place(counter->name));
        counter->key = false;
        // The reading stopped amid the rows, so it must start again. The empty callback keeps rows
        // that were already reported from being reported twice.
        m_from.Rewind();
        rows = FillTable([] {});
    }
    RequireValues();
    ContinueCounter();
    CreateIndexes();
    Statement count(m_to.File(), "SELECT count(*) FROM " + Bracketed(m_declaration.name).toUtf8());
    count.Step();
    return {.name = m_declaration.name, .oldRows = rows, .newRows = count.Int64(0)};
}

void JetTableCopier::AddColumn(int number) {
    const JetColumn& column = m_from.Columns()[number];
    if (ServesReplication(column, m_from.Columns()))
        return;
    // The name is checked against the columns added so far: a[b] followed by a(b) gives a(b) and
    // a(b)_.
    ColumnDeclaration declared = {
        .name = FreeJetName(column.name, [&](const QString& name) { return IsTaken(name); }),
        .type = TypeOf(column)};
    if (declared.type.isEmpty())
        return m_losses.Add(u"Не перенесены поля, которых у программы нет"_s, Place(column.name));
    if (declared.name != column.name)
        m_losses.Add(u"Переименованы"_s, Place(column.name) + u" → "_s + declared.name);
    declared.key =
        column.counter && std::ranges::none_of(m_declaration.columns, &ColumnDeclaration::key);
    if (!declared.key)
        declared.defaultValue = DefaultOf(column, declared);
    m_declaration.Add(declared);
    // Must stay in step with the declaration: FillTable() binds by the position in `m_columns`,
    // while Insert() names the columns in the declaration's order.
    m_columns.push_back({.from = number, .name = declared.name});
}

// Tries Add() on a copy, so the declaration stays as it is and its own rules say what clashes.
bool JetTableCopier::IsTaken(const QString& column) const {
    TableDeclaration declaration = m_declaration;
    try {
        declaration.Add({.name = column});
        return false;
    } catch (const DbError&) {
        return true;
    }
}

// Translates the expression without a leading equals sign, so =Date() is parsed as Date(). One
// that can't be parsed or translated is kept in `m_defaults` under the new names, and the column
// is declared without a default.
QString JetTableCopier::DefaultOf(const JetColumn& column, const ColumnDeclaration& declared) {
    QString text = column.defaultValue.trimmed();
    if (text.startsWith(u'='))
        text = text.sliced(1);
    if (text.isEmpty())
        return {};
    try {
        return DefaultText(Jet::ParseExpression(Jet::Tokens(text)), declared.AdoType(), column.name,
                           m_to.File());
    } catch (const DbError&) {
        m_defaults.push_back({m_declaration.name, declared.name, text});
        return {};
    }
}

qint64 JetTableCopier::FillTable(const std::function<void()>& rowDone) {
    Transaction transaction(m_to);
    m_to.BeforeWrite({});
    // RequireKey() works on a copy, while Insert() still reads `m_declaration` and so names just
    // the columns that have a value to bind.
    TableDeclaration created = m_declaration;
    created.RequireKey();
    m_to.File().Run(created.Text().toUtf8());
    qint64 rows = 0;
    {
        Statement insert = Insert();
        while (m_from.NextRow()) {
            for (int column = 0; column < int(m_columns.size()); ++column) {
                const StoredValue value = m_from.Value(m_columns[column].from);
                // One null is enough to keep RequireValues() from declaring the column NOT NULL.
                m_columns[column].hasNull |= std::holds_alternative<std::nullptr_t>(value);
                BindStored(insert, column + 1, value);
            }
            insert.Step();
            ++rows;
            rowDone();
        }
    }
    // Only now, since Copy() needs the unchanged plan when a row fails and the table is filled
    // again.
    m_declaration = created;
    transaction.Commit();
    return rows;
}

// Columns A and B give two names and two question marks, in the order of the declaration. When no
// column was copied, DEFAULT VALUES still adds one row for each old row, so the counts stay equal.
Statement JetTableCopier::Insert() {
    QStringList names;
    for (const ColumnDeclaration& column : m_declaration.columns)
        names += Bracketed(column.name);
    const QString places = QStringList(names.size(), u"?"_s).join(u", ");
    const QString values = names.isEmpty() ? u"DEFAULT VALUES"_s
                                           : u"(%1) VALUES (%2)"_s.arg(names.join(u", "), places);
    return {m_to.File(),
            u"INSERT INTO %1 %2"_s.arg(Bracketed(m_declaration.name), values).toUtf8()};
}

/// The engine does not check old rows when a field becomes required, so some can lack a value.
void JetTableCopier::RequireValues() {
    TableDeclaration required = m_declaration;
    for (const Column& column : m_columns) {
        const JetColumn& old = m_from.Columns()[column.from];
        ColumnDeclaration& declared = required.Column(column.name);
        // A required field with a single null among 1000 rows stays optional, because NOT NULL
        // would contradict the copied row. Fields of the primary key count as required even if
        // they aren't marked so.
        declared.notNull =
            !declared.key && !column.hasNull && (old.required || IsInKey(column.from));
    }
    Redeclare(m_declaration, required, m_to.File());
    m_declaration = required;
}

QString JetTableCopier::NameOf(int from) const {
    const auto found = std::ranges::find(m_columns, from, &Column::from);
    return found == m_columns.end() ? QString() : found->name;
}

bool JetTableCopier::IsInKey(int from) const {
    return std::ranges::any_of(m_from.Indexes(), [&](const JetIndex& index) {
        return index.primary && std::ranges::any_of(index.columns, [&](const auto& column) {
                   return column.first == from;
               });
    });
}

/// The engine never gives out the numbers of deleted rows again.
void JetTableCopier::ContinueCounter() {
    if (std::ranges::none_of(m_declaration.columns, &ColumnDeclaration::key) ||
        m_from.LastCounter() <= 0)
        return;
    // SQLite notes a table here with its first row, so an empty table counts as 0. If the rows
    // reach 5 and the old counter reached 9, the 9 has to be stored, or the numbers 6 to 9 would
    // come again.
    Statement last(m_to.File(), "SELECT seq FROM sqlite_sequence WHERE name = ?");
    last.BindText(1, m_declaration.name);
    const qint64 used = last.Step() ? last.Int64(0) : 0;
    last.Reset();
    if (used >= m_from.LastCounter())
        return;
    for (const char* sql : {"DELETE FROM sqlite_sequence WHERE name = ?1",
                            "INSERT INTO sqlite_sequence (name, seq) VALUES (?1, ?2)"}) {
        Statement change(m_to.File(), sql);
        change.BindText(1, m_declaration.name);
        change.Bind(2, m_from.LastCounter());
        change.Step();
    }
}

void JetTableCopier::CreateIndexes() {
    std::vector<JetIndex> indexes = m_from.Indexes();
    // Relations add further indexes on the same fields, which would only slow down writing.
    std::ranges::stable_sort(indexes, std::greater<>(), [](const JetIndex& index) {
        // Gives 3 for a unique primary key, 2 for another primary one, 1 for a unique index and 0
        // for a plain one. The strongest of several on the same fields comes first and makes the
        // rest superfluous.
        return 2 * int(index.primary) + int(index.unique);
    });
    QStringList existing;
    for (const ColumnDeclaration& column : m_declaration.columns)
        if (column.key)
            existing += Bracketed(column.name);
    for (const JetIndex& index : indexes) {
        QStringList columns;
        for (const auto& [from, descends] : index.columns)
            if (const QString name = NameOf(from); !name.isEmpty())
                columns += Bracketed(name) + (descends ? u" DESC"_s : QString());
        const QString list = columns.join(u", ");
        // An index that lost a field is left out: a unique one on A and B would otherwise demand
        // that A alone be unique.
        const bool isWhole = columns.size() == qsizetype(index.columns.size());
        if (isWhole && !existing.contains(list)) {
            CreateIndex(index, list);
            existing += list;
        }
    }
}

// The kind of error decides what follows: repeated values turn a unique index into a plain one, a
// syntax error drops the index with a note, and the rest goes to the caller.
void JetTableCopier::CreateIndex(const JetIndex& index, const QString& columns) {
    const QString name =
        index.primary ? u"PrimaryKey"_s : FreeJetName(index.name, [](auto&) { return false; });
    const auto create = [&](const QString& kind) {
        m_to.Execute(u"CREATE %1 %2 ON %3 (%4)"_s.arg(kind, Bracketed(name),
                                                      Bracketed(m_declaration.name), columns));
    };
    try {
        create(index.unique ? u"UNIQUE INDEX"_s : u"INDEX"_s);
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::Duplicate) {
            m_losses.Add(u"Уникальные индексы с повторами стали обычными"_s, Place(index.name));
            create(u"INDEX"_s);
        } else if (error.kind() == DbError::Kind::Syntax) {
            m_losses.Add(u"Не перенесены индексы"_s, Place(index.name));
        } else {
            throw;
        }
    }
}
