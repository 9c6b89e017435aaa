/*
 * Counts, inserts and deletes records for `CDb`, turning the literals that callers pass into
 * values the fields can hold. Inserts and deletions are written to the base table of the given
 * table or view, after the user's rights have been asked. The three deletions differ only in the
 * rows they choose and share one guarded path with a transaction. When the main table has changed,
 * its total is counted again.
 */
#include "data/jet/tokens.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/passwords.h"
#include "db/querycache.h"
#include "db/records/rowset.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/filters/dateliterals.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView mainTable = u"tblMain";

/// What an SQL literal stands for. Anything else is a text as it reads: "007" stays "007".
QVariant LiteralValue(const QString& text) {
    const Jet::Tokens tokens(text);
    // A lone literal gives two tokens, itself and the end mark. A text such as "12 34" gives more
    // and is kept as it reads.
    if (tokens.Size() != 2)
        return text;
    if (tokens.IsWord(tokens[0], u"NULL"))
        return Values::Null();
    const Jet::Token::Kind kind = tokens[0].kind;
    const bool isQuoted = kind == Jet::Token::Kind::Text || kind == Jet::Token::Kind::Date;
    return isQuoted ? tokens.LiteralValue(tokens[0]) : text;
}

/// The value as the field can hold it.
QString StoredLiteral(const QString& literal, const QString& table, const FieldShape& field) {
    // Text is cut to the size of the field, dates and other types are converted, and a value that
    // can't be converted becomes NULL.
    const QVariant value = LiteralValue(literal);
    if (Values::IsNull(value))
        return u"NULL"_s;
    if (Ado::IsText(field.type)) {
        const QString text = ToStoredValue(Values::ToText(value), table, field.name);
        // Half a password lets nobody in: the field may refuse it whole.
        if (IsStoredPassword(text))
            return QuoteValue(text);
        // Half a path finds no picture.
        const bool isCutPath = field.name == u"PhotoUrl" && text.size() > field.size;
        // With a field size of 50, a text of 60 characters keeps its first 50, while a picture
        // path of 60 is stored as an empty text.
        return QuoteValue(isCutPath ? QString() : text.left(field.size));
    }
    // An unquoted date arrives here as plain text, because `LiteralValue` converts only quoted
    // literals and dates.
    if (Ado::IsDate(field.type) && value.typeId() == QMetaType::QString)
        return ToSqlDateLiteral(value);
    return ToSqlLiteral(Values::Convert(value, field.type).value_or(Values::Null()), field.type,
                        u"NULL");
}

struct ChosenRows {
    QString field;
    QString literals;
    /// The literal is a key, which must not meet more than one row.
    bool isKey = false;

    QString Condition() const {
        // Anything but literals could delete what nobody chose.
        const Jet::Tokens tokens(literals);
        // Commas and minus signs are let through for lists and negative numbers: "3, -5" passes,
        // while "3) OR (1" throws because of its brackets and the word.
        const bool areLiterals = std::ranges::all_of(tokens.All(), [&](const Jet::Token& token) {
            return token.IsLiteral() || token.kind == Jet::Token::Kind::End ||
                   tokens.IsSymbol(token, u",") || tokens.IsSymbol(token, u"-");
        });
        if (!areLiterals)
            throw DbError::Syntax(literals);
        return u"%1 IN (%2)"_s.arg(QuoteName(field), literals);
    }
};

/// Leaves the rows that the user may not delete, and throws when that is all of them.
int DeleteAllowedRows(const QString& table, const std::optional<ChosenRows>& chosen) {
    // This asks about the table as a whole; the rule for single rows is applied further down.
    if (!MayDelete(table))
        throw DeletionRefusal();
    Transaction transaction(CDb::Instance().Con());
    // Without chosen rows the condition is empty, which means the whole table.
    const RowSet rows{GetBaseTable(table), chosen ? chosen->Condition() : QString()};
    // Counted before anything is deleted, so a key that fits two rows removes neither.
    if (chosen && chosen->isKey && rows.Count() > 1)
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    const RowSet allowed = RowSet{table}.Deletable();
    // An empty condition means that no rule limits the rows. Otherwise the rule is added to the
    // choice: of five chosen rows with two protected, three go and the count is 3.
    const int count =
        (allowed.condition.isEmpty() ? rows : rows.Where(allowed.Stored().condition)).Delete();
    // Nothing was deleted although chosen rows are still there, so all of them are protected. If
    // no row matched at all, this is no refusal and the result is 0.
    if (count == 0 && rows.Count() > 0)
        throw DeletionRefusal();
    transaction.Commit();
    return count;
}

/// Deletes all rows when none are chosen.
CDb::DeletedRecords DeleteRows(CDb& db, const QString& table,
                               const std::optional<ChosenRows>& chosen) {
    const auto deleted = Guarded(CDb::DeletedRecords(), [&] {
        return CDb::DeletedRecords{true, DeleteAllowedRows(table, chosen)};
    });
    // Compares the base table, so deleting through a view of the main table renews the total as
    // well.
    if (deleted.succeeded && GetBaseTable(table) == mainTable)
        db.CountTotal(mainTable.toString());
    Messages::Installed().ShowStatus(u"Готово"_s);
    return deleted;
}

QString CountSql(const QString& table) {
    return u"SELECT COUNT(1) FROM "_s + QuoteName(table);
}

void ShowTotalOfMainTable(const QString& table, int total) {
    // The pattern takes one letter from each bracket, so both "tblMain" and "qdfMain" show their
    // total.
    if (IsLike(table, u"[tq][bd][lf]Main", true))
        Host::Installed().SetTotalsText(u"всего %1 "_s.arg(total));
}

}  // namespace

// Takes the count through the given cache, unlike the overload below, which runs its own query.
// Both return nothing when the count fails, so a caller can tell that from 0.
std::optional<int> CDb::CountTotal(const QString& table, QueryCache& cache) {
    const std::shared_ptr<Recordset> counted = cache.Open(CountSql(table));
    if (!counted)
        return {};
    const int total = counted->Fields(0).Value().toInt();
    ShowTotalOfMainTable(table, total);
    return total;
}

std::optional<int> CDb::CountTotal(const QString& table, const QString& where, bool inBaseTable) {
    QString sql = CountSql(inBaseTable ? GetBaseTable(table) : table);
    if (!where.isEmpty())
        sql += u" WHERE "_s + where;
    const SqlResult counted = ExecuteSql(sql);
    if (!counted)
        return {};
    const int total = counted.value.toInt();
    // A filtered count is returned but not shown, since the totals text speaks of all records.
    if (where.isEmpty())
        ShowTotalOfMainTable(table, total);
    return total;
}

bool CDb::DoInsert(const QString& table, const FieldLiterals& values) {
    const QString baseTable = GetBaseTable(table);
    const std::vector<FieldShape> fields = FieldsOf(baseTable);
    FieldLiterals stored;
    for (const auto& [name, literal] : values) {
        // Fields are matched by `SameText` and stored under the table's own spelling. A name that
        // the base table lacks is dropped without an error.
        const auto field = std::ranges::find_if(
            fields, [&](const FieldShape& each) { return Values::SameText(each.name, name); });
        if (field != fields.end())
            stored.emplace_back(field->name, StoredLiteral(literal, baseTable, *field));
    }
    const bool inserted = Guarded(false, [&] {
        // The right to a field is asked of the table or view that the caller named, if it has the
        // field, and otherwise of the base table.
        const auto mayFill = [&](const auto& value) {
            return MayChangeField(FieldExistsInTable(table, value.first) ? table : baseTable,
                                  value.first);
        };
        // One field that may not be filled refuses the whole insert, so no record is stored with
        // that value left out.
        if (!MayAdd(table) || !std::ranges::all_of(stored, mayFill))
            throw ChangeRefusal();
        return ExecuteSql(BuildInsertSql(stored, baseTable)).succeeded;
    });
    if (inserted && baseTable == mainTable)
        CountTotal(baseTable);
    return inserted;
}

CDb::DeletedRecords CDb::DeleteRecord(const QString& table, const QString& keyLiteral,
                                      const QString& keyField) {
    const QString baseTable = GetBaseTable(table);
    Messages::Installed().ShowStatus(u"Удаляем запись из таблицы \"%1\"..."_s.arg(baseTable), 0.5);
    // Marked as a key, so the deletion is refused when the literal fits more than one row.
    return DeleteRows(*this, table,
                      ChosenRows{.field = keyField, .literals = keyLiteral, .isKey = true});
}

CDb::DeletedRecords CDb::DeleteRecords(const QString& table, const QString& field,
                                       const QString& literals, bool tellCount) {
    Messages::Installed().ShowStatus(u"Удаление..."_s, 1);
    // Not marked as a key: each literal may match many rows, as when a field holds the number of a
    // parent record.
    const DeletedRecords deleted = DeleteRows(*this, table, ChosenRows{field, literals});
    if (tellCount && deleted.succeeded)
        Messages::Installed().ShowMessage(u"Было удалено записей: %1"_s.arg(deleted.count),
                                          Messages::Icon::Information);
    return deleted;
}

CDb::DeletedRecords CDb::DeleteAllRecords(const QString& table) {
    Messages::Installed().ShowStatus(u"Удаление..."_s, 1);
    const DeletedRecords deleted = DeleteRows(*this, table, {});
    // Only a deletion of several rows asks for compacting; a smaller one leaves the flag as it
    // was.
    if (deleted.count > 1)
        m_compactNeeded = true;
    return deleted;
}
