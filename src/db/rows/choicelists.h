#pragma once

#include "data/recordset.h"
#include "db/tables/tables.h"

#include <QString>
#include <QStringList>

#include <memory>

// Tables and fields to choose from: each by its name, with its caption beside it.

/// Texts like "tblMain (Клиенты)" as a list of names and captions. With one field name the whole
/// text stands in it.
std::unique_ptr<Recordset> CreateListRecordset(const QStringList& items, const QString& firstField,
                                               const QString& secondField = {});

/// The fields `DbTable` and `TableCaption`, without the tables that match one of the patterns.
std::unique_ptr<Recordset> GetTableCaptionsRecordset(const QStringList& excluded, bool service);

struct FieldKinds {
    bool text = false;
    bool numeric = false;
    bool boolean = false;
    bool date = false;
    bool picture = false;
};
/// The fields of a table in their order, without those of replication.
QStringList GetTableFieldsByKind(const QString& table, const FieldKinds& kinds, TableItem item);
/// The same as a list with the fields `Field` and `FieldCaption`.
std::unique_ptr<Recordset> GetFieldCaptionsRecordset(const QString& table, const FieldKinds& kinds);
