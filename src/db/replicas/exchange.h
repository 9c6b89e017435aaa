#pragma once

#include "data/replica/replica.h"

#include <QString>

/// Returns whether there is such a file and the open database is a replica, and shows a box when
/// not.
[[nodiscard]] bool CanExchangeWith(const QString& path);

/// Saves the rows that are being edited, exchanges changes with the other replica and shows the
/// outcome. Everything on screen is read again, also after a failure, which may have come after the
/// first of two directions.
bool ExchangeChanges(const QString& path, Replica::Direction direction);
