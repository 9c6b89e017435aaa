#pragma once

#include <QString>

class MyGrid;

/// Gives the table of a grid, for all its users, the tree that a file describes. Without a file the
/// user is asked for one. False when nothing was changed; the user knows why.
bool LoadTreeConfig(MyGrid& grid, QString file = {});
