#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// Returns true for a letter of any alphabet, a digit and "_". Brackets are no part of a word,
/// since SQL texts and settings write names as [Name].
bool IsWordChar(QChar character);

/// Returns true for the Russian letters, Ё and ё included.
bool IsCyrillicChar(QChar character, bool digitsAllowed = false, QStringView more = {});

/// Returns the position, from 1, of the next place where the word stands alone, so without a word
/// character beside it, or 0. `moreWordChars` count as word characters too.
qsizetype FindWord(QStringView text, QStringView word, bool matchCase = false, qsizetype start = 1,
                   QStringView moreWordChars = {});
/// Does the same for the words of an SQL text: ignores letter case, and counts "-" and "@" as word
/// characters.
qsizetype FindNextWholeWord(QStringView text, QStringView word, qsizetype start = 1);

bool ContainsWord(QStringView text, QStringView word, bool matchCase = false);
bool ContainsAnyWord(QStringView text, bool matchCase, const QStringList& words);

QString ReplaceWholeWord(const QString& text, QStringView word, QStringView replacement,
                         bool matchCase = false);
/// Removes the words and replaces runs of blanks by one blank.
QString RemoveWholeWords(const QString& text, bool matchCase, const QStringList& words);

/// Returns the first occurrence of the marker with the word characters on both sides of it, or an
/// empty text.
QString GetWordContaining(const QString& text, QStringView marker);

/// Returns the word at the end of the trimmed text, in which "-" and the characters of `more` may
/// occur. Returns the whole trimmed text when it does not end with a word.
QString GetLastWord(const QString& text, QStringView more = {});

/// Returns the name from a "[...]" at the beginning. Without brackets it returns the first word if
/// that begins with a letter, and an empty text with `onlyBracketed`.
QString GetLeadingName(const QString& text, bool onlyBracketed = false);
/// Does the same at the end of the text, where the word must end with a letter.
QString GetTrailingName(const QString& text, bool onlyBracketed = false);

/// Writes the words in lower case wherever they occur in exactly this letter case, also inside
/// other words.
QString LowerCaseWords(const QString& text, const QStringList& words);

/// Replaces every letter and digit by `character`, so that only the shape of the text is left.
QString MaskWordChars(const QString& text, QChar character);

/// Puts brackets round field names that are reserved words of SQL Server.
QString BracketReservedFieldNames(const QString& text);
