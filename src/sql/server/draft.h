#pragma once

#include "sql/server/translation.h"
#include "sql/text/sqltext.h"

#include <initializer_list>

namespace ServerRules {

using Edits = std::vector<SqlText::Replacement>;

/// A statement while it is being translated. Rules read its tokens and replace spans of them, so
/// that none can mistake the inside of a literal for SQL. The tests that return a bool accept any
/// index, also `index - 1` of the first token.
class Draft : public SqlText {
public:
    explicit Draft(const QString& sql, TypeOfField typeOf = {});

    const QString& Sql() const { return m_sql; }
    /// Replaces the spans and cuts the text into tokens again. Of spans that overlap only the first
    /// is replaced. Returns false when there are none.
    bool Apply(Edits edits);

    bool Is(size_t index, Jet::Token::Kind kind) const;
    bool IsAnyWord(size_t index, std::initializer_list<QStringView> words) const;
    bool IsAnySymbol(size_t index, std::initializer_list<QStringView> symbols) const;
    /// Tests for a bare word that no "." or AS before it makes a name.
    bool IsKeyword(size_t index, QStringView word) const;
    /// Tests for the function's name with "(" right behind it and a matching ")".
    bool IsCall(size_t index, QStringView function) const;
    /// Tests whether the token follows the previous one without a blank.
    bool IsAttached(size_t index) const;
    /// Returns the first such keyword outside parentheses, or the end of the range.
    size_t Find(TokenRange range, QStringView word) const;

    /// Returns the name that begins here, with its qualifiers: tblMain.[ID]. The range is empty for
    /// a function, for the middle of a name and for any other token.
    TokenRange NameAt(size_t index) const;
    /// Returns the ADO type of a field of the statement's tables, or 0.
    int TypeOf(TokenRange name) const;
    bool HasField(const QString& table, const QString& field) const;

private:
    QString m_sql;
    TypeOfField m_typeOf;
};

/// Returns CONVERT(type, value).
QString Converted(QStringView type, const QString& value);

}  // namespace ServerRules
