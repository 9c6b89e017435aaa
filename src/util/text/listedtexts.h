#pragma once

#include <QStringList>
#include <QStringView>

/// These tell which texts of a list a person means by what he types. Letter case doesn't count, and
/// ё is typed as е.

bool BeginsAsTyped(QStringView text, QStringView typed);

/// Returns the texts that are spelled as typed, or else those that differ only in ё. With
/// `beginning`, when there is none, returns those that begin so.
QStringList TextsFor(const QString& typed, const QStringList& listed, bool beginning);
/// Returns whether all are one text in different letter cases. No texts are none.
bool AreOneText(const QStringList& texts);

/// Returns the text with е for each ё, in which people search for names.
QString WithoutYo(QString text);
/// Returns the pattern of a LIKE so that it finds both letters. Those between square brackets stay.
QString WithEitherYo(const QString& pattern);
