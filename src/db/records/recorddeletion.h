#pragma once

#include "data/recordset.h"
#include "db/records/linkedtables.h"

#include <QSet>

#include <memory>
#include <vector>

/// Deletes records with the rows of their sub-tables. Creating one changes nothing, so the caller
/// can first tell the user what will go and what will stay. Records that the user may not delete
/// are left out, and so are those that somebody else has deleted. Every member throws on failure.
class RecordDeletion {
public:
    /// Takes the record with this value in `KeyFieldOf`. Throws when several records have it.
    RecordDeletion(const QString& table, const QVariant& key);
    explicit RecordDeletion(const RowSet& records);
    /// Takes rows of an open recordset of the table, which needs no key.
    RecordDeletion(const QString& table, const Recordset& rows, const QVariantList& bookmarks);

    int Count() const { return m_count; }
    /// Returns how many of the chosen records stay because the user may not delete them.
    int ProtectedCount() const { return m_protectedCount; }

    /// Returns the sub-tables from which the user may delete rows with the records.
    std::vector<LinkedTable> LinkedTables() const;
    /// Returns whether any row of the sub-table would be deleted.
    bool HasRowsIn(const LinkedTable& linked) const;

    /// Rows of one table that will still name the deleted records.
    struct Remaining {
        QString table;
        /// Counts only rows that the user may see.
        int count = 0;
        bool hasHidden = false;
    };
    /// Returns what stays behind when the records are deleted with these sub-tables.
    std::vector<Remaining> RemainingRows(const std::vector<LinkedTable>& linked) const;

    /// Returns a text for each row that names one of the records, hidden rows included. By these
    /// texts, a later call tells whether there are other rows now.
    QSet<QString> LinkedRows() const;

    struct Result {
        int records = 0;
        /// One count for each sub-table. A row that two of them show is counted in the first.
        std::vector<int> linkedRows;
    };
    /// Asks the gate anew and deletes everything in one transaction. Throws `DeletionDenied` or
    /// `RowGone` when none of the records can be deleted.
    Result Run(const std::vector<LinkedTable>& linked = {});

private:
    void CountRecords();
    /// Returns the bookmarks of the rows that may be deleted, and counts the others.
    QVariantList DeletableBookmarks();
    int DeleteByBookmarks();

    const QString m_table;
    /// The chosen records, protected ones included. Empty when they are found by bookmarks.
    RowSet m_chosen;
    /// Set only when no field tells the chosen rows apart.
    std::unique_ptr<Recordset> m_rows;
    QVariantList m_bookmarks;
    int m_count = 0;
    int m_protectedCount = 0;
};

/// Returns the rows of other tables that will still name records when these stored tables are
/// emptied. Throws when the database can't be read.
std::vector<RecordDeletion::Remaining> RowsNamingRecordsOf(const QStringList& tables);

/// Returns the sentence that warns of such rows, after an empty line, or an empty text when there
/// are none: "Останутся записи, которые ссылаются на удаляемые: "Визиты" (3)."
QString BuildRemainingRowsWarning(const std::vector<RecordDeletion::Remaining>& remaining,
                                  bool severalRecords);
