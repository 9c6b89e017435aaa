#pragma once

#include <QString>

#include <vector>

/// One level of a tree: the values of a field are its nodes.
struct TreeLevel {
    QString field;
    bool descending = false;
    /// Takes the nodes from the values in the table instead of from the field's value list.
    bool fromTable = true;

    bool operator==(const TreeLevel&) const = default;
};
using TreeLevels = std::vector<TreeLevel>;

/// Reads the stored form, which has a line for each level: "City|Ascending|FromTable".
TreeLevels TreeLevelsFromText(const QString& text);
QString TreeLevelsToText(const TreeLevels& levels);
