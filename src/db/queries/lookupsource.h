#pragma once

#include "db/queries/sort.h"

#include <QStringList>

class TableSettings;

/// Which of a lookup's rows are wanted.
struct OfferedRows {
    QString condition = {};
    Sort sort = {};
    int most = 0;  ///< 0 stands for all.
};

/// What the cells of a column can be chosen from, as an administrator has set it for the field. Its
/// queries leave out what is hidden from the signed-in user, and offer no confidential value.
struct LookupSource {
    /// The field's own list, one value to a line. When there is one, table and query are ignored.
    QString texts = {};
    /// The table or view whose rows are offered, or the query that stands in its place.
    QString table = {};
    QString query = {};
    /// The field whose value goes into the cell. When it is empty, the first column shown is taken.
    QString field = {};
    bool sorted = false;
    bool onlyListed = false;
    /// Several of the values can stand in one cell.
    bool multiple = false;

    bool operator==(const LookupSource&) const = default;
    /// Reads the lookup of one of the table's own fields.
    static LookupSource Of(const QString& field, const TableSettings& settings);

    bool IsEmpty() const { return texts.isEmpty() && table.isEmpty() && query.isEmpty(); }
    /// Returns whether the values are confidential, so that there is nothing to offer. `shown` are
    /// the settings of the table whose cells are filled.
    bool IsSecret(const TableSettings& shown) const;
    /// Returns whether the list shows whole rows, and not a single column of values.
    bool HasColumns() const;

    /// Returns the table, or the first one that the query names.
    QString BaseName() const;

    /// Returns the query for a list of whole rows. Hidden columns of a query are left out; those of
    /// a table stay, since its key may be among them, and the list hides them as any grid does.
    QString Sql(const OfferedRows& wanted) const;
    /// Returns the query for a list of single values, which stand in its first column: those of
    /// `field`, or else of the first column that is not the key. Returns an empty text when that
    /// column is hidden or confidential.
    QString ValuesSql() const;
    /// Returns the values of the own list, sorted when that is set.
    QStringList OwnValues() const;
    /// Returns the text of the own list with this value at its end, unless it is there already.
    QString TextsWith(const QString& value) const;
};

/// How a value fits a typed text, in any letter case and with е for ё or ё for е.
enum class TypedMatch { Whole, Beginning };
/// Returns the condition that a field fits the text.
QString TextCondition(const QString& field, const QString& text, TypedMatch match);
