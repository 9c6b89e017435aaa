#pragma once

#include <QString>

class MyGrid;
struct TableWindow;

/// Hands the chosen record of a pick list to whom it was chosen for: its value to the control, its
/// key and its namesake fields to the form. Gives back the value.
QString TakeChoice(const MyGrid& pickList, const TableWindow& options);
