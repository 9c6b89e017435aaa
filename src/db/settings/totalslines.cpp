/*
 * Keeps the fixed list of totals operations and converts column totals between their stored text
 * and `TotalsLines`, one line per total, parted by carriage returns.
 */
#include "db/settings/totalslines.h"

#include <QStringList>

#include <algorithm>

std::span<const TotalsOperation> TotalsOperation::All() {
    // Static, because the returned span and the pointers from `Find` refer to this array.
    static constexpr TotalsOperation operations[] = {
        {u"Сумма", u"SUM", false},         {u"Среднее арифметическое", u"AVG", false},
        {u"Минимальное значение", u"MIN"}, {u"Максимальное значение", u"MAX"},
        {u"Общее количество", u"COUNT"},
    };
    return operations;
}

const TotalsOperation* TotalsOperation::Find(const QString& name) {
    const auto found = std::ranges::find(All(), name, &TotalsOperation::name);
    return found == All().end() ? nullptr : &*found;
}

TotalsLines TotalsFromText(const FormulaText& text) {
    TotalsLines lines;
    for (const QString& line : text.Text().split(u'\r')) {
        // Only the first "|" separates: "Цена|Формула: a|b" gives the column "Цена" and the
        // operation "Формула: a|b".
        if (!line.trimmed().isEmpty())
            lines.push_back({line.section(u'|', 0, 0).trimmed(), text.As(line.section(u'|', 1))});
    }
    return lines;
}

QString TotalsToText(const TotalsLines& totals) {
    QStringList lines;
    for (const TotalsLine& total : totals)
        lines += total.column + u'|' + total.operation.Text();
    return lines.join(u'\r');
}
