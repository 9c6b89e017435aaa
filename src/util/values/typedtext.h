#pragma once

#include "util/values/adotype.h"

#include <QString>
#include <QVariant>

/// These read texts that a person has typed or pasted, such as "1 500,00р.", "1.500,25" and
/// "5 дек. 2026 г.". A text with two possible meanings is refused. Stored data and SQL are read by
/// `Convert` instead, which accepts only the spelling that the program writes.
namespace Values {

/// The properties of a field that decide what a typed text means.
struct TypedField {
    int type = Ado::Unknown;
    int size = 0;           ///< How many characters a text field holds; 0 for any number.
    QString format = {};    ///< How the field is shown: "Percent", "dd.mm.yyyy hh:mm".
    QString mask = {};      ///< The edit mask, or empty.
    bool hasLines = false;  ///< The field may hold several lines.
    QString caption = {};   ///< Named in the text of a problem.
    bool isSecret = false;  ///< A password may begin and end with blanks.
    bool isSought = false;  ///< The text is looked for, so a far year such as "29" is no question.
};

/// A typed text as a field's value, or the reason why the field can't hold it.
struct TypedValue {
    QVariant value;
    QString problem = {};  ///< For the user. Empty when `value` is what he meant.
};

/// `present` is the value that the field has now: a time typed alone keeps its day, and a day
/// its time, if the field shows it. An emptied number or date is Null, an emptied text an empty
/// text.
TypedValue ReadTyped(const QString& text, const TypedField& field, const QVariant& present = {});

/// Returns the text with which editing of a value begins. `ReadTyped` gives the value back.
QString TextToEdit(const QVariant& value, const TypedField& field);

/// Returns false when the mask of a text field has no place for the character. A number or date
/// takes any: without its letters "2 тыс" would be read as 2.
bool MayBeTyped(QChar character, const TypedField& field);

}  // namespace Values
