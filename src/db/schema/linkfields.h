#pragma once

#include "db/recordview.h"

#include <QString>

#include <optional>

// Related tables are linked by naming alone: a record of tblOrders names its client in "ClientID".

/// The field of the table that links it to the other one. `otherField`: a field there that may
/// have given it its name.
QString FindLinkFieldToTable(const QString& table, const QString& otherTable,
                             const QString& otherField = {});
/// The field of the sub-table that links it to the main one; nothing without a sub-table.
std::optional<QString> GuessSubTableLinkField(const QString& mainTable, const QString& subTable);

struct MiddleTable {
    QString table;      ///< the sub-table itself when there is none
    QString mainField;  ///< its field for the main table's key, when known
};
/// The table between two tables of which each record may belong to many of the other.
MiddleTable GetMiddleTableName(const QString& mainTable, const QString& subTable);
/// Makes it unless it is there. Raises.
void CreateMiddleTable(const QString& mainTable, const QString& subTable);
/// Makes those of a table's sub-tables, given in their stored form, when the database is the master
/// of replicas. Elsewhere the first link makes its table, but a replica can't. Raises.
void CreateMiddleTablesInMaster(const QString& mainTable, const QString& definitions);

/// The query of a drop-down with the current record's value where it names the grid's table:
/// "select * from tblContacts where MainID = tblMain.ID".
QString GetSqlLinkField(const QString& sql, const RecordView& view);

/// Whether a text field holds nothing but numbers.
bool AllValuesNumeric(const QString& table, const QString& field);
