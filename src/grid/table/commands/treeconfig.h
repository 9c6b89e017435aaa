#pragma once

#include <QString>

#include <optional>

class MyGrid;

/// A file with tree levels, and the levels in their stored form.
struct TreeConfig {
    QString file;
    QString levels;
};

/// Asks for the file when none is given. Returns nothing when the user cancels, or has been told
/// that the file can't be read or has no levels for this table.
std::optional<TreeConfig> ReadTreeConfig(const QString& table, QString file = {});
/// Puts the file first among those that the tree's menu offers.
void AddRecentTreeConfig(const QString& table, const QString& file);

/// Loads the tree levels from a file and stores them for all users of the grid's table. Asks for
/// the file when none is given. Returns false when the user cancels or an error was shown.
bool LoadTreeConfig(MyGrid& grid, const QString& file = {});
