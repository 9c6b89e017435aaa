#pragma once

#include "data/recordset.h"
#include "db/records/followup.h"
#include "db/records/newrecord.h"

#include <map>
#include <optional>

/// What the rows of a recordset are saved to.
struct SaveTarget {
    /// The table or view that the user works with. Its rights, settings and triggers apply.
    QString table;
    /// The settings of `table`. When null, they are read for each save.
    const TableSettings* settings = nullptr;
    /// For the rows of a one-to-many sub-table: a new row is refused when its parent is gone.
    std::optional<ParentLink> parent = {};
    /// For the rows of a many-to-many sub-table: the link table whose own fields they also show. A
    /// change of those is checked, recorded and triggered as a change of that table.
    QString linkTable = {};
    /// When set, the rights are asked by this key and not by the current row, which may lack
    /// columns of `table` that a rule names.
    QVariant key = {};
};

/// Returns whether a save would accept the user's change of a field in the current row, or in a new
/// row. Editors ask before they open.
bool MayWriteField(const SaveTarget& target, Recordset& rows, const QString& field, bool isNew);

/// Throws unless the field belongs to the table's own records and the user may change it in some.
void RequireChangeableField(const QString& table, const QString& field);

/// One save of the pending row of a recordset. Every record that a user adds or changes goes
/// through it: grids call it from their events, everything else through `SaveRecord`.
///
/// The caller calls `BeforeWrite`, lets the recordset write the row and calls `AfterWrite`, all in
/// one transaction, and passes the result to `FinishFollowUp` after the commit. Each step throws
/// when the row must not or can't be saved.
class RowSave {
public:
    /// Replaces the passwords that were typed into the row by their hashes. An empty one leaves the
    /// stored one as it is.
    RowSave(SaveTarget target, Recordset& rows);

    /// Tells which value the user saw in a field that he changed elsewhere, such as in a form. For
    /// rows that were edited in the recordset itself it is known.
    void Saw(const QString& field, const QVariant& value);

    /// Asks the rights and notes the old values, so the row must have been read inside the
    /// transaction. Fields that are marked as automatic are not tested against their own right.
    ///
    /// Throws when another user has stored a value that this one has not seen and would replace.
    /// The text tells that value, so the caller may save the same row again.
    ///
    /// The running numbers that the program has put into a new row are renewed: a colleague may
    /// have used them since they were shown.
    void BeforeWrite();
    /// Writes the history, extends the lookup lists and runs the triggers.
    FollowUp AfterWrite();

private:
    void RequireSeenValues() const;
    void RenewNumbers();

    SaveTarget m_target;
    Recordset& m_rows;
    std::map<int, QVariant> m_seen;  ///< by the number of the field
    /// One for each table that is written: the base table, the link table, or both.
    std::vector<RecordChange> m_changes;
    QStringList m_renewedNumbers;
};

/// Returns whether a column shows a field of the record itself, as opposed to a formula or a field
/// of a looked-up record. `columns` are all columns of the view or query.
bool IsOwnColumn(const Jet::ResultColumn& column, const std::vector<Jet::ResultColumn>& columns,
                 const QString& baseTable);
