#pragma once

#include <QString>

/// Eight programs work with the practice at once, as on a file server whose every answer takes
/// 0.25 ms. Prints how long their users wait for a search and for a save, and returns whether the
/// usual times meet the goals.
bool MeasureSharedUse(const QString& database);

/// What each of these programs does. `number` tells them apart.
void UseTogether(const QString& database, int number);
