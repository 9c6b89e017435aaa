#pragma once

#include <QString>
#include <QStringView>

/// The text between two quote characters, those inside it doubled. An empty text gives the two
/// alone, or nothing with `emptyAsNothing`.
QString QuoteValue(const QString& text, QChar quote = u'\'', bool emptyAsNothing = false);

/// Between `left` and `right`, unless it stands there already.
QString EncloseIfMissing(const QString& text, QStringView left, QStringView right,
                         bool trim = false);

/// Whether both ends are there, and neither occurs a second time.
bool IsEnclosedOnce(QStringView text, QStringView left, QStringView right);
/// Between two single or two double quotation marks.
bool IsQuoted(QStringView text);

/// Cuts the two ends of an enclosed text. Of another one that holds `left` and `right` a different
/// number of times, a damaged name, all of them go.
QString RemoveEnclosing(const QString& text, QStringView left, QStringView right);
/// Cuts both ends, or `left` when only that is there.
QString StripEnclosingChars(const QString& text, QStringView left, QStringView right);
/// Cuts the first and the last character when they are the same one of `characters`.
QString RemoveMatchingEnds(const QString& text, QStringView characters);
/// Doubled quotation marks inside stay doubled.
QString Unquote(const QString& text);

struct BracketKinds {
    bool round = false;
    bool square = false;
    bool angle = false;
};
QString RemoveBracketChars(const QString& text, BracketKinds kinds);
QString RemoveParentheses(const QString& text);

/// A condition for people: without square brackets, with blanks round a "=" that touched one.
QString UnbracketCondition(const QString& text);
