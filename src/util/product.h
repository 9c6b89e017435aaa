#pragma once

#include <QLatin1StringView>

#include <string_view>

/// The program's name as people see it: in captions, over message boxes and as the name of the
/// folder that holds their data.
inline constexpr QLatin1StringView ProductTitle{"Orlanda"};

/// The name under which the program keeps its settings on this machine and in a database. It is
/// never shown, and editions with other titles use the same.
inline constexpr QLatin1StringView ApplicationName{"Orlanda"};

/// "Major.revision". An older version refuses to open a database that a newer one has used.
extern const QLatin1StringView ProductVersion;
inline constexpr QLatin1StringView ProductReleaseDate{"26.12.2026"};

inline constexpr QLatin1StringView ProductSite{ORLANDA_SITE};
/// False for a build that was given no address: the default leads to no pages of this program.
inline constexpr bool HasProductSite =
    std::string_view(ORLANDA_SITE).find("example.org") == std::string_view::npos;
inline constexpr QLatin1StringView ProductEmail{ORLANDA_EMAIL};
/// The holder of the copyright. The name may contain letters of any alphabet.
inline constexpr QUtf8StringView ProductMaker{ORLANDA_MAKER};
