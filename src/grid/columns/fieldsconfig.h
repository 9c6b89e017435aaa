#pragma once

#include "grid/columns/layoutstore.h"

#include <QString>

#include <optional>

class GridControl;

/// The file in which a user keeps the columns of one table: "[tblMain]", then a line such as
/// "GridColOrder:ID=1 Phone=2" for each part of the layout.
struct FieldsConfig {
    QString table;
    GridLayout layout;
    /// "Phone=255 City=65535". They are read from a file, but never written to one.
    QString backColours = {};
    QString foreColours = {};

    /// Any other text gives an empty table name.
    static FieldsConfig FromText(const QString& text);
    QString ToText() const;
};

/// Asks for a file and reads it. Returns nothing when the user cancels, or when the file holds no
/// layout of this table; the user has then been told why.
std::optional<FieldsConfig> ChooseFieldsConfig(const QString& table);

// These ask for the file, report a failure, and add the file to the table's ".LastFieldsConfigs".

/// The file's name is proposed from `caption`.
void SaveFieldsConfig(const FieldsConfig& config, const QString& caption);
void SaveFieldsConfig(const GridControl& grid, const QString& caption);
/// Applies the file and stores the layout as the user's own. Asks only when `path` is empty.
/// Returns false when nothing was applied.
bool LoadFieldsConfig(GridControl& grid, QString path = {});
