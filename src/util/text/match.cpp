/*
 * Tests the ends or the inside of a text against one string or a list, with letter case decided by
 * CaseOf.
 */
#include "util/text/match.h"

#include <algorithm>

bool StartsWith(QStringView text, QStringView prefix, bool matchCase) {
    return prefix.isEmpty() || text.startsWith(prefix, CaseOf(matchCase));
}

bool EndsWith(QStringView text, QStringView suffix, bool matchCase) {
    return suffix.isEmpty() || text.endsWith(suffix, CaseOf(matchCase));
}

// The two ends may overlap: a lone "'" passes with "'" as both prefix and suffix, which is why
// IsEnclosed also compares lengths.
bool StartsAndEndsWith(QStringView text, QStringView prefix, QStringView suffix, bool matchCase) {
    return StartsWith(text, prefix, matchCase) && EndsWith(text, suffix, matchCase);
}

bool StartsWithAny(QStringView text, const QStringList& prefixes) {
    // An empty text gives false whatever the list holds. EndsWithAny lacks this check, so there an
    // empty suffix matches an empty text.
    return !text.isEmpty() && std::ranges::any_of(prefixes, [&](const QString& prefix) {
        return StartsWith(text, prefix);
    });
}

bool EndsWithAny(QStringView text, const QStringList& suffixes) {
    return std::ranges::any_of(suffixes,
                               [&](const QString& suffix) { return EndsWith(text, suffix); });
}

bool ContainsAny(QStringView text, bool matchCase, const QStringList& parts) {
    return std::ranges::any_of(
        parts, [&](const QString& part) { return text.contains(part, CaseOf(matchCase)); });
}

// An empty list gives true, while ContainsAny gives false for one.
bool ContainsAll(QStringView text, const QStringList& parts) {
    return std::ranges::all_of(
        parts, [&](const QString& part) { return text.contains(part, Qt::CaseInsensitive); });
}
