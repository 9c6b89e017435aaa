#pragma once

#include "sql/server/draft.h"
#include "sql/server/meaning/term.h"

#include <optional>

namespace ServerRules {

/// A table, view or derived table of a FROM clause, or the result of a query.
struct RowShape {
    QString name = {};                                  ///< By which the query refers to it.
    QString table = {};                                 ///< Empty for a query.
    std::vector<std::pair<QString, int>> columns = {};  ///< Names and types.
    std::vector<RowShape> starred = {};                 ///< The sources that "*" shows.
    /// The ORDER BY that a derived table has lost, in the names of its columns.
    QString lostOrder = {};

    /// Returns the ADO type, which may be 0, or nothing when there is no such column.
    std::optional<int> Find(const QString& column, const TypeOfField& typeOf) const;
};

/// Walks through one statement and writes it anew. Whatever needs no change keeps its spelling.
class MeaningReader {
public:
    MeaningReader(const QString& sql, TypeOfField typeOf)
        : m_text(sql), m_typeOf(std::move(typeOf)) {}

    QString ReadStatement();

private:
    /// Is thrown inside an expression and caught at its top.
    struct Unreadable {};

    /// The names that one SELECT, UPDATE or DELETE can use.
    struct NameScope {
        std::vector<RowShape> sources;
        std::vector<std::pair<QString, Term>> aliases;
        TokenRange items;
    };

    // Statements: statements.cpp

    Terms ReadUpdate(TokenRange all);
    Terms ReadDelete(TokenRange all);
    Terms ReadInsert(TokenRange all);
    void ReadWhere(size_t where, size_t end, Terms& edits);
    /// Returns the text of the range with the parts, which must not overlap, in their places.
    QString Spliced(TokenRange range, Terms parts) const;

    // Queries: queries.cpp

    /// Where a query stands.
    enum class Place { Alone, Derived, Value, List };
    struct QueryRead {
        Term term;
        RowShape shape;
    };
    QueryRead ReadQuery(TokenRange range, Place place, bool isInUnion = false);
    RowShape ReadSelect(TokenRange range, Place place, bool isInUnion, Terms& edits);
    size_t ReadQuantifier(TokenRange rest, bool needsTop, Terms& edits);
    RowShape ReadItems(TokenRange range, bool needsNames, Terms& edits);
    Term ReadItem(TokenRange range, QString& alias);
    /// `mayCalculate` is false where the server accepts only columns of the result.
    void ReadOrder(TokenRange keys, const RowShape& shape, bool mayCalculate, Terms& edits);
    Term ReadColumn(TokenRange key);
    /// Returns the items for GROUP BY when all are fields and one of them is a yes/no field.
    QString ItemsWithYesNo() const;
    QString OrderByColumns(TokenRange keys, const RowShape& shape) const;
    /// Adds the sources to the innermost scope.
    void ReadFrom(TokenRange range, Terms& edits);
    size_t ReadSource(TokenRange rest, Terms& edits);
    bool HoldsQuery(size_t open) const;
    size_t FindClause(TokenRange range, QStringView word) const;

    // Expressions: expressionreader.cpp. Those that take `rest` move its beginning on.

    /// Returns the range as written, marked as unread, unless it is exactly one expression.
    Term Read(TokenRange range);
    Term ReadAbove(int level, TokenRange& rest);
    Term ReadOperator(const QString& op, int level, Term left, TokenRange& rest);
    Term ReadTest(Term left, TokenRange& rest);
    Term ReadOperand(TokenRange& rest);
    Term ReadGroup(TokenRange& rest);
    Term ReadCase(TokenRange& rest);
    Term ReadCall(size_t name, TokenRange& rest);
    Term ReadWord(TokenRange name);
    std::optional<Term> FindName(TokenRange name) const;
    /// Tests for words that can be plain names in our dialect but not on the server.
    bool IsReservedOnServer(size_t index) const;
    const RowShape* FindShownSource(const NameScope& scope, const QString& field) const;
    Term ReadList(size_t open, Term& tested);
    bool Take(QStringView word, TokenRange& rest) const;
    /// Completes the result of an operator or a function.
    Term Placed(Term result, TokenRange range, const Terms& operands = {}) const;

    const Draft m_text;
    const TypeOfField m_typeOf;
    std::vector<NameScope> m_scopes;
    int m_depth = 0;
    int m_derivedTables = 0;

    /// Deeper than this a text stays as written, so that none can overflow the stack.
    static constexpr int deepest = 150;
};

}  // namespace ServerRules
