#pragma once

#include <QStringList>
#include <QStringView>

// These tell which texts of a list a person means by what he types. Letter case doesn't count, and
// ё is typed as е.

bool BeginsAsTyped(QStringView text, QStringView typed);

/// How a typed text is looked up in a list.
struct ListSearch {
    /// When no text is spelled so, those that begin so are meant.
    bool beginning = false;
    /// Each text names a record of its own, so two equal ones are two answers.
    bool ofRecords = false;
};
/// Returns the texts that are meant. In a plain list, the very spelling goes before others that
/// differ only in ё. Among records, a name typed without ё fits both spellings.
QStringList TextsFor(const QString& typed, const QStringList& listed, ListSearch search);

/// The answer of a list to a typed text.
struct ListedAnswer {
    enum Kind { None, One, Several };
    Kind kind = None;
    QString text = {};    ///< The one entry, as the list spells it.
    bool isOnly = false;  ///< No other entry has the same text.
};
/// Returns which entry a typed text stands for. Blanks and line ends around it don't count when no
/// entry has them. `proposed` is the whole text in the cell when the user sees no list: it is his
/// answer when all other entries merely go on from it ("Прошлый месяц любого года").
ListedAnswer AnswerFor(const QString& typed, const QStringList& listed, ListSearch search,
                       const QString& proposed = {});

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
