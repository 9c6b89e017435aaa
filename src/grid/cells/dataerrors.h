#pragma once

class DbError;
class GridControl;

/// For `GridEvents::Error`: tells in the user's words why a value was not taken. What has no words
/// of its own here the grid tells itself.
void HandleGridDataError(GridControl& grid, const DbError& error, bool& shown);
