#include "db/queries/sort.h"

#include "db/users/rights.h"
#include "util/text/quote.h"

#include <QStringList>

#include <algorithm>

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

QString SortToText(const Sort& sort) {
    QStringList items;
    for (const SortField& each : sort)
        items += each.field + (each.descending ? u" DESC"_s : QString());
    return items.join(u", ");
}

Sort WithoutHiddenFields(Sort sort, const QString& table) {
    std::erase_if(sort, [&](const SortField& each) { return IsFieldHidden(table, each.field); });
    return sort;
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
    if (sort.size() >= markedSortLevels)
        sort.clear();
    sort.push_back({field});
    return sort;
}
