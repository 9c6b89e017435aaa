#include "data/replica/member/layout.h"

#include "data/replica/member/marks.h"
#include "data/replica/member/retyping.h"
#include "data/replica/member/stamps.h"
#include "data/rewrite.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

/// Returns what `MSysFields` holds. Of each column only the name is filled in.
Layout ReadIds(Database& file) {
    Statement rows(file,
                   "SELECT t.Id, t.Name, f.Id, f.Name, f.FirstDefault FROM MSysFields AS t "
                   "JOIN MSysFields AS f ON f.TableId = t.Id ORDER BY t.Name");
    Layout layout;
    while (rows.Step()) {
        if (layout.empty() || layout.back().id != rows.Int64(0))
            layout.push_back({.id = rows.Int64(0), .name = rows.Text(1)});
        layout.back().fields.push_back({rows.Int64(2), {.name = rows.Text(3)}, rows.Text(4)});
    }
    return layout;
}

/// Returns the table as the file declares it now. Fields that `known` lacks have the id 0.
MemberTable WithDeclaredFields(const MemberTable& known, Database& file) {
    MemberTable table{.id = known.id, .name = known.name};
    for (const ColumnDeclaration& column : TableDeclaration::Read(known.name, file).columns) {
        const auto field = std::ranges::find_if(
            known.fields, [&](const MemberField& each) { return each.column.name == column.name; });
        if (field == known.fields.end())
            table.fields.push_back({0, column, column.Default()});
        else
            table.fields.push_back({field->id, column, field->firstDefault});
    }
    return table;
}

QStringList UserTables(Database& file) {
    Statement rows(file,
                   "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'MSys%' "
                   "AND name NOT LIKE 'sqlite@_%' ESCAPE '@'");
    QStringList names;
    while (rows.Step())
        names += rows.Text(0);
    return names;
}

/// Throws when a table of another program has no declared key, since compaction would renumber its
/// rows.
void RequireLastingKey(const QString& table, Database& file) {
    Statement withoutRowid(file, "SELECT 1 FROM pragma_table_list(?) WHERE wr");
    withoutRowid.BindText(1, table);
    if (withoutRowid.Step())
        throw DbError(
            DbError::Kind::Other,
            u"Таблица '%1' создана другой программой, и реплицировать её нельзя."_s.arg(table));
    const TableDeclaration declaration = TableDeclaration::Read(table, file);
    if (std::ranges::none_of(declaration.columns, &ColumnDeclaration::key))
        Rebuild(declaration, file);
}

void GiveIds(MemberTable& table, bool isNew) {
    for (MemberField& field : table.fields) {
        if (field.id != 0)
            continue;
        // Each member would fill a new counter with different numbers.
        if (field.column.key && !isNew)
            throw DbError(
                DbError::Kind::Other,
                u"В реплицируемую таблицу '%1' нельзя добавить счётчик."_s.arg(table.name));
        field.id = RandomId();
    }
}

qint64 IdAfterRetyping(qint64 fieldId) {
    return IdOf(QByteArray::number(fieldId));
}

}  // namespace

const MemberField* MemberTable::Find(qint64 fieldId) const {
    const auto field = std::ranges::find(fields, fieldId, &MemberField::id);
    return field == fields.end() ? nullptr : &*field;
}

TableDeclaration MemberTable::Declaration() const {
    TableDeclaration declaration{.name = name};
    for (const MemberField& field : fields)
        declaration.columns.push_back(field.column);
    return declaration;
}

QString MemberTable::FieldList() const {
    QStringList names;
    for (const MemberField& field : fields)
        names += Bracketed(field.column.name);
    return names.join(u", "_s);
}

int MemberTable::KeyPlace() const {
    return int(std::ranges::find_if(fields, [](const auto& field) { return field.column.key; }) -
               fields.begin());
}

void CreateLayoutTable(Database& file) {
    // The row of a table has no TableId.
    file.Run(
        "CREATE TABLE MSysFields (Id INTEGER PRIMARY KEY, TableId INTEGER, Name TEXT, "
        "FirstDefault TEXT); CREATE INDEX [MSysFields.Name] ON MSysFields (TableId, Name)");
}

Layout ReadLayout(Database& file) {
    Layout layout;
    for (const MemberTable& known : ReadIds(file)) {
        layout.push_back(WithDeclaredFields(known, file));
        if (layout.back().fields.size() != known.fields.size() || layout.back().Find(0))
            throw DbError(
                DbError::Kind::Other,
                u"Структура таблицы '%1' в файле \"%2\" изменена другой программой. "
                u"Синхронизация с этим файлом невозможна."_s.arg(known.name, file.Path()));
    }
    return layout;
}

void WriteLayout(Database& file, const Layout& layout) {
    file.Run("DELETE FROM MSysFields");
    Statement insert(file, "INSERT INTO MSysFields VALUES (?, nullif(?, 0), ?, ?)");
    const auto add = [&](qint64 id, qint64 tableId, const QString& name, const QString& value) {
        insert.Bind(1, id);
        insert.Bind(2, tableId);
        insert.BindText(3, name);
        insert.BindText(4, value);
        insert.Step();
    };
    for (const MemberTable& table : layout) {
        add(table.id, 0, table.name, {});
        for (const MemberField& field : table.fields)
            add(field.id, table.id, field.column.name, field.firstDefault);
    }
}

const MemberTable* FindTable(const Layout& layout, qint64 tableId) {
    const auto table = std::ranges::find(layout, tableId, &MemberTable::id);
    return table == layout.end() ? nullptr : &*table;
}

Layout UpdateLayout(Database& file) {
    const Layout before = ReadIds(file);
    Layout layout;
    Layout added;
    for (const QString& name : UserTables(file)) {
        const auto known = std::ranges::find(before, name, &MemberTable::name);
        const bool isNew = known == before.end();
        if (isNew)
            RequireLastingKey(name, file);
        MemberTable table =
            WithDeclaredFields(isNew ? MemberTable{RandomId(), name} : *known, file);
        GiveIds(table, isNew);
        if (isNew) {
            CreateMarkTriggers(file, name, table.id);
            added.push_back(table);
        }
        layout.push_back(std::move(table));
    }
    WriteLayout(file, layout);
    return added;
}

void KeepFieldId(Database& file, const QString& table, const QString& field,
                 const QString& newName) {
    Layout layout = ReadIds(file);
    for (MemberTable& each : layout)
        for (MemberField& known : each.fields)
            if (each.name == table && known.column.name == field)
                known.column.name = newName;
    WriteLayout(file, layout);
}

qint64 RenewFieldId(Database& file, const QString& table, const ColumnDeclaration& newColumn,
                    int oldType) {
    Layout layout = ReadIds(file);
    const auto known = std::ranges::find(layout, table, &MemberTable::name);
    if (known == layout.end())
        return 0;
    for (MemberField& each : known->fields) {
        if (each.column.name != newColumn.name)
            continue;
        each.id = IdAfterRetyping(each.id);
        each.firstDefault = RetypeDefault(each.firstDefault, newColumn, oldType, file);
    }
    WriteLayout(file, layout);
    return known->id;
}

const MemberField* FindRetyped(const MemberTable& table, qint64 fieldId) {
    // Several changes may have been made since the last exchange.
    constexpr int mostChanges = 100;
    for (int change = 0; change < mostChanges; ++change) {
        fieldId = IdAfterRetyping(fieldId);
        if (const MemberField* field = table.Find(fieldId))
            return field;
    }
    return nullptr;
}

}  // namespace Replica
