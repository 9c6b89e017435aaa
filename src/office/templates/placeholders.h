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
    /// A number that names a hidden field, or none at all, gives a blank column.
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

    /// Returns the global constants without a value that were asked for. They resolve to a blank.
    const QStringList& EmptyConstants() const { return m_emptyConstants; }

private:
    using Result = std::optional<Placeholder>;

    Result Bookmark(const QString& name, bool inWords);
    Result Token(const QString& token, bool inWords);
    Result TokenOfTable(const QString& table, const QString& field, bool inWords);
    Result MainRows() const;
    Result SubTableRows(const SourceSubTable& subTable, const QString& fieldList);
    Result JoinedField(const QString& table, const QString& field, bool inWords) const;
    Result OwnField(const QString& name, bool inWords) const;
    Result SubTableField(const QString& name, bool selectedFirst, bool inWords);
    Result Constant(const QString& name, bool inWords);
    const RowSource& SubRows(const SourceSubTable& subTable);
    /// A hidden "Phone2" must not fall back to "Phone", nor to a sub-table's field of its name.
    bool IsHidden(const QString& name) const;

    SourceRecord m_record;
    QStringList m_hiddenNames;
    QStringList m_emptyConstants;
    std::map<const SourceSubTable*, RowSource> m_subRows;
};

/// Returns the status that tells the user of a placeholder that resolved to nothing.
QString UnresolvedPlaceholderText(const QString& name);
