#pragma once

#include "data/recordset.h"
#include "db/tables/tables.h"

#include <QString>
#include <QStringList>

#include <memory>

// Lists of tables and fields to choose from, each with its name and caption.

/// Splits texts such as "Клиенты (tblMain)" into a list of names and captions. If only one field is
/// named, it gets the whole text.
std::unique_ptr<Recordset> CreateListRecordset(const QStringList& items, const QString& firstField,
                                               const QString& secondField = {});

/// Returns a list with the fields `DbTable` and `TableCaption`, leaving out the tables that match
/// one of the patterns.
std::unique_ptr<Recordset> GetTableCaptionsRecordset(const QStringList& excluded, bool service);

struct FieldKinds {
    bool text = false;
    bool numeric = false;
    bool boolean = false;
    bool date = false;
    bool picture = false;
};
/// Returns the fields of a table in their order, without the replication fields.
QStringList GetTableFieldsByKind(const QString& table, const FieldKinds& kinds, TableItem item);
/// Returns the same as a list with the fields `Field` and `FieldCaption`.
std::unique_ptr<Recordset> GetFieldCaptionsRecordset(const QString& table, const FieldKinds& kinds);
