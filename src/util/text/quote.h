#pragma once

#include <QString>
#include <QStringView>

/// Encloses the text in quote characters and doubles those inside it. With `emptyAsNothing` an
/// empty text stays empty.
QString QuoteValue(const QString& text, QChar quote = u'\'', bool emptyAsNothing = false);

/// Puts `left` and `right` round the text, unless it is enclosed in them already.
QString EncloseIfMissing(const QString& text, QStringView left, QStringView right,
                         bool trim = false);

/// Returns whether the text is enclosed in `left` and `right` and contains neither a second time.
bool IsEnclosedOnce(QStringView text, QStringView left, QStringView right);
/// Returns whether the text is enclosed in two single or two double quotation marks.
bool IsQuoted(QStringView text);

/// Removes `left` and `right` from an enclosed text. If the text is not enclosed and they occur a
/// different number of times, as in a damaged name, all of them are removed.
QString RemoveEnclosing(const QString& text, QStringView left, QStringView right);
/// Removes both ends of an enclosed text, or `left` alone when the text only begins with it.
QString StripEnclosingChars(const QString& text, QStringView left, QStringView right);
/// Removes the first and the last character when both are the same one of `characters`.
QString RemoveMatchingEnds(const QString& text, QStringView characters);
/// Removes the quotation marks round a text. Doubled ones inside it stay doubled.
QString Unquote(const QString& text);

struct BracketKinds {
    bool round = false;
    bool square = false;
    bool angle = false;
};
QString RemoveBracketChars(const QString& text, BracketKinds kinds);
QString RemoveParentheses(const QString& text);

/// Prepares a condition for display: removes the square brackets and puts blanks round a "=" that
/// stood next to one.
QString UnbracketCondition(const QString& text);
