#pragma once

#include <QString>
#include <QStringList>

#include <vector>

/// A stored field whose values name records of another table.
struct ForeignKey {
    QString table;
    QString field;
    /// The field of the named table that holds these values.
    QString targetField;

    bool operator==(const ForeignKey&) const = default;
};

/// Returns the fields that name records of a stored table. The file declares no relations, so they
/// are gathered from every user's sub-tables, the joins of views, the link tables and names such as
/// "DoctorID". Throws when the database can't be read.
std::vector<ForeignKey> ForeignKeysTo(const QString& baseTable);
/// Returns the same without the keys that only a misleading name suggests: "PatientID" holds no key
/// where a sub-table links by it to a card number.
std::vector<ForeignKey> ProvenForeignKeysTo(const QString& baseTable);

/// Returns whether the values of a column of a table or view name records, be it of its own table.
/// Throws when the database can't be read.
bool IsForeignKey(const QString& table, const QString& field);

/// Returns the condition for the records of a stored table that rows of any table name. Throws when
/// the database can't be read.
QString IsNamedElsewhere(const QString& baseTable);

/// Returns the field by which the records of a table or view name one of the other table. Returns
/// an empty text when none is known.
QString FindForeignKey(const QString& table, const QString& otherTable);

/// Returns the empty tables whose keys are still held by rows elsewhere. Their counters must not
/// start again, or a new record would inherit those rows. Throws when the database can't be read.
/// The tables in `countAsEmpty` are taken to have no rows.
QStringList EmptyTablesWithHeldKeys(const QStringList& countAsEmpty = {});
