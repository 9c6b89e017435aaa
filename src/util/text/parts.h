#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// How a text is cut at a separator. An empty separator counts as missing.
struct CutOptions {
    bool matchCase = false;
    /// Where the search begins; positions count from 1.
    qsizetype start = 1;
    /// Without the separator the whole text is the result, not an empty one.
    bool whole = false;
    bool trim = false;
    /// The separator belongs to the result.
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

/// At a wildcard pattern (see `IsLike`). The text before ends `offset` characters behind the place
/// of the match or, with `keep`, behind the match; the text after begins `offset` characters behind
/// that place and so holds the match.
QString GetTextBeforePattern(const QString& text, QStringView pattern,
                             const CutOptions& options = {}, int offset = 0);
QString GetTextAfterPattern(const QString& text, QStringView pattern,
                            const CutOptions& options = {}, int offset = 0);

/// The first listed separator that occurs at all decides, wherever it stands.
QString GetTextBeforeAny(const QString& text, bool matchCase, const QStringList& separators);
QString GetTextAfterAny(const QString& text, const QStringList& markers,
                        const CutOptions& options = {});
/// The part after the last occurrence of each separator in turn.
QString GetTextAfterLastOfAny(const QString& text, bool matchCase, const QStringList& separators);
/// Trimmed and cut at the earliest of the separators.
QString TrimAtAnyOf(const QString& text, bool matchCase, const QStringList& separators);

struct BetweenOptions {
    bool matchCase = false;
    bool keepStart = false;
    bool keepEnd = false;
    /// When nothing is found: `fallback`, else the whole text if asked, else an empty one.
    bool whole = false;
    qsizetype start = 1;
    QString fallback = {};
};
/// Without an end marker the part reaches to the end of the text.
QString GetTextBetween(const QString& text, QStringView startMarker, QStringView endMarker,
                       const BetweenOptions& options = {});
/// Between the first two delimiters or, when nothing is there, between the first two others.
QString GetQuotedPart(const QString& text, QStringView delimiter, QStringView secondDelimiter);

/// The number of separators.
int CountParts(QStringView text, QStringView separator, bool matchCase = false);

/// The one that occurs earliest, letter case as written.
QString GetFirstFoundOfAny(QStringView text, const QStringList& strings);

/// Counts nested pairs and pays no heed to quotation marks; 0 when nothing closes it.
qsizetype FindClosingParenthesis(QStringView text, qsizetype opening);
