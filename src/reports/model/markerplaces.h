#pragma once

#include "db/tables/fields.h"
#include "sql/filters/filtercondition.h"
#include "sql/filters/filteroperator.h"
#include "sql/text/comparisons.h"

#include <vector>

/// A marker that is one whole side of a comparison, as a row of the filter bar would say it.
struct ComparedMarker {
    size_t marker = 0;  ///< the index of its word
    size_t number = 0;
    const FilterOperator* op = nullptr;
    TokenRange subject = {};  ///< what it is compared with
};

/// The markers of a statement, each written as a word (`WithMarkerWords`), and what the text around
/// them says about their values.
class MarkerPlaces {
public:
    explicit MarkerPlaces(const QString& sql);

    const SqlText& Text() const { return m_text; }
    /// Returns the comparison that begins here and has a marker for a side, or null.
    const Comparison* ComparisonAt(size_t index) const;
    /// Returns the markers among the sides of a comparison.
    std::vector<ComparedMarker> MarkersOf(const Comparison& comparison) const;
    const std::vector<ComparedMarker>& Compared() const { return m_compared; }

    /// Returns what a marker is compared with, also as a part of a formula, or an empty range.
    TokenRange SubjectOf(size_t marker) const;
    /// Returns the table's field that an expression names. For a formula the table is empty, and
    /// the field is the formula.
    StoredField FieldOf(TokenRange expression) const;
    /// Returns what a filter must know of an expression.
    FilterField FilteredBy(TokenRange expression) const;
    /// Returns the ADO types with which the formula around a marker makes sense, 0 for any. The
    /// value has the first of them that it can be read as.
    std::vector<int> TypesAt(size_t marker) const;

    /// Returns whether the text tests the marker for this value, or for having none, as in
    /// "City = <FILTER1> OR <FILTER1> = 'все'".
    bool IsExpected(size_t number, const QString& value) const;
    /// Returns the literal by which such a test finds that the marker has no value.
    QString NothingAt(size_t marker) const;

private:
    struct Place {
        TokenRange expression;
        int type = 0;
        TokenRange subject = {};
    };
    Place PlaceOf(size_t index) const;
    std::vector<int> FittingTypes(TokenRange expression, size_t marker, int type) const;
    std::optional<size_t> BracketAround(size_t index) const;
    QString FunctionAround(size_t index) const;
    std::vector<TokenRange> SelectsAround(size_t index) const;
    Jet::ResultColumn Describe(const QString& expression, size_t place) const;
    bool IsLiteral(TokenRange expression) const;

    const SqlText m_text;
    const std::vector<Comparison> m_comparisons;
    std::vector<ComparedMarker> m_compared;
};
