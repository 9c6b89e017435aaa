/*
 * Renames a field in stored SQL by changing only the tokens that mean this field. RenameFieldInSql
 * first hides the "<Field>" references, then cuts the text into parts with their own tables and
 * resolves the field uses of each part. All changes gather in one Edits object, whose positions
 * refer to the original text. So hiding must not change the length, and each part has to bring its
 * offset.
 */
#include "sql/text/renaming.h"

#include "sql/text/fieldscope.h"
#include "sql/text/references.h"
#include "sql/text/selectlist.h"
#include "sql/text/sqlname.h"
#include "util/text/words.h"
#include "util/values/compare.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// Replacements in a text, by their starting positions.
class Edits {
public:
    void Add(qsizetype start, qsizetype length, const QString& text) {
        // A second edit at the same start replaces the first, so no place is changed twice.
        m_edits[start] = {length, text};
    }
    QString AppliedTo(QString text) const {
        // Goes from back to front, because a new name of another length would shift the positions
        // of all edits behind it.
        for (auto edit = m_edits.rbegin(); edit != m_edits.rend(); ++edit)
            text.replace(edit->first, edit->second.first, edit->second.second);
        return text;
    }

private:
    std::map<qsizetype, std::pair<qsizetype, QString>> m_edits;
};

/// Returns the parts of a statement that have a FROM clause each: the SELECTs of a UNION, or an
/// INSERT and its SELECT.
std::vector<TokenRange> PartsOf(const SqlText& text) {
    std::vector<TokenRange> parts;
    const size_t end = text.Size() - 1;
    size_t begin = 0;
    // Next() steps over brackets, so the SELECT of a sub-select starts no new part. "INSERT INTO t
    // (a) SELECT b FROM u" gives "INSERT INTO t (a)" and "SELECT b FROM u".
    for (size_t i = 0; i < end; i = text.Next(i)) {
        if (i > begin && text.IsWord(i, u"SELECT"))
            parts.push_back({std::exchange(begin, i), i});
    }
    if (begin < end)
        parts.push_back({begin, end});
    return parts;
}

std::vector<JoinedTable> TablesOf(const QString& part) {
    const SqlText text(part);
    if (text.IsWord(0, u"INSERT") && text.Size() > 3)
        return {{.table = text.Value(2)}};
    const bool changesRows = text.IsWord(0, u"UPDATE") || text.IsWord(0, u"DELETE");
    // A mere expression has no tables of its own. Its fields can then only belong to the tables of
    // the context.
    if (!changesRows && !text.IsWord(0, u"SELECT"))
        return {};
    std::vector<JoinedTable> tables = GetJoinedTables(part);
    if (tables.empty() && changesRows)
        tables.push_back({.table = GetSqlSourceTable(part)});
    return tables;
}

/// Returns whether the new name without a table could also mean a field of another table.
bool NewNameIsAmbiguous(const SqlText& text, const FieldRenaming& renaming) {
    // Tries every other name in the part as if it were a table, even when it is a field. A false
    // hit does no harm, since it only leads to a table prefix that was not strictly needed.
    for (size_t i = 0; i + 1 < text.Size(); ++i)
        if (text[i].IsName() && !renaming.Concerns(text.Value(i)) &&
            renaming.fieldsOf(text.Value(i)).contains(renaming.to, Qt::CaseInsensitive))
            return true;
    return false;
}

/// Renames "<Field>" and "<table>.<Field>". Returns the text with numbers in the place of all such
/// references, so that they are not taken for fields of the statement's own tables.
QString RenameRecordReferences(const QString& sql, const FieldRenaming& renaming,
                               const QString& record, Edits& edits) {
    QString hidden = sql;
    for (const Reference& reference : FindReferences(sql, {.brackets = ReferenceBrackets::Angle})) {
        if (!std::ranges::all_of(reference.field, IsWordChar))
            continue;
        // The replacement fills the full length, so positions in the hidden text are also valid in
        // the original. The blank in front keeps the number apart from a preceding word.
        hidden.replace(reference.start, reference.length, u" 0"_s.leftJustified(reference.length));
        // The search runs backwards from the closing bracket to hit the field and not a table of
        // the same name: in "<City.City>" it starts at 10 and finds 6, not 1.
        if (Values::SameText(reference.field, renaming.from) &&
            renaming.Concerns(reference.table.isEmpty() ? record : reference.table))
            edits.Add(sql.lastIndexOf(reference.field, reference.start + reference.length - 1),
                      reference.field.size(), renaming.to);
    }
    return hidden;
}

void RenameInPart(const QString& part, qsizetype offset, const FieldRenaming& renaming,
                  const TextContext& context, Edits& edits) {
    const SqlText text(part);
    std::vector<JoinedTable> tables = TablesOf(part);
    tables.insert(tables.end(), context.tables.begin(), context.tables.end());
    for (const FieldUse& use : FieldScope(tables, renaming.fieldsOf).FindUses(text)) {
        if (!Values::SameText(use.field, renaming.from) ||
            !renaming.Concerns(use.owner ? use.owner->table : use.qualifier))
            continue;
        // The last token of a use is the field's name, so a table written before it stays.
        const Jet::Token& token = text[use.range.end - 1];
        QString name = part[token.start] == u'[' ? QuoteName(renaming.to) : ToSqlName(renaming.to);
        // The column list of an INSERT takes no table prefix. Elsewhere a use without a qualifier
        // got here through its owner, provided that `renaming.tables` has no empty name, so
        // `owner` is set below.
        if (use.qualifier.isEmpty() && !text.IsWord(0, u"INSERT") &&
            NewNameIsAmbiguous(text, renaming))
            name.prepend(ToSqlName(use.owner->Qualifier()) + u'.');
        edits.Add(offset + token.start, token.length, name);
    }
}

}  // namespace

QString RenameFieldInSql(const QString& sql, const FieldRenaming& renaming,
                         const TextContext& context) {
    if (!sql.contains(renaming.from, Qt::CaseInsensitive))
        return sql;
    Edits edits;
    const SqlText text(context.record.isEmpty()
                           ? sql
                           : RenameRecordReferences(sql, renaming, context.record, edits));
    for (const TokenRange& part : PartsOf(text))
        RenameInPart(text.Written(part), text[part.begin].start, renaming, context, edits);
    // The edits go into the original text, which brings the hidden references back.
    return edits.AppliedTo(sql);
}

QString RenameColumnAlias(const QString& select, const QString& from, const QString& to) {
    const SqlText text(select);
    for (const TokenRange& item : text.SplitAtCommas(FindClauses(text).select))
        if (item.end - item.begin > 2 && text.IsWord(item.end - 2, u"AS") &&
            text.IsName(item.end - 1, from))
            return text.Replaced({{.range = {item.end - 1, item.end}, .text = ToSqlName(to)}});
    return select;
}

bool PassesOnField(const QString& select, const FieldRenaming& renaming) {
    const FieldScope scope(GetJoinedTables(select), renaming.fieldsOf);
    for (const SelectItem& item : SplitSelectItems(SplitSelectClauses(select).selectList)) {
        const std::vector<FieldUse> uses = scope.FindUses(SqlText(item.expression));
        // ColumnName() is empty for a computed column, so "Trim(Name)" without an alias does not
        // pass the field on. A "*" does if its table has the field, which OwnerOf() finds out
        // below.
        if (!item.alias.isEmpty() || uses.size() != 1 ||
            (uses[0].field != u"*" && !Values::SameText(item.ColumnName(), renaming.from)))
            continue;
        const std::optional<JoinedTable> owner = scope.OwnerOf(uses[0].qualifier, renaming.from);
        if (owner && renaming.Concerns(owner->table))
            return true;
    }
    return false;
}
