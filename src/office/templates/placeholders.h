#pragma once

#include "db/queries/rowsource.h"

#include <map>
#include <variant>

/// One value for the place of a placeholder.
struct PlaceholderValue {
    /// As the grid shows it, or in words when the placeholder asks for that. Empty for a picture.
    QString text;
    /// The typed value, or the bytes of a picture. For words and constants it is the text.
    QVariant value;
    /// The column whose type and format `value` has. Words, counts and constants have none.
    std::optional<SourceColumn> column = {};

    bool IsPicture() const { return column && column->IsBinary(); }
};

/// A table of rows for the place of a placeholder.
struct PlaceholderRows {
    RowSource rows;
    /// A column that is hidden or doesn't exist is blank, since the template's headings and sums
    /// stand in fixed places.
    std::vector<std::optional<SourceColumn>> columns;
    /// The rows are those of the record's own table, and not of a sub-table.
    bool isMainTable = false;
    /// The name was found only after a number or "_" had been taken from it.
    bool byFallback = false;

    /// Returns all visible columns of the rows.
    static PlaceholderRows Whole(const RowSource& rows);
};

using Placeholder = std::variant<PlaceholderValue, PlaceholderRows>;

/// Tells what the names in a template stand for in one record: a field by name or caption, a field
/// of a sub-table or of a joined table, a total, a table of rows or a global constant. The ending
/// "_прописью" or "_spell" asks for an amount in words, and "Field_2" repeats "Field". Fields that
/// are hidden from the user resolve to nothing. Throws when the database can't be read.
class PlaceholderResolver {
public:
    explicit PlaceholderResolver(const SourceRecord& record);

    /// For a bookmark of Word, which can hold no dot: "tblCities_Name", "tblExams_Price_Footer".
    std::optional<Placeholder> ResolveBookmark(const QString& name);
    /// For a token of Excel without its brackets: "tblCities.Name", "tblExams.Price_Footer",
    /// "tblExams.Count".
    std::optional<Placeholder> ResolveToken(const QString& token);

    /// Returns what was asked for and left blank: global constants without a value, and columns of
    /// tables, such as "tblExams.Price".
    const QStringList& Blanks() const { return m_blanks; }

private:
    using Result = std::optional<Placeholder>;

    Result AnyBookmark(const QString& bookmark);
    Result Bookmark(const QString& name, bool inWords);
    Result Token(const QString& token, bool inWords);
    Result TokenOfTable(const QString& table, const QString& field, bool inWords);
    Result MainRows() const;
    Result SubTableRows(const SourceSubTable& subTable, const QString& fieldList,
                        bool mayLackColumns = false);
    Result RowsWithBlanks(const QString& name);
    Result JoinedField(const QString& table, const QString& field, bool inWords) const;
    Result OwnField(const QString& name, bool inWords) const;
    Result SubTableField(const QString& name, bool selectedFirst, bool inWords);
    Result Constant(const QString& name, bool inWords);
    const RowSource& SubRows(const SourceSubTable& subTable);
    /// A hidden "Phone2" must not fall back to "Phone", nor to a sub-table's field of its name.
    bool IsHidden(const QString& name) const;

    SourceRecord m_record;
    QStringList m_hiddenNames;
    QStringList m_blanks;
    std::map<const SourceSubTable*, RowSource> m_subRows;
};
