#include "grid/sort.h"

#include "ui/grid/gridcontrol.h"
#include "util/text/quote.h"

#include <QStringList>

using namespace Qt::StringLiterals;

Sort SortFromText(const QString& text) {
    Sort sort;
    for (const QString& item : text.split(u',', Qt::SkipEmptyParts)) {
        QString field = item.trimmed();
        const bool descending = field.endsWith(u" DESC", Qt::CaseInsensitive);
        if (descending || field.endsWith(u" ASC", Qt::CaseInsensitive))
            field = field.section(u' ', 0, -2).trimmed();
        if (!field.isEmpty())
            sort.push_back({RemoveEnclosing(field, u"[", u"]"), descending});
    }
    return sort;
}

void ShowSort(GridControl& grid, const Sort& sort) {
    for (size_t i = 0; i < sort.size(); ++i) {
        GridColumn* column = grid.FindColumn(sort[i].field);
        if (!column)
            continue;
        const QString level = sort.size() > 1 ? QString::number(i + 1) : QString();
        column->SetSortImageName((sort[i].descending ? u"imgSignDESC"_s : u"imgSign"_s) + level);
    }
}
