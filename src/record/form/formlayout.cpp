#include "record/form/formlayout.h"

#include "db/settings/formtabs.h"
#include "ui/looks/colours.h"
#include "ui/looks/twips.h"
#include "util/text/numbers.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView usualFont = u"MS Sans Serif";

constexpr std::pair<QStringView, QStringView> defaults[] = {
    {u"Left", u"120"},
    {u"Top", u"120"},
    {u"ColumnWidth", u"4500"},
    {u"ColumnMaxHeight", u"0"},
    {u"LabelHeight", u"195"},
    {u"ControlHeight", u"315"},
    {u"CheckboxControlHeight", u"265"},
    {u"CheckedListControlHeight", u"960"},
    {u"PictureControlHeight", u"1560"},
    {u"MemoControlHeight", u"960"},
    {u"MemoControlFontName", usualFont},
    {u"MemoControlFontSize", u"8"},
    {u"MultiselectDelimiter", u", "},
    {u"BelowLabel", u"45"},
    {u"BelowControl", u"75"},
    {u"LabelsForeColor", u"2171169"},
    {u"LabelsBackColor", u"-2147483633"},
    {u"LabelsWrapText", u"0"},
    {u"ControlBackColor", u"-2147483633"},
    {u"RequiredForeColor", u"3937500"},
    {u"RequiredFontBold", u"1"},
    {u"AddNewCaption", u"Добавление"},
    {u"EditCaption", u"Изменение"},
    {u"NumericInline", u"0"},
    {u"ShowHiddenFields", u"0"},
    {u"ShowCalcFields", u"1"},
    {u"ShowPictureFields", u"1"},
    {u"ShowApplyButton", u"0"},
    {u"ShowDescriptions", u"0"},
    {u"DescriptionsForeColor", u"128"},
    {u"OkByEnter", u"0"},
    {u"CancelByEscape", u"0"},
    {u"Group1Caption", u""},
    {u"Group1Fields", u"*"},
    {u"Group2Caption", u""},
    {u"Group2Fields", u""},
};

}  // namespace

FormLayout FormLayout::FromText(const QString& text, int columnCount) {
    FormLayout layout;
    if (!text.isEmpty())
        TextToDictionary(layout.m_properties, text);
    for (const auto& [name, value] : defaults) {
        const bool isNarrow = name == u"ColumnWidth" && columnCount > 75;
        layout.m_properties.Add(name.toString(), isNarrow ? u"2200"_s : value.toString());
    }
    return layout;
}

QString FormLayout::ToText() const {
    return DictionaryToText(m_properties, u"|"_s, u"\r"_s);
}

bool FormLayout::IsOn(const QString& name) const {
    const QString value = Value(name).trimmed();
    return value.isEmpty() ? name == u"ShowCalcFields" || name == u"ShowApplyButton"
                           : TextToBoolean(value);
}

BoxLayout FormLayout::Boxes() const {
    const auto number = [&](const QString& name) { return TextToLong(Value(name)); };
    const auto colour = [&](const QString& name) {
        return ToColor(qint64(TextToDouble(Value(name))));
    };
    const QString font = Value(u"MemoControlFontName"_s);
    const int fontSize = number(u"MemoControlFontSize"_s);
    const int descriptions = number(u"DescriptionsForeColor"_s);
    return {.labelHeight = number(u"LabelHeight"_s),
            .belowLabel = number(u"BelowLabel"_s),
            .controlHeight = number(u"ControlHeight"_s),
            .checkboxControlHeight = number(u"CheckboxControlHeight"_s),
            .checkedListControlHeight = number(u"CheckedListControlHeight"_s),
            .pictureControlHeight = number(u"PictureControlHeight"_s),
            .memoControlHeight = number(u"MemoControlHeight"_s),
            // The default font stands for the program's own.
            .memoControlFontName = font == usualFont ? QString() : font,
            .memoControlFontSize = font == usualFont && fontSize == 8 ? 0 : fontSize,
            .labelsWrapText = IsOn(u"LabelsWrapText"_s),
            .numericInline = IsOn(u"NumericInline"_s),
            .showDescriptions = IsOn(u"ShowDescriptions"_s),
            .multiselectDelimiter = Value(u"MultiselectDelimiter"_s),
            .backColor = colour(u"ControlBackColor"_s),
            .labelsForeColor = colour(u"LabelsForeColor"_s),
            .labelsBackColor = colour(u"LabelsBackColor"_s),
            .requiredForeColor = colour(u"RequiredForeColor"_s),
            .requiredFontBold = IsOn(u"RequiredFontBold"_s),
            .descriptionsForeColor = ToColor(descriptions > 0 ? descriptions : 128)};
}

BoxColumns FormLayout::Columns() const {
    const auto pixels = [&](const QString& name, int least) {
        return ToPixels(std::max(least, TextToLong(Value(name))));
    };
    return {.left = pixels(u"Left"_s, 0),
            .top = pixels(u"Top"_s, 30),
            .width = pixels(u"ColumnWidth"_s, 600),
            .maxHeight = pixels(u"ColumnMaxHeight"_s, 0),
            .belowControl = pixels(u"BelowControl"_s, 0)};
}

QStringList FormLayout::TabCaptions() const {
    return FormTabCaptions(m_properties);
}

int FormLayout::TabOf(const QString& field) const {
    return FindFormTab(m_properties, field);
}

qsizetype FormLayout::PlaceInTab(int tab, const QString& field) const {
    static const QRegularExpression betweenNames(u"\\W+"_s,
                                                 QRegularExpression::UseUnicodePropertiesOption);
    if (TabCaptions().isEmpty())
        return 0;
    const QStringList names = FormTabFields(m_properties, tab).split(betweenNames);
    return names.contains(field) ? names.indexOf(field) : names.size();
}

QSize DefaultFormSize(int visibleColumns, int screenWidth) {
    static constexpr struct {
        int from, to;
        QSize size;
    } chosen[] = {
        {9, 9, {5200, 6600}},     {10, 11, {9840, 6200}},  {12, 12, {9840, 6500}},
        {13, 13, {9840, 6900}},   {14, 14, {9840, 7900}},  {15, 15, {14500, 5800}},
        {16, 19, {14500, 6150}},  {20, 22, {14500, 6600}}, {23, 24, {14500, 7260}},
        {25, 25, {14500, 7900}},  {27, 27, {14500, 7900}}, {29, 29, {14500, 8475}},
        {30, 31, {14500, 7900}},  {38, 39, {19150, 8500}}, {40, 44, {19150, 9200}},
        {47, 47, {19150, 10385}},
    };
    for (const auto& each : chosen)
        if (visibleColumns >= each.from && visibleColumns <= each.to)
            return each.size;
    const auto rows = [&](double columns) { return int(std::nearbyint(visibleColumns / columns)); };
    if (visibleColumns <= 14)
        return {5200, 1700 + 600 * visibleColumns};
    if (visibleColumns <= 30)
        return {9800, 1600 + 600 * rows(2)};
    if (visibleColumns <= 39)
        return {14500, 1600 + 600 * rows(3)};
    return {screenWidth - 100, 1600 + 750 * rows(4)};
}
