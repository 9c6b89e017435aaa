#pragma once

#include "sql/engine.h"
#include "sql/fieldtypes.h"

#include <QString>

#include <vector>

// Users know seven types of fields, engines many types of columns. A column named "ID" is the key
// of its table.

/// "Текстовый", "Большой текст", "Числовой", "Числовой дробный", "Да/Нет", "Дата и время" or
/// "Картинка"; empty for an ADO type that no field has.
QString GetUserFieldType(int adoType, int size);

/// "[Name] TEXT(255) WITH COMP ..". An empty field type is "Текстовый", an unknown one gives
/// nothing.
QString GetUserFieldTypeDdl(const QString& table, const QString& field, const QString& fieldType,
                            Engine engine);

struct ColumnDdlOptions {
    /// A column named "ID" is written as the key of this table.
    QString keyOfTable = {};
    /// Without the name only the word of the type stands there: "TEXT(255)", "YESNO".
    bool withName = true;
};
/// The definition of a column that holds the same. Nothing for an ADO type that no field has.
QString GetColumnDdl(const FieldShape& column, Engine engine, const ColumnDdlOptions& options = {});

struct FieldDefinition {
    QString field;
    QString fieldType;
};
QString BuildCreateTableSql(const QString& table, const std::vector<FieldDefinition>& fields,
                            Engine engine);

/// A table with such columns, those of replication left out. With `addKey` it gets an "ID" when no
/// column is a key.
QString BuildCreateTableSqlFromColumns(const QString& table, const std::vector<FieldShape>& columns,
                                       bool addKey, Engine engine);
