#include "sql/server/draft.h"

#include "sql/text/clauses.h"
#include "util/text/words.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace ServerRules {

Draft::Draft(const QString& sql, TypeOfField typeOf)
    : SqlText(sql), m_sql(sql), m_typeOf(std::move(typeOf)) {}

bool Draft::Apply(Edits edits) {
    if (edits.empty())
        return false;
    const auto isOperand = [this](size_t index) {
        return (*this)[index].IsName() || (*this)[index].IsLiteral();
    };
    std::ranges::stable_sort(edits, {}, [](const Replacement& edit) { return edit.range.begin; });
    Edits kept;
    for (auto& [range, text] : edits) {
        if (!kept.empty() && range.begin < kept.back().range.end)
            continue;
        // "IIf(a, b, c)AS x" must not end in "ENDAS x".
        if (IsAttached(range.end) && isOperand(range.end) &&
            (text.isEmpty() || IsWordChar(text.back())))
            text += u' ';
        if (IsAttached(range.begin) && isOperand(range.begin - 1) && !text.isEmpty() &&
            IsWordChar(text.front()))
            text.prepend(u' ');
        kept.push_back({range, text});
    }
    m_sql = Replaced(std::move(kept));
    SqlText::operator=(SqlText(m_sql));
    return true;
}

bool Draft::Is(size_t index, Jet::Token::Kind kind) const {
    return index < Size() && (*this)[index].kind == kind;
}

bool Draft::IsAnyWord(size_t index, std::initializer_list<QStringView> words) const {
    return std::ranges::any_of(words, [&](QStringView word) { return IsWord(index, word); });
}

bool Draft::IsAnySymbol(size_t index, std::initializer_list<QStringView> symbols) const {
    return std::ranges::any_of(symbols, [&](QStringView each) { return IsSymbol(index, each); });
}

bool Draft::IsKeyword(size_t index, QStringView word) const {
    return IsWord(index, word) && !IsSymbol(index - 1, u".") && !IsWord(index - 1, u"AS");
}

bool Draft::IsCall(size_t index, QStringView function) const {
    return index > 0 && IsKeyword(index, function) && !IsAnyWord(index - 1, {u"INTO", u"TABLE"}) &&
           IsSymbol(index + 1, u"(") && IsAttached(index + 1) && Next(index + 1) > index + 2;
}

bool Draft::IsAttached(size_t index) const {
    return index > 0 && index < Size() && (*this)[index].start == EndOf(index - 1);
}

size_t Draft::Find(TokenRange range, QStringView word) const {
    for (size_t i = range.begin; i < range.end; i = Next(i)) {
        if (IsKeyword(i, word))
            return i;
    }
    return range.end;
}

TokenRange Draft::NameAt(size_t index) const {
    if (index >= Size() || !(*this)[index].IsName() || IsSymbol(index - 1, u"."))
        return {index, index};
    size_t end = index + 1;
    while (IsSymbol(end, u".") && (*this)[end + 1].IsName())
        end += 2;
    return {index, IsAnySymbol(end, {u"(", u"."}) ? index : end};
}

int Draft::TypeOf(TokenRange name) const {
    if (!m_typeOf)
        return 0;
    const QString field = Value(name.end - 1);
    const bool isQualified = name.end - name.begin > 1;
    for (const JoinedTable& joined : GetJoinedTables(m_sql)) {
        if (isQualified && !IsName(name.end - 3, joined.Qualifier()))
            continue;
        if (const int type = m_typeOf(joined.table, field))
            return type;
    }
    // The table of an UPDATE or of a sub-select stands in no outer FROM.
    const QString table = isQualified ? Value(name.end - 3) : GetSqlSourceTable(m_sql);
    return table.isEmpty() ? 0 : m_typeOf(table, field);
}

bool Draft::HasField(const QString& table, const QString& field) const {
    return m_typeOf && !table.isEmpty() && m_typeOf(table, field) != 0;
}

QString Converted(QStringView type, const QString& value) {
    return u"CONVERT(%1, %2)"_s.arg(type, value);
}

}  // namespace ServerRules
