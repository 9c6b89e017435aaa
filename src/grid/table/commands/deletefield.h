#pragma once

#include <QString>

#include <functional>

class MyGrid;

/// Names what is lost with the field: its data, links to other records, columns of views.
QString BuildFieldDeleteQuestion(const QString& table, const QString& field);

/// Drops a field with all that names it, and tells why it couldn't.
using FieldDeletion = std::function<void(const QString& table, const QString& field)>;
/// Asks first. While the field is being dropped nothing shows its table.
void DeleteFieldCommand(MyGrid& grid, const QString& field, const FieldDeletion& deleteField);
