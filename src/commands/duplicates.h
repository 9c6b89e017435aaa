#pragma once

#include <QString>

struct RepeatedRecords;

/// Deletes duplicate records from the current grid's table. `menuCaption` says which fields are
/// compared; by default they are the grid's second and third.
void DeleteDuplicateAds(const QString& menuCaption);

/// Asks the question, deletes the repeated records and shows how many were deleted.
void DeDuplicate(const QString& question, const RepeatedRecords& repeated);
