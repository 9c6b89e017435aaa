/*
 * Makes and recognizes the names of automatic indexes by their prefix, and adapts index names to
 * renamed columns.
 */
#include "data/indexnames.h"

namespace {

constexpr QStringView automaticPrefix = u"MSysIndex.";

}  // namespace

QString AutomaticIndexName(const QString& column) {
    return automaticPrefix.toString() + column;
}

bool IsAutomaticIndex(const QString& index) {
    return index.startsWith(automaticPrefix);
}

QString IndexNameAfterRenaming(const QString& index, const QStringList& oldColumns,
                               const QStringList& newColumns) {
    const QString prefix = IsAutomaticIndex(index) ? automaticPrefix.toString() : QString();
    // An index A_B becomes A_C when B is renamed to C, while one called Fast keeps its name.
    return index == prefix + oldColumns.join(u'_') ? prefix + newColumns.join(u'_') : index;
}
