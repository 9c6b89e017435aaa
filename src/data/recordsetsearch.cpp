#include "data/dberror.h"
#include "data/recordsetprivate.h"
#include "data/rows/condition.h"
#include "util/values/value.h"

#include <functional>
#include <numeric>

using namespace Qt::StringLiterals;

QVariant Recordset::Bookmark() const {
    return BookmarkAt(AbsolutePosition());
}

void Recordset::SetBookmark(const QVariant& bookmark) {
    if (!Values::HasValue(bookmark) || !d->Settle())
        return;
    const std::optional<quint32> row = d->rows->Find(bookmark.toString());
    const std::optional<qint64> place = row ? d->order.PlaceOf(*row) : std::nullopt;
    if (!place)
        throw DbError::RowGone();
    d->GoTo(*place);
}

void Recordset::Find(const QString& comparison, Direction direction, From from) {
    if (!d->Settle())
        return;
    const Condition condition(comparison, d->Columns());
    const auto meets = d->rows->Test(condition);
    const bool forward = direction == Direction::Forward;
    qint64 start = d->place;
    if (from == From::First)
        start = 0;
    else if (start == AfterLast)
        start = d->order.PlaceAt(d->order.Count() + 1);
    d->GoTo(
        d->order.Find(start, forward ? 1 : -1, meets).value_or(forward ? AfterLast : BeforeFirst));
}

QString Recordset::Filter() const {
    return d->filter.isEmpty() ? u"0"_s : d->filter;
}

void Recordset::SetFilter(const QString& condition) {
    const bool none = condition.trimmed().isEmpty() || condition.trimmed() == u"0";
    d->Rearrange(none ? QString() : condition, d->sort);
}

QString Recordset::Sort() const {
    return d->sort;
}

void Recordset::SetSort(const QString& sort) {
    d->Rearrange(d->filter, sort);
}

void Recordset::Private::Rearrange(const QString& newFilter, const QString& newSort) {
    if (!Settle())
        return;
    order = Arrange(*rows, newFilter, newSort);
    filter = newFilter;
    sort = newSort;
    place = order.PlaceAt(1);
    ++stay;
    Q_EMIT q->AllChanged();
}

RowOrder Recordset::Private::Arrange(RowStore& store, const QString& filter, const QString& sort) {
    const RowOrder all(store);
    if (filter.isEmpty() && sort.isEmpty())
        return all;

    std::vector<quint32> shown(store.Size());
    std::iota(shown.begin(), shown.end(), 0);
    std::erase_if(shown, [&](quint32 row) { return !all.HasRow(row); });
    if (!filter.isEmpty()) {
        const Condition condition(filter, store.Columns());
        std::erase_if(shown, std::not_fn(store.Test(condition)));
    }
    if (!sort.isEmpty())
        store.Sort(shown, ReadSort(sort, store.Columns()));
    return RowOrder(store, std::move(shown));
}
