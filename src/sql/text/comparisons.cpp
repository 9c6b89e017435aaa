#include "sql/text/comparisons.h"

#include <algorithm>

namespace {

constexpr QStringView comparingSymbols[] = {u"=", u"<>", u"<", u">", u"<=", u">="};
constexpr QStringView comparingWords[] = {u"LIKE", u"IN", u"BETWEEN"};

/// No expression goes on behind one of these words.
constexpr QStringView endingWords[] = {
    u"SELECT", u"DISTINCT", u"FROM", u"WHERE", u"HAVING", u"UNION", u"ON", u"AS",
    u"AND",    u"OR",       u"XOR",  u"EQV",   u"IMP",    u"NOT",   u"IS",
};

class ComparisonFinder {
public:
    explicit ComparisonFinder(const SqlText& text) : m_text(text) {}

    std::vector<Comparison> Find() {
        Read({0, m_text.Size() - 1});
        return std::move(m_found);
    }

private:
    void Read(TokenRange range) {
        size_t begin = range.begin;  // of the present expression
        for (size_t i = range.begin; i < range.end; i = m_text.Next(i)) {
            if (m_text.IsSymbol(i, u"("))
                Read(m_text.Inside(i));
            const size_t op = i + m_text.IsWord(i, u"NOT");
            if (const QStringView sign = ComparingAt(op); begin < i && !sign.isEmpty()) {
                Comparison found{.subject = {begin, i}, .op = sign, .negated = op > i};
                ReadValues(found, op + 1, range.end);
                m_found.push_back(std::move(found));
                i = op;
                begin = op + 1;
            } else if (EndsExpression(i)) {
                begin = i + 1;
            }
        }
    }

    void ReadValues(Comparison& found, size_t begin, size_t limit) const {
        size_t end = EndOfExpression(begin, limit);
        if (found.op == u"IN" && m_text.IsSymbol(begin, u"("))
            found.values = m_text.SplitAtCommas(m_text.Inside(begin));
        if (found.values.empty())
            found.values.push_back({begin, end});
        if (found.op == u"BETWEEN" && end < limit) {
            const size_t upper = end + 1;
            end = EndOfExpression(upper, limit);
            found.values.push_back({upper, end});
        }
        found.whole = {found.subject.begin, end};
    }

    /// Returns the operator that stands here, or an empty text.
    QStringView ComparingAt(size_t index) const {
        for (QStringView symbol : comparingSymbols) {
            if (m_text.IsSymbol(index, symbol))
                return symbol;
        }
        for (QStringView word : comparingWords) {
            if (m_text.IsWord(index, word) && !IsFieldOfTable(index))
                return word;
        }
        return {};
    }

    bool EndsExpression(size_t index) const {
        const auto isAt = [&](QStringView word) { return m_text.IsWord(index, word); };
        if (m_text.IsSymbol(index, u",") || m_text.IsSymbol(index, u";"))
            return true;
        if (IsFieldOfTable(index))
            return false;
        return IsSortAt(index) || (index > 0 && IsSortAt(index - 1)) ||
               m_text.JoinLength(index) > 0 || std::ranges::any_of(endingWords, isAt);
    }

    /// Returns whether GROUP BY or ORDER BY begins here.
    bool IsSortAt(size_t index) const {
        return m_text.IsWord(index + 1, u"BY") &&
               (m_text.IsWord(index, u"GROUP") || m_text.IsWord(index, u"ORDER"));
    }

    /// A field may have the name of a keyword behind its table: x.Order.
    bool IsFieldOfTable(size_t index) const {
        return index > 0 && m_text.IsSymbol(index - 1, u".");
    }

    size_t EndOfExpression(size_t begin, size_t limit) const {
        size_t end = begin;
        while (end < limit && !EndsExpression(end) && ComparingAt(end).isEmpty())
            end = m_text.Next(end);
        return end;
    }

    const SqlText& m_text;
    std::vector<Comparison> m_found;
};

}  // namespace

std::vector<Comparison> FindComparisons(const SqlText& text) {
    return ComparisonFinder(text).Find();
}
