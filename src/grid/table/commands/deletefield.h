#pragma once

#include <QString>

#include <functional>

class MyGrid;

/// Returns a question that names what is lost with the field: its data, links to other records and
/// columns of views.
QString BuildFieldDeleteQuestion(const QString& table, const QString& field);

/// Drops a field with everything that refers to it, and reports a failure itself.
using FieldDeletion = std::function<void(const QString& table, const QString& field)>;
/// Asks for confirmation, closes the grids that show the table, and calls `deleteField`.
void DeleteFieldCommand(MyGrid& grid, const QString& field, const FieldDeletion& deleteField);
