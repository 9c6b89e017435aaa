/*
 * Works out from names alone which field ties one table to another, makes the tables that stand
 * between two others, and fills a drop-down's query with the current record's value. The guesses
 * go from the most telling name to the vaguest. For a middle table the order of the two names in
 * its own name matters: it decides which of its two fields holds the main table's key, so the
 * lookup and the creation have to keep to the same scheme.
 */
#include "db/schema/linkfields.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/settings/linkindexes.h"
#include "db/settings/subtabledefinition.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "util/text/match.h"
#include "util/text/patterns.h"
#include "util/text/russian.h"
#include "util/text/trim.h"

using namespace Qt::StringLiterals;

namespace {

/// Links were added after what they link, so of two fields the last one counts.
QString LastFieldLike(const QStringList& fields, const QString& pattern) {
    for (auto field = fields.crbegin(); field != fields.crend(); ++field)
        if (IsLike(*field, pattern, true))
            return *field;
    return {};
}

bool IsMiddleTable(const QString& table) {
    return IsLike(table, u"tbl*_tbl*", true);
}

}  // namespace

// Tries the name of `otherField` first and falls back on the other table's name without its
// prefix. For tblClients with an `otherField` of Customer it looks for CustomerID, then for
// ClientID. The result is empty when neither is there.
QString FindLinkFieldToTable(const QString& table, const QString& otherTable,
                             const QString& otherField) {
    const QStringList fields = GetTableFieldNames(table);
    QString link;
    if (!otherField.isEmpty())
        link = LastFieldLike(fields, otherField + u"ID"_s);
    if (link.isEmpty())
        link = LastFieldLike(
            fields, SingularName(CutAnyPrefix(otherTable, true, {u"qdf"_s, u"tbl"_s})) + u"ID"_s);
    return link;
}

// Nothing comes back when the sub-table has no fields. An empty text is a different answer: there
// are fields, but none looks like a link.
std::optional<QString> GuessSubTableLinkField(const QString& mainTable, const QString& subTable) {
    const QStringList fields = GetTableFieldNames(subTable);
    if (fields.isEmpty())
        return {};
    const QString base = SingularName(mainTable.mid(3));
    QString link = LastFieldLike(fields, base + u"ID"_s);
    // The main table is named for what it is in the program, its records for what they are.
    if (link.isEmpty() && base == u"Main")
        link =
            LastFieldLike(fields, SingularName(GetTableFieldNames(mainTable).value(1)) + u"ID"_s);
    // The last resort is a field that ends in ID with at least two characters before it, so a
    // field named just ID is not taken for a link.
    return link.isEmpty() ? LastFieldLike(fields, u"[A-Z]*[a-z]ID"_s) : link;
}

// With tblOrders as the main table and tblGoods as the other, tblOrders_tblGoods holds the order
// in MainTableID. If only tblGoods_tblOrders exists, the roles are swapped and the order is in
// BoundID.
MiddleTable GetMiddleTableName(const QString& mainTable, const QString& subTable) {
    if (IsMiddleTable(subTable))
        return {subTable, {}};
    const QString main = GetBaseTable(mainTable);
    const QString sub = GetBaseTable(subTable);
    if (TableExists(main + u'_' + sub))
        return {main + u'_' + sub, u"MainTableID"_s};
    if (TableExists(sub + u'_' + main))
        return {sub + u'_' + main, u"BoundID"_s};
    return {subTable, {}};
}

void CreateMiddleTable(const QString& mainTable, const QString& subTable) {
    // A known main field means that the table exists, under either order of the names, so a pair
    // doesn't get a second one.
    if (!GetMiddleTableName(mainTable, subTable).mainField.isEmpty())
        return;
    CDb& db = CDb::Instance();
    const QString table = GetBaseTable(mainTable) + u'_' + GetBaseTable(subTable);
    Transaction transaction(db.Con());
    db.Con().Execute(
        u"CREATE TABLE %1 (MainTableID INTEGER, BoundID INTEGER)"_s.arg(QuoteName(table)));
    IndexLinkTable(db, table);
    transaction.Commit();
}

void CreateMiddleTablesInMaster(const QString& mainTable, const QString& definitions) {
    CDb& db = CDb::Instance();
    if (!db.IsReplicated() || db.HasFixedStructure() || GetBaseTable(mainTable).isEmpty())
        return;
    for (const SubTableDefinition& tab : SubTableDefinition::FromText(definitions)) {
        const QString table = db.GetTableByCaption(tab.table);
        // `GetMiddleTableName` gives no main field for a sub-table that is itself a middle table,
        // and `CreateMiddleTable` would take that for a missing table. Such sub-tables are
        // therefore left out here.
        if (tab.isManyToMany && !GetBaseTable(table).isEmpty() && !IsMiddleTable(table))
            CreateMiddleTable(mainTable, table);
    }
}

QString GetSqlLinkField(const QString& sql, const RecordView& view) {
    const QString resolved = ResolveFieldReferences(sql, {.context = &view});
    const SqlText text(resolved);
    const TokenRange where = FindClauses(text).where;
    for (const QString& table : {view.DbTable(), PairName(view.DbTable())}) {
        const auto isField = [&](size_t i) {
            return text.IsName(i, table) && text.IsSymbol(i + 1, u".") && text[i + 2].IsName();
        };
        QString field;
        // The last match in the condition counts. In "MainID = tblMain.ID" the equals sign is
        // token i, the table i + 1, the dot i + 2 and the field i + 3.
        for (size_t i = where.begin; i < where.end; ++i)
            if (text.IsSymbol(i, u"=") && isField(i + 1))
                field = text.Value(i + 3);
        const QString value = GetSourceFieldValue(&view, field, {.asLiteral = true});
        if (value.isEmpty())
            continue;
        // The field is replaced wherever the query names it, not in the condition alone. Its three
        // tokens give way to one literal: with an ID of 5, "MainID = tblMain.ID" becomes "MainID =
        // 5". Other fields of the table stay as they are.
        std::vector<SqlText::Replacement> values;
        for (size_t i = 0; i < text.Size(); ++i)
            if (isField(i) && text.IsName(i + 2, field))
                values.push_back({.range = {i, i + 3}, .text = value});
        return text.Replaced(std::move(values));
    }
    return resolved;
}

bool AllValuesNumeric(const QString& table, const QString& field) {
    const QString name = QuoteName(field);
    // Looks for one value with a character other than a digit or a point; no such row means yes. A
    // minus, a space or a comma makes the answer no, an empty text doesn't, and a query that can't
    // be opened counts as no.
    const QString sql = u"SELECT TOP 1 "_s + name + u" FROM "_s + QuoteName(table) +
                        u" WHERE CStr("_s + name + u") LIKE '%[!0-9.]%'"_s;
    Recordset rows;
    return OpenRecordset(rows, sql, {.cursor = Recordset::Static}) && rows.Eof();
}
