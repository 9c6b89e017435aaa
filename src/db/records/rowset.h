#pragma once

#include <QString>
#include <QVariant>

#include <map>

/// The rows of a table or view that meet a condition. Nothing is read until a member is called,
/// and every member throws when the database can't be read.
struct RowSet {
    QString table;
    /// Empty means all rows.
    QString condition = {};

    /// Returns the rows whose field holds one of the values. Null and empty values select none,
    /// and neither do values that the field can't hold.
    static RowSet WithValues(const QString& table, const QString& field,
                             const QVariantList& values);

    RowSet Where(const QString& further) const;
    /// Returns these rows together with other rows of the same table.
    RowSet United(const RowSet& other) const;
    /// Leaves out the rows that are hidden from the user.
    RowSet Visible() const;
    /// Leaves out the rows that the user may not delete.
    RowSet Deletable() const;
    /// Returns the same rows as a set of the table that stores them. The keys of a view's rows are
    /// read now, so the result stays the same when a table that the view joins changes. Throws
    /// unless `CanFindStoredRows`.
    RowSet Stored() const;

    int Count() const;
    QVariantList ValuesOf(const QString& field) const;
    /// Returns the end of a statement on these rows: " FROM [tblMain] WHERE ...".
    QString FromWhere() const;
    /// Deletes the rows of a stored set and returns their number. It does not ask the gate: narrow
    /// the set with `Deletable` first.
    int Delete() const;
};

/// Sets of stored rows, by the name of their table.
using RowsByTable = std::map<QString, RowSet>;
void AddRows(RowsByTable& all, const RowSet& rows);

/// Returns a field of the table or view in which no two stored rows have the same value: its key,
/// else another field with a unique index. Returns an empty text when it shows none.
QString UniqueFieldOf(const QString& table);
/// Returns false for a view that shows nothing by which its rows could be found in their table.
bool CanFindStoredRows(const QString& table);

/// Returns the one record that has this value in `KeyFieldOf`. Throws when the record is gone, and
/// when several have the value.
RowSet RecordWithKey(const QString& table, const QVariant& key);
