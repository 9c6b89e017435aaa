#pragma once

/// The form that this program reads and writes: a new database is born with it as `DbVersion`.
inline constexpr int NewestDbVersion = 41;

/// Brings the database to that form, one step after the other. True when a step was taken: the
/// settings must be loaded anew then. A step that fails is reported and changes nothing; the next
/// opening tries it again.
bool UpgradeDbStructure();
