#pragma once

#include <QStringList>
#include <QStringView>

// These tell which texts of a list a person means by what he types. Letter case doesn't count, and
// ё is typed as е.

bool BeginsAsTyped(QStringView text, QStringView typed);

/// Returns the texts that are spelled as typed, or else those that differ only in ё. With
/// `beginning`, when there is none, returns those that begin so.
QStringList TextsFor(const QString& typed, const QStringList& listed, bool beginning);
/// Returns whether all are one text in different letter cases. No texts are none.
bool AreOneText(const QStringList& texts);

/// Returns the refusal of a text that a field's list doesn't have.
QString UnlistedText(const QString& typed, const QString& fieldCaption);

/// Returns the text with е for each ё, in which people search for names.
QString WithoutYo(QString text);
/// Returns the pattern of a LIKE so that it finds both letters. Those between square brackets stay.
QString WithEitherYo(const QString& pattern);

// A list of tables or fields shows each with its caption and internal name: "Пациенты (qdfMain)".

/// Returns the name alone when there is no other caption.
QString NamedItem(const QString& caption, const QString& name);
/// Returns the name in the last brackets, since a caption may have its own, or else the whole text.
QString NameInItem(const QString& item);
/// Returns the text before those brackets.
QString CaptionInItem(const QString& item);
/// Returns the items with their names in front, "qdfMain|Пациенты (qdfMain)", for the cells of a
/// grid that store the names.
QStringList WithNamesInFront(const QStringList& items);
/// Returns the item of the list that a person means by its text, its name or its caption. Of items
/// with one caption, it is the first. Returns an empty text when there is none.
QString FindNamedItem(const QStringList& items, const QString& typed);
