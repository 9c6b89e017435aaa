/*
 * Adds, detects and removes quotation marks and brackets round a text. IsEnclosed is the shared
 * test for a pair of ends; it looks at the ends alone, not at whether they belong together.
 */
#include "util/text/quote.h"

#include "util/text/match.h"
#include "util/text/patterns.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

/// Returns whether the text is enclosed. A single quotation mark is not taken for both ends.
bool IsEnclosed(QStringView text, QStringView left, QStringView right) {
    return text.size() >= left.size() + right.size() && StartsAndEndsWith(text, left, right, true);
}

}  // namespace

QString QuoteValue(const QString& text, QChar quote, bool emptyAsNothing) {
    if (text.isEmpty() && emptyAsNothing)
        return {};
    QString inner = text;
    // The inner marks are doubled before the outer ones are added, so it's becomes 'it''s'. An
    // empty text becomes two quote characters unless `emptyAsNothing` is set.
    return quote + inner.replace(quote, QString(2, quote)) + quote;
}

QString EncloseIfMissing(const QString& text, QStringView left, QStringView right, bool trim) {
    const QString inner = trim ? text.trimmed() : text;
    // [a] = [b] already counts as enclosed in "[" and "]" and stays as it is.
    return IsEnclosed(inner, left, right) ? inner : left % inner % right;
}

bool IsEnclosedOnce(QStringView text, QStringView left, QStringView right) {
    // Rejects [a].[b]. The two marks must differ: with the same one at both ends each count is at
    // least 2, so the result is false.
    return IsEnclosed(text, left, right) && text.count(left) == 1 && text.count(right) == 1;
}

bool IsQuoted(QStringView text) {
    return IsEnclosed(text, u"'", u"'") || IsEnclosed(text, u"\"", u"\"");
}

QString RemoveEnclosing(const QString& text, QStringView left, QStringView right) {
    // Takes off one pair only: [[a]] becomes [a]. Without enclosure, [a].b stays because the
    // counts agree, while x[a becomes xa.
    if (IsEnclosed(text, left, right))
        return text.sliced(left.size()).chopped(right.size());
    if (text.count(left) == text.count(right))
        return text;
    QString result = text;
    return result.remove(left.toString()).remove(right.toString());
}

QString StripEnclosingChars(const QString& text, QStringView left, QStringView right) {
    if (IsEnclosed(text, left, right))
        return text.sliced(left.size()).chopped(right.size());
    return text.startsWith(left) ? text.sliced(left.size()) : text;
}

QString RemoveMatchingEnds(const QString& text, QStringView characters) {
    const bool match =
        text.size() > 1 && text.front() == text.back() && characters.contains(text.front());
    return match ? text.sliced(1).chopped(1) : text;
}

QString Unquote(const QString& text) {
    return RemoveMatchingEnds(text, u"'\"");
}

QString RemoveBracketChars(const QString& text, BracketKinds kinds) {
    QString brackets;
    if (kinds.round)
        brackets += u"()";
    if (kinds.square)
        brackets += u"[]";
    if (kinds.angle)
        brackets += u"<>";
    QString result = text;
    // Removes the characters wherever they stand, paired or not. With no kind set the text stays
    // unchanged.
    return result.removeIf([&](QChar character) { return brackets.contains(character); });
}

QString RemoveParentheses(const QString& text) {
    return RemoveBracketChars(text, {.round = true});
}

QString UnbracketCondition(const QString& text) {
    QString result = text;
    // Must run before the brackets go, since they show which "=" to space out. The first
    // replacement already parts "]" from "=", so [A]=[B] gets its blanks once and becomes A = B.
    result.replace(u"=["_s, u" = ["_s).replace(u"]="_s, u"] = "_s);
    return RemoveBracketChars(result, {.square = true});
}
