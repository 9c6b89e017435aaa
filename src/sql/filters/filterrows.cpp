/*
 * Converts filter rows to and from their stored text and joins their SQL into one condition or one
 * SET list. The SQL of a single row comes from a callback, which gets only rows that are switched
 * on, with an empty field or operator filled in. For a condition, negations are marked first, so
 * that the callback can see them; then the pieces are joined, and the brackets are checked in the
 * finished text.
 */
#include "sql/filters/filterrows.h"

#include "data/jet/tokens.h"
#include "sql/filters/filteroperator.h"
#include "util/text/numbers.h"
#include "util/text/replace.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QChar betweenFields = u'|';
constexpr QChar betweenRows = u'~';

/// Removes separators, since one inside a value would split the row when it is read again.
QString WithoutSeparators(const QString& text) {
    // The replaced characters can't be restored: "a|b~c" is stored as "a b c".
    QString clean = ReplaceLineBreaks(text, u"\r"_s);
    return clean.replace(betweenFields, u' ').replace(betweenRows, u' ');
}

QString JoiningWord(const FilterRow& row) {
    const QString word = row.conjunction.trimmed().toUpper();
    if (word == u"ИЛИ" || word == u"OR")
        return u"OR"_s;
    return word == u"И НЕ" || word == u"AND NOT" ? u"AND NOT"_s : u"AND"_s;
}

/// Fills in the defaults for empty cells.
FilterRow Completed(FilterRow row) {
    if (row.field.isEmpty())
        row.field = u"ID"_s;
    if (row.op.trimmed().isEmpty())
        row.op = u"="_s;
    return row;
}

// Expects completed rows, so that an empty operator counts as "=". Brackets at the previous row
// rule a contradiction out, since that row may belong to a group with other alternatives.
bool Contradicts(const FilterRow& row, const FilterRow& previous) {
    return row.field == previous.field && row.op.trimmed() == u"=" &&
           previous.op.trimmed() == u"=" && row.value != previous.value &&
           previous.leftBracket.isEmpty() && previous.rightBracket.isEmpty() &&
           JoiningWord(row) == u"AND";
}

/// Ignores brackets inside literals and names.
bool BracketsBalance(const QString& condition) {
    const Jet::Tokens tokens(condition);
    int depth = 0;
    for (const Jet::Token& token : tokens.All()) {
        depth += tokens.IsSymbol(token, u"(") - tokens.IsSymbol(token, u")");
        // The final sum alone isn't enough: ") OR (" ends at 0, but would close a bracket that
        // stands around the condition.
        if (depth < 0 || token.kind == Jet::Token::Kind::Invalid)
            return false;
    }
    return depth == 0;
}

// Marks the rows behind a NOT. With "(b" joined by AND NOT, then "c)" and "d", the depth goes 1,
// 0, 0: b and c are marked, d isn't. Another AND NOT inside such a group leaves `outside` alone,
// so the marks last until the outer group closes.
std::vector<FilterRow> WithNegations(std::vector<FilterRow> rows) {
    int depth = 0;
    int outside = 0;  // the depth around the brackets behind a NOT
    bool isNegated = false;
    for (FilterRow& row : rows) {
        if (!row.turnOn)
            continue;
        if (!isNegated && JoiningWord(row) == u"AND NOT") {
            isNegated = true;
            outside = depth;
        }
        // The mark is set before the closing brackets are counted, so the row that ends the group
        // still gets it.
        row.isNegated = isNegated;
        depth += int(row.leftBracket.count(u'(') - row.rightBracket.count(u')'));
        isNegated = isNegated && depth > outside;
    }
    return rows;
}

QString RowSql(const FilterRow& row, const FilterRowToSql& toSql) {
    return row.turnOn ? toSql(Completed(row)) : QString();
}

}  // namespace

// Fields missing at the end are read as empty. The order must match `ToText`.
FilterRow FilterRow::FromText(const QString& text) {
    const QStringList fields = text.split(betweenFields);
    return {.id = fields.value(0),
            .turnOn = TextToBoolean(fields.value(1)),
            .conjunction = fields.value(2),
            .leftBracket = fields.value(3),
            .field = fields.value(4),
            .op = fields.value(5),
            .value = fields.value(6),
            .rightBracket = fields.value(7)};
}

QString FilterRow::ToText() const {
    QStringList fields = {
        id, turnOn ? u"-1"_s : u"0"_s, conjunction, leftBracket, field, op, value, rightBracket};
    for (QString& each : fields)
        each = WithoutSeparators(each);
    return fields.join(betweenFields);
}

bool FilterRow::IsEmptySearch() const {
    const FilterOperator* found = FilterOperator::Find(op);
    // A row with a bracket doesn't count as empty, since leaving it out would unbalance the
    // others.
    return found && found->sql == u"LIKE" && !found->TakesPattern() &&
           (leftBracket + value + rightBracket).isEmpty();
}

std::vector<FilterRow> FilterRowsFromText(const QString& text) {
    std::vector<FilterRow> rows;
    for (const QString& row : text.split(betweenRows, Qt::SkipEmptyParts))
        rows.push_back(FilterRow::FromText(row));
    return rows;
}

QString FilterRowsToText(const std::vector<FilterRow>& rows) {
    QStringList texts;
    for (const FilterRow& row : rows)
        texts += row.ToText();
    return texts.join(betweenRows);
}

std::vector<size_t> FindContradictions(const std::vector<FilterRow>& rows) {
    std::vector<size_t> found;
    const FilterRow* previous = nullptr;
    for (const FilterRow& row : rows) {
        if (!row.turnOn)
            continue;
        if (previous && Contradicts(Completed(row), Completed(*previous)))
            found.push_back(&row - rows.data());
        // Rows that are switched off don't get here, so the rows around them are still compared.
        previous = &row;
    }
    return found;
}

std::optional<QString> JoinFilterRows(const std::vector<FilterRow>& rows,
                                      const FilterRowToSql& toSql) {
    // When rows are joined by OR or AND NOT, leaving one out would change the meaning of the
    // others.
    const bool onlyAnd = std::ranges::all_of(
        rows, [](const FilterRow& row) { return !row.turnOn || JoiningWord(row) == u"AND"; });
    QString joined;
    for (const FilterRow& row : WithNegations(rows)) {
        if (onlyAnd && row.IsEmptySearch())
            continue;
        const QString condition = RowSql(row, toSql);
        if (!joined.isEmpty() && !condition.isEmpty())
            joined += u' ' + JoiningWord(row) + u' ';
        joined += condition;
    }
    // Only the whole text can be checked, since one row may open a bracket that a later one
    // closes.
    return BracketsBalance(joined) ? std::optional(joined) : std::nullopt;
}

QString JoinAssignments(const std::vector<FilterRow>& rows, const FilterRowToSql& toSql) {
    QStringList assignments;
    for (const FilterRow& row : rows)
        assignments += RowSql(row, toSql);
    // Drops the empty texts, such as those of rows that are switched off, which would leave stray
    // commas.
    assignments.removeAll(QString());
    return assignments.join(u", "_s);
}
