/*
 * Rewrites one statement for the server. ReadStatement chooses a reader by the first words, the
 * reader collects edits with their ranges of tokens, and Spliced puts them into the original text.
 * UPDATE and DELETE read their sources before their conditions, since fields are looked up in the
 * scope that ReadStatement opens. A statement of another kind, or one whose reader returns no
 * edits, comes back as it was.
 */
#include "sql/server/meaning.h"
#include "sql/server/meaning/reader.h"
#include "sql/text/sqlname.h"
#include "util/text/words.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace ServerRules {

QString MeaningReader::ReadStatement() {
    const TokenRange all = m_text.All();
    if (all.IsEmpty())
        return m_text.Sql();
    // ReadFrom adds its sources to the innermost scope, so one must exist before UPDATE or DELETE
    // is read.
    m_scopes.emplace_back();
    Terms edits;
    if (m_text.IsWord(all.begin, u"UPDATE")) {
        edits = ReadUpdate(all);
    } else if (m_text.IsWord(all.begin, u"DELETE")) {
        edits = ReadDelete(all);
    } else if (m_text.IsWord(all.begin, u"INSERT")) {
        edits = ReadInsert(all);
    } else if (m_text.IsWord(all.begin, u"SELECT") || m_text.IsSymbol(all.begin, u"(")) {
        edits = {ReadQuery(all, Place::Alone).term};
    } else if (const size_t as = m_text.Find(all, u"AS");
               m_text.IsWord(all.begin + 1, u"VIEW") && as + 1 < all.end) {
        // Everything behind the first AS is the query of the view. What stands before it is
        // copied.
        edits = {ReadQuery({as + 1, all.end}, Place::Alone).term};
    }
    return edits.empty() ? m_text.Sql() : Spliced({0, m_text.Size() - 1}, edits);
}

Terms MeaningReader::ReadUpdate(TokenRange all) {
    const size_t where = m_text.Find(all, u"WHERE");
    const size_t set = m_text.Find({all.begin, where}, u"SET");
    // A missing WHERE gives the end of the statement, and a missing SET the same index as WHERE.
    const TokenRange target{all.begin + 1, set};
    // With FROM it is written for the server already.
    if (set == where || target.IsEmpty() || m_text.Find({set, where}, u"FROM") < where)
        return {};
    // These edits are kept apart because they lie within `target`, which may be replaced as a
    // whole below, and edits must not overlap.
    Terms joins;
    ReadFrom(target, joins);
    Terms edits;
    for (const TokenRange assignment : m_text.SplitAtCommas({set + 1, where})) {
        const TokenRange field = m_text.NameAt(assignment.begin);
        if (field.IsEmpty() || field.end >= assignment.end || !m_text.IsSymbol(field.end, u"="))
            continue;
        edits.push_back(Placed(FindName(field).value_or(Term()), field));
        // The edit of the field was added just before, so its type decides how the value is
        // stored.
        edits.push_back(StoredAs(Read({field.end + 1, assignment.end}), edits.back().type));
    }
    // The server takes an alias or a join only behind the assignments.
    if (m_text.NameAt(target.begin).end != target.end && !m_scopes.back().sources.empty()) {
        // "UPDATE a INNER JOIN b ON a.x = b.x SET a.y = 1" becomes an UPDATE of a with "FROM a
        // INNER JOIN b ON a.x = b.x" behind the assignments. The first source is taken as the one
        // to change.
        edits.push_back({.sql = QuoteName(m_scopes.back().sources.front().name), .range = target});
        edits.push_back({.sql = u" FROM "_s + Spliced(target, joins), .range = {where, where}});
    }
    ReadWhere(where, all.end, edits);
    return edits;
}

Terms MeaningReader::ReadDelete(TokenRange all) {
    const size_t where = m_text.Find(all, u"WHERE");
    const size_t from = m_text.Find({all.begin, where}, u"FROM");
    if (from == where)
        return {};
    // In "DELETE t.* FROM" the word FROM is token 4, so the range {2, 4} removes the dot and the
    // star. In "DELETE * FROM" it is {1, 2}.
    Terms edits;
    // Of "DELETE t.* FROM" the name stays.
    if (m_text.IsSymbol(from - 1, u"*"))
        edits.push_back({.range = {from - 1 - m_text.IsSymbol(from - 2, u"."), from}});
    ReadFrom({from + 1, where}, edits);
    ReadWhere(where, all.end, edits);
    return edits;
}

Terms MeaningReader::ReadInsert(TokenRange all) {
    if (const size_t select = m_text.Find(all, u"SELECT"); select < all.end)
        return {ReadQuery({select, all.end}, Place::Alone).term};
    const size_t values = m_text.Find(all, u"VALUES");
    if (!m_text.IsSymbol(values + 1, u"(") || values == all.end)
        return {};
    const size_t table = all.begin + 2;
    const std::vector<TokenRange> fields = m_text.IsSymbol(table + 1, u"(")
                                               ? m_text.SplitAtCommas(m_text.Inside(table + 1))
                                               : std::vector<TokenRange>();
    // With no columns of its own, this shape finds types only through `m_typeOf`.
    const RowShape target{.table = m_text.Value(table)};
    Terms edits;
    for (const TokenRange value : m_text.SplitAtCommas(m_text.Inside(values + 1))) {
        // Each value adds exactly one edit, so the number of edits is the position of the value.
        // Values beyond the list of fields get type 0.
        const size_t place = edits.size();
        const std::optional<int> type =
            place < fields.size() ? target.Find(m_text.Value(fields[place].begin), m_typeOf) : 0;
        edits.push_back(StoredAs(Read(value), type.value_or(0)));
    }
    return edits;
}

/// `where` is the keyword before a condition, or equal to `end` when there is none.
void MeaningReader::ReadWhere(size_t where, size_t end, Terms& edits) {
    // A keyword with nothing behind it adds no edit either.
    if (where + 1 < end)
        edits.push_back(AsCondition(Read({where + 1, end})));
}

// A part without tokens is inserted behind the token before it. One without a text takes the blanks
// before it along.
QString MeaningReader::Spliced(TokenRange range, Terms parts) const {
    if (range.begin >= range.end)
        return {};
    // With equal beginnings the shorter range comes first, so an insertion precedes a replacement
    // at the same token.
    std::ranges::sort(parts, {},
                      [](const Term& part) { return std::pair(part.range.begin, part.range.end); });
    QString result;
    const auto append = [&](QStringView piece) {
        // Keeps two words from growing together where a part replaces or removes what stood
        // between them.
        if (!result.isEmpty() && !piece.isEmpty() && IsWordChar(result.back()) &&
            IsWordChar(piece.front()))
            result += u' ';
        result += piece;
    };
    const QStringView sql = m_text.Sql();
    // `copied` is the position up to which the original text has been dealt with.
    qsizetype copied = m_text[range.begin].start;
    for (const Term& part : parts) {
        const auto [begin, end] = part.range;
        const bool keepsBlanks = begin < end && !part.sql.isEmpty();
        // Removing DISTINCTROW from "SELECT DISTINCTROW a" starts right behind SELECT and leaves
        // "SELECT a" with a single blank.
        const qsizetype start =
            keepsBlanks || begin == 0 ? m_text[begin].start : m_text.EndOf(begin - 1);
        append(sql.sliced(copied, std::max<qsizetype>(start - copied, 0)));
        append(part.sql);
        copied = std::max(copied, m_text.EndOf(end - 1));
    }
    append(sql.sliced(copied, std::max<qsizetype>(m_text.EndOf(range.end - 1) - copied, 0)));
    return result;
}

}  // namespace ServerRules

// Every call gets a reader of its own, because the scopes and the count of derived tables belong
// to one statement.
QString KeepMeaningOnServer(const QString& sql, const TypeOfField& typeOf) {
    return ServerRules::MeaningReader(sql, typeOf).ReadStatement();
}
