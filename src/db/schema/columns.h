#pragma once

#include "data/schema.h"
#include "sql/engine.h"

#include <QString>
#include <QStringList>

#include <optional>

// The columns behind fields, as the file has them at this moment.

/// The column of the base table, with its default; nothing for what a view works out.
std::optional<SchemaColumn> FindTableColumn(const QString& table, const QString& field);
bool IsFieldNullable(const QString& table, const QString& field);
/// From 0; also 0 when there is no such field.
int GetFieldPosition(const QString& table, const QString& field);

/// A column that may be empty has no default, and its empty texts become Null: unique indexes
/// ignore that. Texts and yes/no values that may not get the empty text and "no" in its place; a
/// number or a date always may. False when it could not be done; nothing has changed then.
bool SetFieldNullable(const QString& table, const QString& field, bool nullable);
/// As text of the dialect: `""`, `0`, or nothing. Rows keep their values.
bool SetFieldDefault(const QString& table, const QString& field, const QString& jetText);
/// From 0, as `GetFieldPosition` tells it.
bool SetFieldOrder(const QString& table, const QString& field, int position);

/// The type that users know: "Текстовый", "Да/Нет". Empty when there is no such field.
QString GetUserFieldType(const QString& table, const QString& field);

struct TableStructure {
    QString createSql;   ///< CREATE TABLE for the copy
    QStringList fields;  ///< what to copy into it, by name
};
/// A copy has the key where its source has it; with `addKey` also when the source has none.
TableStructure CopyTableStructureSql(const QString& source, const QString& copy, bool addKey,
                                     Engine engine);
