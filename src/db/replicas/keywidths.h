#pragma once

/// The width, in twips, of a column that shows the ten digits of a random key.
inline constexpr int randomKeyWidth = 1260;

/// Widens the key columns in the stored layouts of all users, since a number that is cut off reads
/// as another one. Throws when a layout can't be stored.
void WidenKeyColumns();
