#pragma once

#include <QString>

struct RepeatedRecords;

/// Deletes duplicate records from the current grid's table. `menuCaption` says which fields are
/// compared; by default they are the grid's second and third.
void DeleteDuplicateAds(const QString& menuCaption);

/// Tells how many of the repeated records would go, asks, and deletes them. `rule` says in whole
/// sentences what counts as repeated and what stays.
void DeDuplicate(const QString& rule, const RepeatedRecords& repeated);
