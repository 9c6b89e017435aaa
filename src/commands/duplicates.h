#pragma once

#include <QString>

/// Deletes records that repeat another one of the current grid's table. `menuCaption` tells what
/// counts as a repetition; by default the grid's second and third field.
void DeleteDuplicateAds(const QString& menuCaption);

/// Asks, deletes by the statement, and tells how many records went.
void DeDuplicate(const QString& question, const QString& sql);
