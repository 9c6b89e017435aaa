#pragma once

class DbError;
class GridControl;

/// Implements `GridEvents::Error`: explains in plain words why a value was refused. Errors that it
/// does not know are left for the grid to show.
void HandleGridDataError(GridControl& grid, const DbError& error, bool& shown);
