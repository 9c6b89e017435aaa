#pragma once

#include <QString>

#include <vector>

/// One level of a tree: the values of a field are its nodes.
struct TreeLevel {
    QString field;
    bool descending = false;
    /// The values that the table has; else those that the field offers.
    bool fromTable = true;

    bool operator==(const TreeLevel&) const = default;
};
using TreeLevels = std::vector<TreeLevel>;

/// A line each: "City|Ascending|FromTable".
TreeLevels TreeLevelsFromText(const QString& text);
QString TreeLevelsToText(const TreeLevels& levels);
