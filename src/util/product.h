#pragma once

#include <QLatin1StringView>

/// The program's name as people see it: in captions, over message boxes and as the name of the
/// folder that holds their data.
inline constexpr QLatin1StringView ProductTitle{"Orlanda"};

/// The name under which the program keeps what belongs to it on this machine and in a database.
/// Never shown: editions with other titles keep it.
inline constexpr QLatin1StringView ApplicationName{"Orlanda"};

/// "Major.revision". A database that a higher one has used is closed to lower ones.
extern const QLatin1StringView ProductVersion;
/// Of this version.
inline constexpr QLatin1StringView ProductReleaseDate{"26.12.2026"};

inline constexpr QLatin1StringView ProductSite{ORLANDA_SITE};
inline constexpr QLatin1StringView ProductEmail{ORLANDA_EMAIL};
/// Who holds the copyright, in any alphabet.
inline constexpr QUtf8StringView ProductMaker{ORLANDA_MAKER};
