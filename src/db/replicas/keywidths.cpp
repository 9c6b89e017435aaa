#include "db/replicas/keywidths.h"

#include "db/cdb.h"

using namespace Qt::StringLiterals;

namespace {

/// `widths` is a stored layout: "ID=430 Phone=2080".
QString WithWideKeys(const QString& widths) {
    QStringList columns = widths.split(u' ');
    for (QString& column : columns) {
        const QString field = column.section(u'=', 0, 0);
        if (field.endsWith(u"ID") && column.section(u'=', 1).toInt() < randomKeyWidth)
            column = field + u'=' + QString::number(randomKeyWidth);
    }
    return columns.join(u' ');
}

}  // namespace

void WidenKeyColumns() {
    CDb& db = CDb::Instance();
    const SettingsList settings = db.Settings();
    for (const auto& [name, value] : settings) {
        // The rows of a filter bar are numbered by the program.
        if (name.endsWith(u".GridColWidth") && !name.endsWith(u".Filters.GridColWidth"))
            db.StoreOwnSetting(name, WithWideKeys(value));
    }
}
