#include "data/jetfile/jetcopy.h"

#include "data/connection.h"
#include "data/declaration.h"
#include "data/file/filebackend.h"
#include "data/jet/parser.h"
#include "data/jetfile/jetobjects.h"
#include "data/jetfile/jettable.h"
#include "data/rewrite.h"

#include <QMap>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

struct TypeName {
    int type;
    QStringView name;
};

constexpr TypeName typeNames[] = {
    {MDB_BOOL, u"YESNO"},      {MDB_BYTE, u"INTEGER"},   {MDB_INT, u"INTEGER"},
    {MDB_LONGINT, u"INTEGER"}, {0x13, u"INTEGER"},       {MDB_MONEY, u"CURRENCY"},
    {MDB_FLOAT, u"DOUBLE"},    {MDB_DOUBLE, u"DOUBLE"},  {MDB_DATETIME, u"DATETIME"},
    {MDB_TEXT, u"TEXT"},       {MDB_MEMO, u"LONGTEXT"},  {MDB_BINARY, u"LONGBINARY"},
    {MDB_OLE, u"LONGBINARY"},  {MDB_REPID, u"TEXT(38)"}, {MDB_NUMERIC, u"DECIMAL"},
};

/// Returns an empty text for a type that the program doesn't have, such as attached files.
QString TypeOf(const JetColumn& column) {
    const auto* found = std::ranges::find(typeNames, column.type, &TypeName::type);
    if (found == std::end(typeNames) || column.calculated)
        return {};
    return column.type == MDB_TEXT ? u"TEXT(%1)"_s.arg(column.size > 0 ? column.size : 255)
                                   : found->name.toString();
}

/// Returns the name in a form that the new file accepts and that nothing else has yet.
QString FreeName(QString name, const std::function<bool(const QString&)>& isTaken) {
    name.replace(u'[', u'(').replace(u']', u')');
    if (name.isEmpty() || name.startsWith("sqlite_"_L1, Qt::CaseInsensitive))
        name.prepend(u'_');
    while (isTaken(name))
        name += u'_';
    return name;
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

/// The losses of one kind, each with its text.
class Losses {
public:
    void Add(const QString& kind, const QString& what) { m_losses[kind] += what; }

    QStringList Lines() const {
        QStringList lines;
        for (const auto& [kind, names] : m_losses.asKeyValueRange())
            lines += kind + u": "_s + names.join(u", ");
        return lines;
    }

private:
    QMap<QString, QStringList> m_losses;
};

/// Copies one table with its rows, counter and indexes.
class TableCopier {
public:
    TableCopier(JetTable& from, Connection& to, Losses& losses)
        : m_from(from), m_to(to), m_losses(losses) {
        m_declaration.name = FreeName(from.Name(), [&](const QString& name) {
            return to.CurrentSchema().FindTable(name) != nullptr;
        });
        if (m_declaration.name != from.Name())
            losses.Add(u"Переименованы"_s, from.Name() + u" → "_s + m_declaration.name);
        for (int column = 0; column < int(from.Columns().size()); ++column)
            AddColumn(column);
    }

    /// Returns the defaults that the new table lacks.
    const std::vector<JetConversion::CalculatedDefault>& Defaults() const { return m_defaults; }

    JetConversion::Table Copy(const std::function<void()>& rowDone) {
        qint64 rows = 0;
        try {
            rows = FillTable(rowDone);
        } catch (const DbError& error) {
            const auto counter =
                std::ranges::find_if(m_declaration.columns, &ColumnDeclaration::key);
            if (error.kind() != DbError::Kind::Duplicate || counter == m_declaration.columns.end())
                throw;
            // The engine lets a counter repeat itself unless it is the primary key.
            m_losses.Add(u"Счётчики с повторами стали обычными полями"_s, Place(counter->name));
            counter->key = false;
            m_from.Rewind();
            rows = FillTable([] {});
        }
        RequireValues();
        ContinueCounter();
        CreateIndexes();
        return {.name = m_declaration.name,
                .oldRows = std::max(rows, m_from.RowCount()),
                .newRows = rows};
    }

private:
    struct Column {
        int from;
        QString name;
        bool hasNull = false;
    };

    QString Place(const QString& column) const { return m_from.Name() + u'.' + column; }

    void AddColumn(int number) {
        const JetColumn& column = m_from.Columns()[number];
        if (ServesReplication(column, m_from.Columns()))
            return;
        ColumnDeclaration declared = {
            .name = FreeName(column.name, [&](const QString& name) { return IsTaken(name); }),
            .type = TypeOf(column)};
        if (declared.type.isEmpty())
            return m_losses.Add(u"Не перенесены поля, которых у программы нет"_s,
                                Place(column.name));
        if (declared.name != column.name)
            m_losses.Add(u"Переименованы"_s, Place(column.name) + u" → "_s + declared.name);
        declared.key =
            column.counter && std::ranges::none_of(m_declaration.columns, &ColumnDeclaration::key);
        if (!declared.key)
            declared.defaultValue = DefaultOf(column, declared);
        m_declaration.Add(declared);
        m_columns.push_back({.from = number, .name = declared.name});
    }

    bool IsTaken(const QString& column) const {
        TableDeclaration declaration = m_declaration;
        try {
            declaration.Add({.name = column});
            return false;
        } catch (const DbError&) {
            return true;
        }
    }

    QString DefaultOf(const JetColumn& column, const ColumnDeclaration& declared) {
        QString text = column.defaultValue.trimmed();
        if (text.startsWith(u'='))
            text = text.sliced(1);
        if (text.isEmpty())
            return {};
        try {
            return DefaultText(Jet::ParseExpression(Jet::Tokens(WithTrueAndFalse(text))),
                               declared.AdoType(), column.name, m_to.File());
        } catch (const DbError&) {
            m_defaults.push_back({m_declaration.name, declared.name, text});
            return {};
        }
    }

    /// Creates the table and copies the rows. When that fails, the table is gone again.
    qint64 FillTable(const std::function<void()>& rowDone) {
        Transaction transaction(m_to);
        m_to.BeforeWrite({});
        TableDeclaration created = m_declaration;
        created.RequireKey();
        m_to.File().Run(created.Text().toUtf8());
        qint64 rows = 0;
        {
            Statement insert = Insert();
            while (m_from.NextRow()) {
                for (int column = 0; column < int(m_columns.size()); ++column) {
                    const StoredValue value = m_from.Value(m_columns[column].from);
                    m_columns[column].hasNull |= std::holds_alternative<std::nullptr_t>(value);
                    BindStored(insert, column + 1, value);
                }
                insert.Step();
                ++rows;
                rowDone();
            }
        }
        m_declaration = created;
        transaction.Commit();
        return rows;
    }

    Statement Insert() {
        QStringList names;
        for (const ColumnDeclaration& column : m_declaration.columns)
            names += Bracketed(column.name);
        const QString places = QStringList(names.size(), u"?"_s).join(u", ");
        const QString values = names.isEmpty()
                                   ? u"DEFAULT VALUES"_s
                                   : u"(%1) VALUES (%2)"_s.arg(names.join(u", "), places);
        return {m_to.File(),
                u"INSERT INTO %1 %2"_s.arg(Bracketed(m_declaration.name), values).toUtf8()};
    }

    /// The engine does not check old rows when a field becomes required, so some can lack a value.
    void RequireValues() {
        TableDeclaration required = m_declaration;
        for (const Column& column : m_columns) {
            const JetColumn& old = m_from.Columns()[column.from];
            ColumnDeclaration& declared = required.Column(column.name);
            declared.notNull =
                !declared.key && !column.hasNull && (old.required || IsInKey(column.from));
        }
        Redeclare(m_declaration, required, m_to.File());
        m_declaration = required;
    }

    /// Returns an empty text for a column that was left out.
    QString NameOf(int from) const {
        const auto found = std::ranges::find(m_columns, from, &Column::from);
        return found == m_columns.end() ? QString() : found->name;
    }

    bool IsInKey(int from) const {
        return std::ranges::any_of(m_from.Indexes(), [&](const JetIndex& index) {
            return index.primary && std::ranges::any_of(index.columns, [&](const auto& column) {
                       return column.first == from;
                   });
        });
    }

    /// The engine never gives out the numbers of deleted rows again.
    void ContinueCounter() {
        if (std::ranges::none_of(m_declaration.columns, &ColumnDeclaration::key) ||
            m_from.LastCounter() <= 0)
            return;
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

    void CreateIndexes() {
        std::vector<JetIndex> indexes = m_from.Indexes();
        // Relations add further indexes on the same fields, which would only slow down writing.
        std::ranges::stable_sort(indexes, std::greater<>(), [](const JetIndex& index) {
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
            const bool isWhole = columns.size() == qsizetype(index.columns.size());
            if (isWhole && !existing.contains(list)) {
                CreateIndex(index, list);
                existing += list;
            }
        }
    }

    void CreateIndex(const JetIndex& index, const QString& columns) {
        const QString name =
            index.primary ? u"PrimaryKey"_s : FreeName(index.name, [](auto&) { return false; });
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

    JetTable& m_from;
    Connection& m_to;
    Losses& m_losses;
    TableDeclaration m_declaration;
    std::vector<Column> m_columns;
    std::vector<JetConversion::CalculatedDefault> m_defaults;
};

bool Understands(Connection& connection, const QString& sql) {
    try {
        connection.Describe(sql);
        return true;
    } catch (const DbError&) {
        return false;
    }
}

/// A view may use another one, so those that fail are tried again after the others.
QStringList CreateViews(std::vector<JetQuery> queries, Connection& to, Losses& losses) {
    QStringList created;
    for (bool goesOn = true; goesOn;) {
        const size_t before = queries.size();
        std::erase_if(queries, [&](const JetQuery& query) {
            const QString sql = query.Sql();
            if (sql.isEmpty() || !Understands(to, sql))
                return false;
            const QString name = FreeName(query.name, [&](const QString& taken) {
                return to.CurrentSchema().FindTable(taken) || to.CurrentSchema().FindView(taken);
            });
            to.Execute(u"CREATE VIEW %1 AS "_s.arg(Bracketed(name)) + sql);
            created += name;
            return true;
        });
        goesOn = queries.size() < before;
    }
    for (const JetQuery& query : queries)
        losses.Add(
            u"Не перенесены запросы, которые программа не понимает или которые меняют "
            u"данные"_s,
            query.name);
    return created;
}

}  // namespace

JetConversion CopyJetFile(JetFile& from, const QString& target,
                          const std::function<void(int, const QString&)>& progress) {
    Connection to;
    to.Open(target);
    // The new file is nobody's yet and is deleted after a failure, so no journal needs to be on
    // disk.
    to.File().Run("PRAGMA journal_mode = MEMORY; PRAGMA cache_size = -200000");

    const std::vector<MdbCatalogEntry*> tables = from.Tables();
    qint64 total = 1;
    for (MdbCatalogEntry* entry : tables)
        total += JetTable(from, *entry).RowCount();

    JetConversion conversion;
    Losses losses;
    Transaction transaction(to);
    qint64 done = 0;
    int shown = -1;
    for (MdbCatalogEntry* entry : tables) {
        JetTable table(from, *entry);
        const auto tell = [&] {
            // Views and the end of the transaction are still to come.
            const int percent = int(std::min<qint64>(99, 100 * done / total));
            if (percent != std::exchange(shown, percent))
                progress(percent, table.Name());
        };
        TableCopier copier(table, to, losses);
        conversion.tables.push_back(copier.Copy([&] {
            ++done;
            tell();
        }));
        conversion.defaults.insert(conversion.defaults.end(), copier.Defaults().begin(),
                                   copier.Defaults().end());
    }
    JetFile::AllowOneMinute();
    JetObjects objects = JetObjects::Read(from);
    JetFile::AllowAnyTime();
    conversion.views = CreateViews(std::move(objects.queries), to, losses);
    for (const QString& table : objects.linkedTables)
        losses.Add(u"Не перенесены связанные таблицы, записи которых лежат в других файлах"_s,
                   table);
    for (const QString& relation : objects.relations)
        losses.Add(u"Не перенесены связи, которые проверяла сама база данных"_s, relation);
    transaction.Commit();
    conversion.losses = losses.Lines();
    return conversion;
}
