#pragma once

/// The version of the format that this program reads and writes. A new database gets it as
/// `DbVersion`.
inline constexpr int NewestDbVersion = 45;

/// Upgrades the database to that version step by step. Returns true when any step ran; the settings
/// must then be reloaded. A failed step is reported, changes nothing, and is retried at the next
/// opening.
bool UpgradeDbStructure();
