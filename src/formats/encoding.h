#pragma once

#include <QByteArray>
#include <QStringView>

#include <optional>

/// Stands at the start of a file in UTF-8, which office programs would otherwise read as code
/// page 1251.
inline constexpr char Utf8Mark[] = "\xEF\xBB\xBF";

/// Returns nothing when the text has a character that the code page lacks.
std::optional<QByteArray> ToCodePage1251(QStringView text);
