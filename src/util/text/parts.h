#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// How a text is cut at a separator. An empty separator counts as missing.
struct CutOptions {
    bool matchCase = false;
    /// The position at which the search begins, counted from 1.
    qsizetype start = 1;
    /// Returns the whole text when the separator is missing, not an empty one.
    bool whole = false;
    bool trim = false;
    /// Includes the separator in the result.
    bool keep = false;
};

QString GetTextBefore(const QString& text, QStringView separator, const CutOptions& options = {});
QString GetTextBeforeLast(const QString& text, QStringView separator,
                          const CutOptions& options = {});
QString GetTextBeforeNth(const QString& text, QStringView separator, int n,
                         const CutOptions& options = {});
QString GetTextAfter(const QString& text, QStringView marker, const CutOptions& options = {});
QString GetTextAfterLast(const QString& text, QStringView separator,
                         const CutOptions& options = {});

/// Cuts at the first match of a wildcard pattern (see `IsLike`). With `keep` the text before
/// includes the match; otherwise it ends `offset` characters behind the start of the match. The
/// text after begins `offset` characters behind that start, so by default it includes the match.
QString GetTextBeforePattern(const QString& text, QStringView pattern,
                             const CutOptions& options = {}, int offset = 0);
QString GetTextAfterPattern(const QString& text, QStringView pattern,
                            const CutOptions& options = {}, int offset = 0);

/// Cuts at the first separator in the list that the text contains, even if another one occurs
/// earlier in the text.
QString GetTextBeforeAny(const QString& text, bool matchCase, const QStringList& separators);
QString GetTextAfterAny(const QString& text, const QStringList& markers,
                        const CutOptions& options = {});
/// Cuts off everything up to the last occurrence of each separator, one separator after the other.
QString GetTextAfterLastOfAny(const QString& text, bool matchCase, const QStringList& separators);
/// Trims the text and cuts it at the separator that occurs first.
QString TrimAtAnyOf(const QString& text, bool matchCase, const QStringList& separators);

struct BetweenOptions {
    bool matchCase = false;
    bool keepStart = false;
    bool keepEnd = false;
    /// When nothing is found the result is `fallback`. If that is empty, it is the whole text when
    /// `whole` is set, and an empty text otherwise.
    bool whole = false;
    qsizetype start = 1;
    QString fallback = {};
};
/// Returns the text between two markers. When the end marker is missing, it reaches to the end of
/// the text.
QString GetTextBetween(const QString& text, QStringView startMarker, QStringView endMarker,
                       const BetweenOptions& options = {});
/// Returns the text between the first two `delimiter`s or, when that is empty, between the first
/// two `secondDelimiter`s.
QString GetQuotedPart(const QString& text, QStringView delimiter, QStringView secondDelimiter);

/// Returns how often the separator occurs, so one less than the number of parts.
int CountParts(QStringView text, QStringView separator, bool matchCase = false);

/// Returns the string that occurs earliest in the text, or an empty one. Letter case counts.
QString GetFirstFoundOfAny(QStringView text, const QStringList& strings);

/// Returns the position, from 1, of the ")" that closes the "(" at `opening`, or 0 when it is
/// missing. Skips nested pairs, but also counts parentheses inside quotation marks.
qsizetype FindClosingParenthesis(QStringView text, qsizetype opening);
