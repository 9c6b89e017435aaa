#pragma once

#include <QString>

class MyGrid;
struct TableWindow;

/// Writes the value chosen in a pick list into `controlForChosen`, and the record's key and
/// namesake fields into `callingForm`. Returns the value.
QString TakeChoice(const MyGrid& pickList, const TableWindow& options);
