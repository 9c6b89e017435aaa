/*
 * Writes INSERT and UPDATE statements from pairs of field and literal, and adds conditions to
 * finished statements. Names are quoted here, but literals and conditions go in as they are and
 * must already be valid SQL.
 */
#include "sql/text/builders.h"

#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "util/text/match.h"
#include "util/text/trim.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the condition in brackets if it contains an OR, so that it can be joined with others.
QString AsOperand(const QString& condition) {
    const SqlText text(condition);
    // `Next` steps over a bracketed group as a whole, so "(a OR b) AND c" stays as it is and "a OR
    // b" gets brackets. Without them, AND would bind more tightly and change the meaning.
    for (size_t i = 0; i < text.Size(); i = text.Next(i))
        for (QStringView looser : {u"OR", u"XOR", u"EQV", u"IMP"})
            if (text.IsWord(i, looser))
                return u'(' + condition + u')';
    return condition;
}

}  // namespace

QString BuildInsertSql(const FieldLiterals& values, const QString& table) {
    QStringList fields;
    QStringList literals;
    for (const auto& [field, literal] : values) {
        fields += QuoteName(field);
        literals += literal;
    }
    // One call of `arg` fills all places at once, so a "%1" inside a literal is not taken for a
    // place.
    return u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(QuoteName(table), fields.join(u", "_s),
                                                    literals.join(u", "_s));
}

QString BuildInsertOrUpdateSql(const FieldLiterals& values, const QString& table, bool insert,
                               const QString& condition) {
    if (insert)
        return BuildInsertSql(values, table);
    QStringList assignments;
    for (const auto& [field, literal] : values)
        assignments += QuoteName(field) + u'=' + literal;
    const QString where = condition.isEmpty() ? QString() : u" WHERE "_s + condition;
    return u"UPDATE "_s + QuoteName(table) + u" SET "_s + assignments.join(u", "_s) + where;
}

FieldLiterals KeepTableFields(const FieldLiterals& values, const QStringList& tableFields) {
    FieldLiterals kept = values;
    std::erase_if(kept, [&](const auto& value) {
        return !tableFields.contains(value.first, Qt::CaseInsensitive);
    });
    return kept;
}

QString AppendWhereCondition(const QString& sql, const QString& condition) {
    const QString added = condition.trimmed();
    if (added.isEmpty())
        return sql;
    const QString bare = CutAnyPrefix(added, false, {u"WHERE "_s, u"AND "_s, u"OR "_s});
    const bool joins = StartsWithAny(added, {u"AND "_s, u"OR "_s});
    // Three characters suffice for both words: "AND" is complete, and "OR " loses its blank. A
    // leading WHERE counts as AND.
    const QString conjunction = joins ? added.first(3).trimmed() : u"AND"_s;

    const SqlText text(sql);
    const TokenRange where = FindClauses(text).where;
    // The new text goes in right after the last token of the clause, so that a following ORDER BY
    // stays behind it.
    const qsizetype end = where.end > 0 ? text.EndOf(where.end - 1) : 0;
    if (where.IsEmpty()) {
        // A statement may end in a bare WHERE, which must not be written twice. With no condition
        // to join, the conjunction is dropped.
        const bool hasWord = text.IsWord(where.begin - 1, u"WHERE");
        return sql.first(end) + (hasWord ? u" "_s : u" WHERE "_s) + bare + sql.sliced(end);
    }
    // "a=1 OR b=2" with "AND c=3" added gives "(a=1 OR b=2) AND c=3".
    return sql.first(text[where.begin].start) + AsOperand(text.Written(where)) + u' ' +
           conjunction + u' ' + AsOperand(bare) + sql.sliced(end);
}
