#pragma once

/// Reads all settings at once, to see what other users have stored. Throws when the database is
/// locked, so that a setting that can't be read is not taken for a missing one.
void RereadSettings();
