/*
 * Turns typed text into a field's value and a value back into text for editing. `ReadTyped`
 * chooses the reader by the field's type: text is handled here, dates and numbers have readers of
 * their own, and the rest goes to `Convert`. A reader reports refusal through a problem text,
 * which the caller must look at before it uses the value. In text fields the edit mask shapes the
 * value, while for numbers and dates it is only a check on the finished value.
 */
#include "util/values/typedtext.h"

#include "util/text/editmask.h"
#include "util/text/replace.h"
#include "util/values/typeddate.h"
#include "util/values/typednumber.h"
#include "util/values/value.h"

#include <QDateTime>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

QString MaskProblem(const QString& text, const TypedField& field) {
    return u"\"%1\" не подходит к полю \"%2\". Образец: %3"_s.arg(text, field.caption,
                                                                  EditMaskExample(field.mask));
}

TypedValue ReadTypedText(const QString& typed, const TypedField& field) {
    static const QRegularExpression lastLineEnd(u"[\\r\\n]+$"_s);
    QString text = typed;
    // Line ends at the end are dropped first, or each would leave a blank, which a secret text
    // would keep.
    if (!field.hasLines)
        text = ReplaceLineBreaks(text.remove(lastLineEnd), u" "_s);
    // Blanks around a name would stand inside the full name that is joined from it.
    if (!field.hasLines && !field.isSecret)
        text = text.trimmed();
    // An empty text skips the mask, so that a field with a mask can be emptied.
    if (!field.mask.isEmpty() && !text.isEmpty()) {
        const std::optional<QString> filled = FillEditMask(text, field.mask);
        if (!filled)
            return {.problem = MaskProblem(text, field)};
        text = *filled;
    }
    // Measured last, because the text as the mask returns it is what the field must hold.
    if (field.size > 0 && text.size() > field.size)
        return {.problem =
                    u"Текст в поле \"%1\" слишком длинный. Введено знаков: %2, допускается: "
                    "%3."_s.arg(field.caption, QString::number(text.size()),
                                QString::number(field.size))};
    return {.value = text};
}

}  // namespace

TypedValue ReadTyped(const QString& text, const TypedField& field, const QVariant& present) {
    if (Ado::IsText(field.type) || field.type == Ado::Unknown)
        return ReadTypedText(text, field);
    const QString simple = text.simplified();
    // A stray Space typed over a number must not erase it.
    if (simple.isEmpty() && text.contains(u' '))
        return {.problem = u"Чтобы очистить поле, удалите из него всё, и пробелы тоже."_s};
    // Text made up of tabs or line ends alone has no Space in it and so clears the field, as an
    // empty text does.
    if (simple.isEmpty())
        return {.value = Null()};
    if (Ado::IsNumber(field.type) || Ado::IsDate(field.type)) {
        TypedValue read = Ado::IsDate(field.type) ? ReadTypedDate(simple, field, present)
                                                  : ReadTypedNumber(simple, field);
        // The value fits if either its editing form or its plain form fills the mask. The filled
        // text is dropped, and the value stays as it was read.
        if (read.problem.isEmpty() && !field.mask.isEmpty() &&
            !FillEditMask(TextToEdit(read.value, field), field.mask) &&
            !FillEditMask(ToText(read.value), field.mask))
            read = {.problem = MaskProblem(simple, field)};
        return read;
    }
    // Yes/No fields come here, for example, where "Да" becomes true.
    const std::optional<QVariant> value = Convert(simple, field.type);
    if (!value)
        return {.problem =
                    u"\"%1\" не подходит к полю \"%2\"."_s.arg(simple.left(200), field.caption)};
    return {.value = *value};
}

QString TextToEdit(const QVariant& value, const TypedField& field) {
    if (value.typeId() == QMetaType::QDateTime && Ado::IsDate(field.type))
        return DateToEdit(value.toDateTime(), field);
    // Null must not reach `NumberToEdit`. It goes to `ToText`, which gives an empty text.
    if (HasValue(value) && Ado::IsNumber(field.type))
        return NumberToEdit(value, field);
    return ToText(value);
}

bool MayBeTyped(QChar character, const TypedField& field) {
    return Ado::IsNumber(field.type) || Ado::IsDate(field.type) || field.mask.isEmpty() ||
           HasPlaceInMask(character, field.mask);
}

}  // namespace Values
