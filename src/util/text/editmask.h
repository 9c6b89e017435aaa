#pragma once

#include <QString>
#include <QStringList>

#include <optional>

// An edit mask is a pattern of `IsLike`. One without `*` and `[ ]` is also a form to fill in: `#`
// takes a digit, `?` any character, and all others stand there already, as does one behind `\`.

/// Returns the text as the mask wants it stored: "916 765-43-21" and "8 (916) 7654321" fill
/// "+7 (###) ###-##-##". Returns nothing when a character has no place or a place stays empty.
std::optional<QString> FillEditMask(const QString& text, const QString& mask);

/// Returns the digits by which a part of a stored text is looked for, or nothing when the typed
/// text has fewer than five or holds anything but digits, blanks and the mask's punctuation.
/// Further digits mean the same number, but only at its beginning: "8948383" is found in +7 (948)
/// 383-75-35.
QStringList SoughtDigits(const QString& text, const QString& mask);

/// Returns what may stand between the digits: blanks and the mask's punctuation.
QString MaskPunctuation(const QString& mask);

/// Returns whether the mask parts its digits, as that of a telephone number does.
bool IsPunctuatedMask(const QString& mask);

/// Returns false when no text that fits the mask holds the character, however it is typed.
bool HasPlaceInMask(QChar character, const QString& mask);

/// Shows people what the mask asks for: "+7 (000) 000-00-00".
QString EditMaskExample(const QString& mask);
