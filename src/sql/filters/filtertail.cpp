/*
 * Accepts or refuses a text with a recursive parser that builds no result. Control runs from
 * joined conditions to a comparison, its operands and their values, and from there into the
 * arguments of functions. Each step moves `m_next` past the tokens it takes, and the first misfit
 * ends the reading, for nothing steps back. So a reader is good for one call of `Read`.
 */
#include "sql/filters/filtertail.h"

#include "data/jet/tokens.h"

using Jet::Token;

namespace {

class TailReader {
public:
    TailReader(const QString& text, const QStringList& columns)
        : m_tokens(text), m_columns(columns) {}

    bool Read() { return TakeAnyWord({u"AND", u"OR"}) && Conditions() && AtEnd(); }

private:
    /// Limits the depth of brackets, since the parser is recursive and could overflow the stack.
    static constexpr int mostDepth = 50;

    const Token& Next() const { return m_tokens[m_next]; }
    bool AtEnd() const { return Next().kind == Token::Kind::End; }

    bool TakeAnyWord(std::initializer_list<QStringView> words) {
        for (QStringView word : words) {
            if (m_tokens.IsWord(Next(), word))
                return ++m_next;
        }
        return false;
    }
    bool TakeAnySymbol(std::initializer_list<QStringView> symbols) {
        for (QStringView symbol : symbols) {
            if (m_tokens.IsSymbol(Next(), symbol))
                return ++m_next;
        }
        return false;
    }

    bool Conditions() {
        do {
            if (!Condition())
                return false;
        } while (TakeAnyWord({u"AND", u"OR"}));
        return true;
    }

    bool Condition() {
        TakeAnyWord({u"NOT"});
        if (!TakeAnySymbol({u"("}))
            return Comparison();
        // `m_depth--` yields the depth before it is lowered, which is at least 1, so it doesn't
        // turn the result false. The 50th open bracket is refused, and those of functions count
        // too.
        return ++m_depth < mostDepth && Conditions() && TakeAnySymbol({u")"}) && m_depth--;
    }

    /// A comparison must contain a column, otherwise it would be true for all rows or for none.
    bool Comparison() {
        // Starts anew for each comparison: in "AND Paid = 1 OR 1 = 1" the second one has no
        // column, so the text is refused.
        m_hasColumn = false;
        if (!Operand())
            return false;
        if (TakeAnyWord({u"IS"})) {
            TakeAnyWord({u"NOT"});
            return TakeAnyWord({u"NULL"}) && m_hasColumn;
        }
        if (TakeAnySymbol({u"=", u"<>", u"<", u">", u"<=", u">="}))
            return Operand() && m_hasColumn;
        TakeAnyWord({u"NOT"});
        if (TakeAnyWord({u"LIKE"}))
            return Operand() && m_hasColumn;
        // Takes the AND between the limits itself, before `Conditions` could read it as joining
        // the next condition.
        if (TakeAnyWord({u"BETWEEN"}))
            return Operand() && TakeAnyWord({u"AND"}) && Operand() && m_hasColumn;
        return TakeAnyWord({u"IN"}) && TakeAnySymbol({u"("}) && Operands() && m_hasColumn;
    }

    bool Operand() {
        do {
            TakeAnySymbol({u"-"});
            if (!Value())
                return false;
        } while (TakeAnySymbol({u"+", u"-", u"*", u"/", u"&"}));
        return true;
    }

    /// Reads the arguments of a function up to its closing bracket.
    bool Operands() {
        do {
            if (!Operand())
                return false;
        } while (TakeAnySymbol({u","}));
        return TakeAnySymbol({u")"});
    }

    bool Value() {
        const Token value = Next();
        if (value.IsLiteral())
            return ++m_next;
        if (!value.IsName())
            return false;
        ++m_next;
        // A column among the arguments counts for the comparison, as in "Year(Visit) = 2025".
        if (value.kind == Token::Kind::Word && TakeAnySymbol({u"("}))
            return TakeAnySymbol({u")"}) || (++m_depth < mostDepth && Operands() && m_depth--);
        if (m_columns.contains(m_tokens.Value(value), Qt::CaseInsensitive))
            return m_hasColumn = true;
        // These are values but no columns, so "TRUE = TRUE" is refused.
        return m_tokens.IsWord(value, u"TRUE") || m_tokens.IsWord(value, u"FALSE") ||
               m_tokens.IsWord(value, u"NOW");
    }

    const Jet::Tokens m_tokens;
    // The list must outlive the reader, which only refers to it.
    const QStringList& m_columns;
    size_t m_next = 0;
    int m_depth = 0;
    bool m_hasColumn = false;
};

}  // namespace

bool IsFilterTail(const QString& text, const QStringList& columns) {
    return TailReader(text, columns).Read();
}
