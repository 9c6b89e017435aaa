#pragma once

#include <QString>

class DbError;
class GridControl;

/// Returns whether the database can't be written. The program's own refusals are of the same kind,
/// but their texts say what the user can do.
bool IsDatabaseReadOnly(const DbError& error);

/// Returns what to tell whoever is adding a record that may be stored already, because an answer of
/// the server got lost. `undo` names the key or button that drops the record. Returns an empty text
/// for other errors.
QString TextOfDoubtfulRecord(const DbError& error, const QString& undo);

/// Implements `GridEvents::Error`: explains in plain words why a value was refused. Errors that it
/// does not know are left for the grid to show.
void HandleGridDataError(GridControl& grid, const DbError& error, bool& shown);
