#pragma once

#include "sql/engine.h"
#include "sql/fieldtypes.h"

#include <QString>

#include <vector>

// Users choose between seven types of fields, while databases have many types of columns. A column
// named "ID" is the key of its table.

/// Returns "Текстовый", "Большой текст", "Числовой", "Числовой дробный", "Да/Нет", "Дата и время"
/// or "Картинка", or an empty text for an ADO type that no field can have.
QString GetUserFieldType(int adoType, int size);

/// Returns the definition of a column, such as "[Name] TEXT(255) WITH COMP ..". An empty field type
/// stands for "Текстовый". An unknown one gives an empty text.
QString GetUserFieldTypeDdl(const QString& table, const QString& field, const QString& fieldType,
                            Engine engine);

struct ColumnDdlOptions {
    /// The table whose key a column named "ID" is to be.
    QString keyOfTable = {};
    /// Without the name, the result is only the type: "TEXT(255)", "YESNO".
    bool withName = true;
};
/// Returns the definition of a column that can hold the same values, or an empty text for an ADO
/// type that no field can have.
QString GetColumnDdl(const FieldShape& column, Engine engine, const ColumnDdlOptions& options = {});

struct FieldDefinition {
    QString field;
    QString fieldType;
};
QString BuildCreateTableSql(const QString& table, const std::vector<FieldDefinition>& fields,
                            Engine engine);

/// Returns the statement for a table with these columns, without those of replication. With
/// `addKey` the table gets a column "ID" when none of them is a key.
QString BuildCreateTableSqlFromColumns(const QString& table, const std::vector<FieldShape>& columns,
                                       bool addKey, Engine engine);
