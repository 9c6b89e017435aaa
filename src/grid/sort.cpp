#include "grid/sort.h"

#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"
#include "util/text/quote.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Three headings show the order of their levels; a sort may have more, which no heading shows.
constexpr size_t levels = 3;

GridColumn* ColumnOf(const GridControl& grid, const QString& dataField) {
    const bool isFirst = dataField == u"1" && grid.ColumnCount() > 0;
    return isFirst ? &grid.Columns(0) : FindFieldColumn(grid, dataField);
}

}  // namespace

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

QString SortToText(const Sort& sort) {
    QStringList items;
    for (const SortField& each : sort)
        items += each.field + (each.descending ? u" DESC"_s : QString());
    return items.join(u", ");
}

void ShowSort(GridControl& grid, const Sort& sort) {
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetSortImageName({});
    for (size_t i = 0; i < std::min(sort.size(), levels); ++i) {
        if (GridColumn* column = ColumnOf(grid, sort[i].field))
            column->SetSortImageName((sort[i].descending ? u"imgSignDESC"_s : u"imgSign"_s) +
                                     (sort.size() > 1 ? QString::number(i + 1) : QString()));
    }
}

Sort SortByField(const Sort& present, const QString& field) {
    const auto found = std::ranges::find(present, field, &SortField::field);
    return {{field, found != present.end() && !found->descending}};
}

Sort AddSortLevel(const Sort& present, const QString& field, bool isFirst) {
    Sort sort = isFirst && present.size() == 1 ? Sort() : present;
    const auto found = std::ranges::find(sort, field, &SortField::field);
    if (found != sort.end()) {
        found->descending = !found->descending;
        return sort;
    }
    if (sort.size() >= levels)
        sort.clear();
    sort.push_back({field});
    return sort;
}
