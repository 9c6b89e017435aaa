#include "data/odbc/catalogue/columnchanger.h"

#include "data/declaration.h"
#include "data/indexnames.h"
#include "data/jet/parser.h"
#include "data/recordset.h"
#include "data/sqlite/fieldrule.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Contains the converted values until the old column is dropped.
const QString retypedColumn = u"MSysRetyped"_s;
/// One statement writes this many values. SQL Server can bind about 2000 at most.
constexpr int rowsPerStatement = 500;

/// Returns the error for a change that the schema does not allow. Callers recognise it by its
/// number.
DbError Refusal(const QString& text) {
    return {DbError::Kind::Syntax, text};
}

/// Returns the value as the new column takes it. An empty text counts as Null.
QVariant Converted(const QVariant& value, const FieldRule& rule, const QString& row) {
    if (value.typeId() == QMetaType::QString && value.toString().isEmpty())
        return Values::Null();
    try {
        return ConvertFor(rule, value);
    } catch (const DbError& error) {
        throw DbError(error.kind(), error.Text() + u" Запись: "_s + row + u'.');
    }
}

}  // namespace

ColumnChanger::ColumnChanger(Connection& connection, ServerLink& link,
                             const ServerCatalogue& catalogue, const QString& table,
                             const QString& column)
    : m_connection(connection), m_link(link), m_catalogue(catalogue), m_transaction(connection) {
    m_connection.BeforeWrite({});
    // Another user may have changed the table since it was read.
    m_link.NoteSchemaChange();
    const SchemaTable* found = m_catalogue.FindTable(table);
    if (!found)
        throw DbError::NoTable(table);
    if (!found->Find(column))
        throw DbError::NoField(column);
    m_table = *found;
    m_column = *found->Find(column);
}

void ColumnChanger::Commit() {
    m_catalogue.RefreshViewsOver(m_table.name);
    m_transaction.Commit();
}

void ColumnChanger::Run(const QString& statement) {
    m_link.NoteSchemaChange();
    m_link.Run(statement);
}

void ColumnChanger::RunJet(const QString& sql) {
    Run(m_link.Texts().translate(sql, {}));
}

QString ColumnChanger::Ask(const QString& query, const QString& column) {
    return m_link.Run(query, {m_table.name, column}).FirstValue().toString();
}

std::vector<SchemaIndex> ColumnChanger::TakeIndexes() {
    std::vector<SchemaIndex> indexes = m_catalogue.ReadIndexes(m_table.name);
    std::erase_if(indexes, [&](const SchemaIndex& index) {
        return index.primary || !index.columns.contains(m_column.name);
    });
    for (SchemaIndex& index : indexes) {
        Run(Texts().dropIndex(m_table.name, index.name));
        index.name = ServerCatalogue::ShortIndexName(m_table.name, index.name);
    }
    return indexes;
}

void ColumnChanger::PutIndexes(const std::vector<SchemaIndex>& indexes) {
    for (const SchemaIndex& index : indexes) {
        QStringList columns;
        for (const QString& column : index.columns)
            columns += Bracketed(column);
        const QString sql = index.unique ? u"CREATE UNIQUE INDEX %1 ON %2 (%3) WITH IGNORE NULL"_s
                                         : u"CREATE INDEX %1 ON %2 (%3)"_s;
        RunJet(sql.arg(Bracketed(index.name), Bracketed(m_table.name), columns.join(u", ")));
    }
}

QString ColumnChanger::DropDefault() {
    const QString name = Ask(Texts().defaultName, m_column.name);
    if (!name.isEmpty())
        Run(Texts().dropDefault(m_table.name, name));
    return name;
}

void ColumnChanger::RenameColumn(const QString& column, const QString& newName) {
    Run(Texts().renameColumn(m_table.name, column, newName, Ask(Texts().defaultName, column)));
}

void ColumnChanger::DropColumn() {
    RunJet(
        u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(Bracketed(m_table.name), Bracketed(m_column.name)));
}

void ColumnChanger::SetNullable(bool nullable) {
    if (m_column.nullable == nullable || m_column.counter ||
        (nullable && m_column.type == Ado::Boolean))
        return;
    const QString type = Ask(Texts().declaredType, m_column.name);
    const std::vector<SchemaIndex> indexes = TakeIndexes();
    Run(Texts().setNullable(m_table.name, m_column.name, type, nullable));
    PutIndexes(indexes);
}

void ColumnChanger::SetDefault(const QString& jetText) {
    if (m_column.counter)
        return;
    const QString name = DropDefault();
    // A yes/no column always gets a default, since it can't be Null.
    const bool isNone = jetText.trimmed().isEmpty();
    if (isNone && m_column.type != Ado::Boolean)
        return;
    Run(Texts().addDefault(m_table.name, m_column.name, name, isNone ? u"0"_s : jetText));
}

void ColumnChanger::Rename(const QString& newName) {
    if (const SchemaColumn* other = m_table.Find(newName); other && other->name != m_column.name)
        throw Refusal(u"В таблице '%1' уже есть поле '%2'."_s.arg(m_table.name, newName));
    std::vector<SchemaIndex> indexes = TakeIndexes();
    RenameColumn(m_column.name, newName);
    for (SchemaIndex& index : indexes) {
        const QStringList oldColumns = index.columns;
        std::replace(index.columns.begin(), index.columns.end(), m_column.name, newName);
        index.name = IndexNameAfterRenaming(index.name, oldColumns, index.columns);
    }
    PutIndexes(indexes);
}

void ColumnChanger::Retype(const QString& definition) {
    const QString add = u"ALTER TABLE %1 ADD COLUMN "_s.arg(Bracketed(m_table.name));
    const Jet::ColumnDefinition wanted =
        std::get<Jet::AddColumn>(Jet::Parse(Jet::Tokens(add + definition))).column;
    if (m_column.counter || wanted.primaryKey)
        throw Refusal(u"Тип счётчика '%1' нельзя изменить."_s.arg(m_column.name));

    std::vector<SchemaIndex> indexes = TakeIndexes();
    QString type = definition.sliced(Jet::Tokens(definition)[1].start);
    // A unique index allows only Null to occur in several rows.
    if (std::ranges::any_of(indexes, &SchemaIndex::unique) && wanted.type != u"YESNO")
        type = wanted.type + (wanted.size > 0 ? u"(%1)"_s.arg(wanted.size) : QString());
    RunJet(add + Bracketed(retypedColumn) + u' ' + type);
    CopyValuesTo(retypedColumn);
    DropDefault();
    DropColumn();
    RenameColumn(retypedColumn, m_column.name);

    if (!ServerCatalogue::SuitsIndex(*m_catalogue.FindTable(m_table.name)->Find(m_column.name)))
        std::erase_if(indexes,
                      [](const SchemaIndex& index) { return IsAutomaticIndex(index.name); });
    PutIndexes(indexes);
}

/// Converts the values here and not on the server, which would cut a fraction to six digits, write
/// a date in English and read "05.03.2024" as 3 May.
void ColumnChanger::CopyValuesTo(const QString& column) {
    const SchemaColumn target = *m_catalogue.FindTable(m_table.name)->Find(column);
    const FieldRule rule{m_column.name, target.type, target.size};
    const QString& key = m_table.key;
    if (key.isEmpty())
        throw Refusal(
            u"На сервере тип поля можно изменить только в таблице со счётчиком записей."_s);
    const QString page = u"SELECT TOP %1 %2, %3 FROM %4 WHERE %3 IS NOT NULL"_s.arg(
        QString::number(rowsPerStatement), Bracketed(key), Bracketed(m_column.name),
        Bracketed(m_table.name));

    for (QString after;;) {
        Recordset rows;
        rows.Open(page + after + u" ORDER BY "_s + Bracketed(key), m_connection, Recordset::Static);
        if (rows.Eof())
            return;
        QStringList keys;
        QVariantList values;
        for (; !rows.Eof(); rows.MoveNext()) {
            const QString id = QString::number(rows.Fields(0).Value().toLongLong());
            after = u" AND %1 > %2"_s.arg(Bracketed(key), id);
            if (const QVariant value = Converted(rows.Fields(1).Value(), rule, key + u'=' + id);
                Values::HasValue(value)) {
                keys += id;
                values.append(value);
            }
        }
        if (!keys.isEmpty())
            m_link.Run(u"UPDATE %1 SET %2 = CASE %3 WHEN %4 THEN ? END WHERE %3 IN (%5)"_s.arg(
                           StandardName(m_table.name), StandardName(column), StandardName(key),
                           keys.join(u" THEN ? WHEN "), keys.join(u", ")),
                       values);
    }
}

void ColumnChanger::Drop() {
    for (const CatalogueIndex& index : m_catalogue.Indexes(m_table.name)) {
        if (index.columns.contains(m_column.name))
            throw Refusal(u"Поле '%1' нельзя удалить: оно входит в индекс '%2'."_s.arg(
                m_column.name, index.name));
    }
    TakeIndexes();
    DropDefault();
    try {
        DropColumn();
    } catch (const DbError& error) {
        const QString dropObstacle = Texts().dropObstacle(m_table.name, error.Text());
        if (dropObstacle.isEmpty() || m_link.LostTransaction())
            throw;
        Run(dropObstacle);
        DropColumn();
    }
}
