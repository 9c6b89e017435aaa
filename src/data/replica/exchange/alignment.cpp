#include "data/replica/exchange/alignment.h"

#include "data/jet/tokens.h"
#include "data/replica/exchange/storedrows.h"
#include "data/replica/member/marks.h"
#include "data/replica/member/retyping.h"
#include "data/rewrite.h"
#include "data/sqlite/database.h"
#include "util/values/compare.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

/// Returns the statements that made the views of a file, or the indexes of one table, by name.
std::map<QString, QString> Definitions(Database& file, const QString& indexedTable = {}) {
    Statement rows(file,
                   "SELECT name, sql FROM sqlite_schema WHERE sql IS NOT NULL AND "
                   "iif(?1 = '', type = 'view', type = 'index' AND tbl_name = ?1)");
    rows.BindText(1, indexedTable);
    std::map<QString, QString> definitions;
    while (rows.Step())
        definitions[rows.Text(0)] = rows.Text(1);
    return definitions;
}

QStringList ColumnNames(const TableDeclaration& table) {
    QStringList names;
    for (const ColumnDeclaration& column : table.columns)
        names += column.name;
    return names;
}

/// Returns what a row gets in a field that no longer takes Null.
QString FillerOf(const ColumnDeclaration& column) {
    if (column.IsText())
        return u"''"_s;
    return column.Default().isEmpty() ? u"0"_s : column.Default();
}

/// Returns the rows whose present version `model` has never seen.
std::vector<RowEntry> UnseenRows(Database& file, Database& model, qint64 tableId) {
    std::vector<RowEntry> unseen;
    WalkLedgers(file, model, tableId, [&](RowEntry& own, RowEntry& known) {
        if (own.IsHere() && !known.stamps.Contains(own.stamps.Greatest()))
            unseen.push_back(std::move(own));
    });
    return unseen;
}

/// Keeps the values at `place` of the rows with these sorted keys.
void KeepMisfits(Database& file, const MemberTable& table, int place,
                 const std::vector<qint64>& keys, Database& model, ConflictLog& conflicts) {
    if (keys.empty())
        return;
    StoredRows rows(file, table);
    for (const RowEntry& entry : UnseenRows(file, model, table.id))
        if (std::ranges::binary_search(keys, entry.key))
            conflicts.Keep(table, entry, rows.Read(entry.key), place);
}

}  // namespace

void CarryRetypedFields(Database& file, Layout& own, Database& model, const Layout& wanted,
                        ConflictLog& conflicts) {
    for (MemberTable& table : own) {
        const MemberTable* newTable = FindTable(wanted, table.id);
        for (int place = 0; place < int(table.fields.size()); ++place) {
            MemberField& field = table.fields[place];
            const MemberField* retyped =
                newTable && !newTable->Find(field.id) ? FindRetyped(*newTable, field.id) : nullptr;
            if (!retyped)
                continue;
            ColumnDeclaration column = retyped->column;
            column.name = field.column.name;
            // The fields get their final declarations when all rows have arrived.
            column.notNull = false;
            const int oldType = field.column.AdoType();
            const RetypedRows rows = FindRetypedRows(table.name, column, oldType, file);
            field.id = retyped->id;
            KeepMisfits(file, table, place, rows.misfits, model, conflicts);
            // They are created anew when all rows have arrived: unequal texts may be equal numbers.
            TakeIndexes(table.name, column.name, file);
            RetypeInPlace(TableDeclaration::Read(table.name, file), column, oldType, file,
                          rows.misfits);
            field = {retyped->id, column, retyped->firstDefault};
            MarkRows(file, table.id, rows.misfits);
            MarkRows(file, table.id, rows.changed);
        }
    }
}

void Alignment::Begin(ConflictLog& conflicts) {
    for (const MemberTable& table : m_own)
        KeepUnseenValues(table, conflicts);
    DropOtherViewsAndIndexes();
    for (const MemberTable& table : m_own)
        if (!FindTable(m_wanted, table.id))
            Run(u"DROP TABLE "_s + Bracketed(table.name));
    for (const MemberTable& table : m_wanted) {
        if (const MemberTable* own = FindTable(m_own, table.id)) {
            ChangeFields(*own, table);
        } else {
            Run(table.Declaration().Text());
            CreateMarkTriggers(m_file, table.name, table.id);
        }
    }
    WriteLayout(m_file, m_wanted);
}

void Alignment::KeepUnseenValues(const MemberTable& table, ConflictLog& conflicts) {
    const MemberTable* wanted = FindTable(m_wanted, table.id);
    std::vector<int> dropped;
    for (int place = 0; place < int(table.fields.size()); ++place)
        if (!wanted || !wanted->Find(table.fields[place].id))
            dropped.push_back(place);
    if (dropped.empty())
        return;

    StoredRows rows(m_file, table);
    for (const RowEntry& entry : UnseenRows(m_file, m_model, table.id)) {
        const QVariantList values = rows.Read(entry.key);
        for (const int place : dropped)
            if (!IsBlank(values[place]))
                conflicts.Keep(table, entry, values, place);
    }
}

void Alignment::DropOtherViewsAndIndexes() {
    for (const auto& [view, sql] : Definitions(m_file))
        Run(u"DROP VIEW "_s + Bracketed(view));
    for (const MemberTable& table : m_own) {
        std::map<QString, QString> wanted = Definitions(m_model, table.name);
        for (const auto& [index, sql] : Definitions(m_file, table.name))
            if (wanted[index] != sql)
                Run(u"DROP INDEX "_s + Bracketed(index));
    }
}

void Alignment::ChangeFields(const MemberTable& own, const MemberTable& wanted) {
    const QString table = Bracketed(own.name);
    const auto declared = [&] { return TableDeclaration::Read(own.name, m_file); };
    // Fields may have swapped their names, so each gets a temporary one first.
    std::map<QString, QString> newNames;
    for (const MemberField& field : own.fields) {
        const QString& name = field.column.name;
        const MemberField* kept = wanted.Find(field.id);
        if (kept && kept->column.name == name)
            continue;
        TakeIndexes(own.name, name, m_file);
        if (kept) {
            const QString temporary = u"MSysField%1"_s.arg(newNames.size());
            RenameInPlace(declared(), name, temporary, {}, m_file);
            newNames[temporary] = kept->column.name;
        } else {
            Run(u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(table, Bracketed(name)));
        }
    }
    for (const auto& [temporary, name] : newNames)
        RenameInPlace(declared(), temporary, name, {}, m_file);

    for (const MemberField& field : wanted.fields) {
        if (own.Find(field.id))
            continue;
        const ColumnDeclaration added{.name = field.column.name,
                                      .type = field.column.type,
                                      .defaultValue = field.firstDefault};
        Run(u"ALTER TABLE %1 ADD COLUMN %2"_s.arg(table, added.Text()));
    }

    const TableDeclaration before = declared();
    TableDeclaration relaxed = before;
    for (const MemberField& field : wanted.fields)
        if (!field.column.key && !field.column.notNull)
            relaxed.Column(field.column.name).notNull = false;
    Redeclare(before, relaxed, m_file);
}

void Alignment::Finish() {
    for (const MemberTable& table : m_wanted) {
        Declare(table);
        CreateIndexes(table);
    }
    for (const auto& [view, sql] : Definitions(m_model))
        Run(sql);
}

void Alignment::AddMissingIndexes() {
    for (const MemberTable& table : m_wanted)
        CreateIndexes(table);
}

void Alignment::Declare(const MemberTable& wanted) {
    TableDeclaration before = TableDeclaration::Read(wanted.name, m_file);
    const TableDeclaration after = wanted.Declaration();
    for (const ColumnDeclaration& column : after.columns) {
        if (column.key)
            continue;
        const ColumnDeclaration& old = before.Column(column.name);
        if (old.defaultValue != column.defaultValue)
            WriteOutDefault(wanted.name, old, m_file);
        if (column.notNull && !old.notNull)
            ReplaceValues(wanted, column, u"NULL"_s, FillerOf(column));
    }
    if (ColumnNames(before) == ColumnNames(after))
        Redeclare(before, after, m_file);
    else
        Rebuild(after, m_file);
}

void Alignment::CreateIndexes(const MemberTable& table) {
    const std::map<QString, QString> own = Definitions(m_file, table.name);
    const std::map<QString, QStringList> unique = UniqueIndexes(m_model, table.name);
    for (const auto& [index, sql] : Definitions(m_model, table.name)) {
        if (own.contains(index))
            continue;
        if (const auto fields = unique.find(index); fields != unique.end())
            PrepareForUniqueIndex(table, fields->second);
        Run(sql);
    }
}

/// Throws when two rows have the same values. Empty texts become Null first, as they did in the
/// master, since only Null may stand in many rows.
void Alignment::PrepareForUniqueIndex(const MemberTable& table, const QStringList& fields) {
    TableDeclaration declaration = table.Declaration();
    QStringList names;
    for (const QString& field : fields) {
        const ColumnDeclaration& column = declaration.Column(field);
        if (column.IsText() && !column.notNull)
            ReplaceValues(table, column, u"''"_s, u"NULL"_s);
        names += Bracketed(field);
    }
    Statement repeated(
        m_file,
        u"SELECT %1 FROM %2 WHERE %3 IS NOT NULL GROUP BY %1 "
        u"HAVING count(*) > 1"_s
            .arg(names.join(u", "_s), Bracketed(table.name), names.join(u" IS NOT NULL AND "_s))
            .toUtf8());
    if (!repeated.Step())
        return;
    QVariantList values;
    for (const QString& field : fields)
        values += repeated.Value(int(values.size()), declaration.Column(field).AdoType());
    throw ClashError(table.name, fields, values);
}

/// `from` and `to` are SQLite's literals. Those of a text both mean that it is empty, and every
/// file replaces them alike. So only the other rows travel: a mark would cost unsent edits
/// elsewhere.
void Alignment::ReplaceValues(const MemberTable& table, const ColumnDeclaration& column,
                              const QString& from, const QString& to) {
    const QString field = Bracketed(column.name);
    const QString condition = field + u" IS "_s + from;
    if (!column.IsText())
        MarkRows(m_file, table.name, table.id, condition);
    Run(u"UPDATE %1 SET %2 = %3 WHERE %4"_s.arg(Bracketed(table.name), field, to, condition));
}

Filter Alignment::WithNewNames(Filter filter) const {
    const auto own = std::ranges::find_if(m_own, [&](const MemberTable& table) {
        return Values::SameText(table.name, filter.table);
    });
    const MemberTable* wanted = own == m_own.end() ? nullptr : FindTable(m_wanted, own->id);
    if (!wanted)
        return filter;
    const Jet::Tokens tokens(filter.condition);
    // From the end, so that the places of the tokens stay true. The last token ends the text.
    for (size_t index = tokens.Size() - 1; index-- > 0;) {
        const Jet::Token& token = tokens[index];
        const QStringView next = tokens.Symbol(tokens[index + 1]);
        if (!token.IsName() || next == u"." || next == u"(")
            continue;
        for (const MemberField& field : own->fields)
            if (const MemberField* kept = wanted->Find(field.id);
                kept && kept->column.name != field.column.name &&
                Values::SameText(field.column.name, tokens.Value(token)))
                filter.condition.replace(token.start, token.length, Bracketed(kept->column.name));
    }
    return filter;
}

void Alignment::Run(const QString& sql) {
    m_file.Run(sql.toUtf8());
}

}  // namespace Replica
