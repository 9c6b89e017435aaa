/*
 * Reads and writes the texts that hold a grid's column widths, flags and order. The readers tell
 * the formats apart by the equals sign and by whether all items are numbers; the writers produce
 * only the form with names.
 */
#include "db/settings/columnlists.h"

#include "util/text/numbers.h"

#include <algorithm>

namespace {

bool IsNumber(const QString& text) {
    bool isNumber = false;
    text.toDouble(&isNumber);
    return isNumber;
}

bool HasNames(const QString& text) {
    return text.contains(u'=');
}

QStringList BareItems(const QString& text) {
    return text.split(u' ', Qt::SkipEmptyParts);
}

}  // namespace

ColumnNumbers ColumnNumbers::FromText(const QString& text, const QStringList& columns) {
    ColumnNumbers numbers;
    if (!HasNames(text)) {
        // One item that is not a number makes the whole result empty. Surplus items or columns are
        // ignored.
        const QStringList items = BareItems(text);
        if (std::ranges::all_of(items, IsNumber))
            for (qsizetype i = 0; i < std::min(items.size(), columns.size()); ++i)
                numbers.Add(columns[i], TextToLong(items[i]));
        return numbers;
    }
    // Between two signs stand a number and, behind the first blank, the next name.
    const QStringList parts = text.split(u'=');
    // "ID=430 Home phone=2080" splits into "ID", "430 Home phone" and "2080". The middle part
    // gives ID its 430 and leaves "Home phone" as the name for 2080.
    QString field = parts.first().trimmed();
    for (const QString& part : parts.sliced(1)) {
        const QString number = part.section(u' ', 0, 0);
        if (!field.isEmpty() && !number.isEmpty())
            numbers.Add(field, TextToLong(number));
        field = part.section(u' ', 1).trimmed();
    }
    return numbers;
}

QString ColumnNumbers::ToText() const {
    QStringList items;
    for (const auto& [field, number] : m_numbers)
        items += field + u'=' + QString::number(number);
    return items.join(u' ');
}

std::optional<int> ColumnNumbers::Of(const QString& field) const {
    return m_numbers.Contains(field) ? std::optional(m_numbers.Value(field)) : std::nullopt;
}

ColumnOrder ColumnOrder::FromText(const QString& text, const QStringList& columns) {
    ColumnOrder order;
    const QStringList items = BareItems(text);
    // A lone number is no list of places but a column index from 0: "1" means the second column,
    // while "1 0" puts the second column first.
    const bool isPlaces = items.size() > 1 && std::ranges::all_of(items, IsNumber);
    if (!HasNames(text) && !isPlaces) {
        for (const QString& item : items)
            order.fields += IsNumber(item) ? columns.value(item.toInt()) : item;
        return order;
    }
    const ColumnNumbers numbers = ColumnNumbers::FromText(text, columns);
    std::vector places(numbers.begin(), numbers.end());
    // Only the relative size of the places matters, so lists from 0 and from 1 both work. Equal
    // places keep the order of the text.
    std::ranges::stable_sort(places, {}, &KeyedList<int>::Item::value);
    for (const auto& [field, place] : places)
        order.fields += field;
    return order;
}

QString ColumnOrder::ToText() const {
    ColumnNumbers places;
    for (int i = 0; i < fields.size(); ++i)
        places.Add(fields[i], i + 1);
    return places.ToText();
}
