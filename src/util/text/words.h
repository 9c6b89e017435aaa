#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// A letter of any alphabet, a digit or "_". Names stand as [Name] in SQL texts and settings, so a
/// bracket is no part of a word.
bool IsWordChar(QChar character);

/// А to я, Ё and ё.
bool IsCyrillicChar(QChar character, bool digitsAllowed = false, QStringView more = {});

/// The position, from 1, of the next place where the word touches no other word character; 0 when
/// there is none. `moreWordChars` count as word characters too.
qsizetype FindWord(QStringView text, QStringView word, bool matchCase = false, qsizetype start = 1,
                   QStringView moreWordChars = {});
/// The same for the words of an SQL text: letter case does not count, and "-" and "@" join words.
qsizetype FindNextWholeWord(QStringView text, QStringView word, qsizetype start = 1);

bool ContainsWord(QStringView text, QStringView word, bool matchCase = false);
bool ContainsAnyWord(QStringView text, bool matchCase, const QStringList& words);

QString ReplaceWholeWord(const QString& text, QStringView word, QStringView replacement,
                         bool matchCase = false);
/// Closes up the blanks that the words leave behind.
QString RemoveWholeWords(const QString& text, bool matchCase, const QStringList& words);

/// The first marker and the word characters on both sides of it; empty without a marker.
QString GetWordContaining(const QString& text, QStringView marker);

/// The run of word characters, "-" and `more` at the end of the trimmed text; all of it when the
/// run is empty.
QString GetLastWord(const QString& text, QStringView more = {});

/// The name in a leading "[...]" or, unless `onlyBracketed`, the leading word when it begins with
/// a letter; else an empty text.
QString GetLeadingName(const QString& text, bool onlyBracketed = false);
/// The same at the end, where the word must end with a letter.
QString GetTrailingName(const QString& text, bool onlyBracketed = false);

/// Each word, whole or not, where it stands in this letter case.
QString LowerCaseWords(const QString& text, const QStringList& words);

/// The shape of a text: `character` in place of every letter and digit.
QString MaskWordChars(const QString& text, QChar character);

/// Puts brackets round field names that SQL Server reads as words of its own.
QString BracketReservedFieldNames(const QString& text);
