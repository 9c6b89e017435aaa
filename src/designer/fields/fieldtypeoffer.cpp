/*
 * Holds the table of field types from which the dialog takes its descriptions, masks, default
 * values and switches. Both public functions build the table anew and read it, one to find a type
 * by its name and the other to list the names. The names are therefore keys as well as texts on
 * screen, and their order in the table is the order in the lists.
 */
#include "designer/fields/fieldtypeoffer.h"

#include "designer/fields/formulaprompt.h"

#include <QDateTime>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString DateDescription() {
    // The examples use the current year and time, so the text is made at each call. At 14:05 the
    // second example ends in 14:05. Both values go into one `arg` call, which fills the first
    // place in both examples.
    const QDateTime now = QDateTime::currentDateTime();
    return u"Дата и время - разновидность числового типа, ввод только даты и времени в "
           u"соответствии "
           u"с указанным форматом, например для формата 'dd.mm.yyyy' можно ввести '31.12.%1', для "
           u"формата 'dd.MM.yyyy HH:mm' можно ввести '31.12.%1 %2'"_s.arg(now.toString(u"yyyy"),
                                                                          now.toString(u"HH:mm"));
}

// The empty first entry lets the user choose to have no mask.
const QStringList numberMasks = {{}, u"0"_s, u"#"_s, u"##"_s, u"###"_s, u"##.#"_s};
// The last item isn't a value itself: in a box with a `FormulaPrompt` attached, choosing it asks
// for a formula. It has to be the very text with which the prompt compares the box.
const QStringList usualDefaults = {u"0"_s,
                                   u"Текущая дата"_s,
                                   u"Текущее время"_s,
                                   u"Текущая дата и время"_s,
                                   u"Текущий пользователь"_s,
                                   u"Предыдущее плюс один"_s,
                                   u"Максимальное плюс один"_s,
                                   FormulaPrompt::item.toString()};

// A member that isn't named here keeps the default from the struct. The date type thus gets the
// column width 1360, and the picture type gets no default values and has its switches off. The
// names of the members must follow the order of their declaration, or this doesn't compile. Code
// elsewhere compares some of these type names literally, so renaming a type here means changing it
// there too.
QList<FieldTypeOffer> AllOffers() {
    return {
        {.type = u"Текстовый"_s,
         .description =
             u"Текстовый тип данных поля - разрешен ввод любых символов, максимальная длина значения поля 255 символов"_s,
         .iconKey = u"TextType"_s,
         .columnWidth = 2080,
         .masks = {{}, u"?"_s, u"#"_s, u"???"_s, u"###"_s, u"(###) ###-##-##"_s},
         .defaultValues = usualDefaults,
         .isText = true,
         .isTyped = true,
         .takesMask = true},
        {.type = u"Большой текст"_s,
         .description =
             u"Большой текст - текстовый тип данных поля - разрешен ввод любых символов, максимальная длина значения поля 65535 символов"_s,
         .iconKey = u"TextType"_s,
         .columnWidth = 2080,
         .defaultValues = usualDefaults,
         .isText = true,
         .isTyped = true,
         .takesMask = true},
        {.type = u"Числовой"_s,
         .description = u"Числовой тип данных поля - разрешен ввод только цифровых символов"_s,
         .iconKey = u"NumberType"_s,
         .columnWidth = 1180,
         .masks = numberMasks,
         .defaultValues = usualDefaults,
         .isTyped = true,
         .takesFormat = true},
        {.type = u"Числовой дробный"_s,
         .description =
             u"Числовой тип данных поля - разрешен ввод только цифровых символов и дробного разделителя (запятая или точка)"_s,
         .iconKey = u"NumberType"_s,
         .columnWidth = 1180,
         .masks = numberMasks,
         .defaultValues = usualDefaults,
         .isTyped = true,
         .takesFormat = true},
        {.type = u"Да/Нет"_s,
         .description =
             u"Числовой тип данных поля - хранятся только два значения: -1 (да) и 0 (нет), в таблице представлены в виде галочек (чекбоксов)"_s,
         .iconKey = u"NumberType"_s,
         .columnWidth = 1180,
         .defaultValues = {{}, u"0"_s, u"-1"_s}},
        {.type = u"Дата и время"_s,
         .description = DateDescription(),
         .iconKey = u"NumberType"_s,
         .masks = {{}, u"##.##.####"_s, u"##.##.#### ##:##"_s, u"##:##"_s},
         .defaultValues = usualDefaults,
         .isTyped = true,
         .takesMask = true,
         .takesFormat = true},
        {.type = u"Картинка"_s,
         .description =
             u"В поле-картинке будет храниться файл JPG или другого формата. Поля-картинки показываются снизу под основной таблицей, каждое на отдельной вкладке, большие картинки для БД не желательны"_s,
         .iconKey = u"PictureType"_s},
    };
}

}  // namespace

FieldTypeOffer FieldTypeOffer::For(const QString& type) {
    const QList<FieldTypeOffer> offers = AllOffers();
    const auto found = std::ranges::find(offers, type, &FieldTypeOffer::type);
    // The offer is returned by value because the list ends with this function. An unknown type
    // keeps its name and gets the defaults: no masks, no default values and the switches off.
    return found == offers.end() ? FieldTypeOffer{type} : *found;
}

QStringList UserFieldTypes() {
    QStringList types;
    for (const FieldTypeOffer& offer : AllOffers())
        types += offer.type;
    return types;
}
