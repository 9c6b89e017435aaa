#pragma once

#include <QString>

/// A profile is an INI file: lines of a key, "=" and a value below the "[section]" they belong to,
/// comments behind ";". Letter case of section and key does not count.

/// The default when the value is empty or missing, the file included.
QString GetProfileString(const QString& iniFile, const QString& section, const QString& key,
                         const QString& defaultValue = {});

/// Keeps all other lines, comments too. False when the file could not be written; it is then as
/// it was.
bool SaveProfileString(const QString& iniFile, const QString& section, const QString& key,
                       const QString& value);

/// The profile named by the program's arguments, joined by blanks: a name, taken from the data
/// folder, or a path, up to the first " /"; a name may begin with "/". Tells the user when there is
/// no such file, and is empty then.
QString GetProfileFileFromCommandLine(const QString& arguments);
