#pragma once

#include <QString>

// A profile is an INI file: lines "key=value" under a "[section]", with comments behind ";".
// Section and key are compared without regard to letter case.

/// Returns the default when the value is empty or missing, or when the file can't be read.
QString GetProfileString(const QString& iniFile, const QString& section, const QString& key,
                         const QString& defaultValue = {});

/// Keeps all other lines, comments included. Returns false when the file could not be written; it
/// is then unchanged.
bool SaveProfileString(const QString& iniFile, const QString& section, const QString& key,
                       const QString& value);

/// Returns the path of the profile that the command line names, up to the first " /". A name
/// without a folder is looked for in the data folder, and may begin with "/". When there is no such
/// file, shows the user a message and returns an empty text.
QString GetProfileFileFromCommandLine(const QString& arguments);
