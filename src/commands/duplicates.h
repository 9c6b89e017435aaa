#pragma once

#include <QString>

struct RepeatedRecords;

/// Deletes records that repeat another one of the current grid's table. `menuCaption` tells what
/// counts as a repetition; by default the grid's second and third field.
void DeleteDuplicateAds(const QString& menuCaption);

/// Asks the question, deletes the repeated records and shows how many were deleted.
void DeDuplicate(const QString& question, const RepeatedRecords& repeated);
