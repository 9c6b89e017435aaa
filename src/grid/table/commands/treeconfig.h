#pragma once

#include <QString>

class MyGrid;

/// Loads the tree levels from a file and stores them for all users of the grid's table. Asks for
/// the file when none is given. Returns false when the user cancels or an error was shown.
bool LoadTreeConfig(MyGrid& grid, QString file = {});
