/*
 * Finds records that refer to a deleted record, in the open database and in the other replica, and
 * words a warning about those that an exchange has added. FindOrphans is called once before the
 * exchange, and its result is later handed to NewOrphansText, which searches again and keeps only
 * the difference.
 */
#include "db/replicas/orphans.h"

#include "data/dbfile.h"
#include "data/replica/replica.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/records/foreignkeys.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"

using namespace Qt::StringLiterals;

namespace {

/// Link tables are left out: their rows have no key, and hold nothing that was typed.
std::vector<Replica::Reference> References() {
    std::vector<Replica::Reference> references;
    for (const QString& target : GetTablesList({.views = false})) {
        for (const ForeignKey& key : ForeignKeysTo(target)) {
            // Both the key referred to and the key of the referring table must be counters, since
            // orphans are collected as whole numbers.
            if (GetFieldType(target, key.targetField).counter &&
                GetFieldType(key.table, KeyFieldOf(key.table)).counter)
                references.push_back({key.table, key.field, target});
        }
    }
    return references;
}

QString KeyList(QStringList keys) {
    // With 12 keys the first ten are listed, followed by "... (всего 12)".
    constexpr qsizetype mostShown = 10;
    if (keys.size() > mostShown)
        keys = keys.first(mostShown) << u"... (всего %1)"_s.arg(keys.size());
    return keys.join(u", "_s);
}

}  // namespace

std::optional<Orphans> FindOrphans(const QString& otherPath) {
    Connection& own = CDb::Instance().Con();
    // A file can't be compared with itself as another replica, so the result is the same as for an
    // unreadable one.
    if (DbFile::IsSameFile(own.Path(), otherPath))
        return {};
    return Quietly(std::optional<Orphans>(), [&]() -> std::optional<Orphans> {
        Connection other;
        other.Open(otherPath);
        Orphans orphans;
        for (const Replica::Reference& reference : References()) {
            for (Connection* file : {&own, &other}) {
                const std::vector<qint64> keys = Replica::RowsNamingDeleted(*file, reference);
                // A row found in both files is kept once, because the keys go into a set.
                orphans[reference.table].insert(keys.begin(), keys.end());
            }
        }
        return orphans;
    });
}

QString NewOrphansText(const Orphans& before, const QString& otherPath) {
    QStringList lines;
    // If the files can't be read this time, the list is empty and no warning appears.
    for (const auto& [table, keys] : FindOrphans(otherPath).value_or(Orphans())) {
        const auto known = before.find(table);
        QStringList added;
        for (const qint64 key : keys) {
            // With 5 and 7 known before and 5, 7 and 9 found now, only 9 is named. A table without
            // an earlier entry has all its keys named.
            if (known == before.end() || !known->second.contains(key))
                added += QString::number(key);
        }
        if (!added.isEmpty())
            lines +=
                u"%1, ID: %2"_s.arg(CDb::Instance().GetTableCaption(table, true), KeyList(added));
    }
    if (lines.isEmpty())
        return {};
    return u"Некоторые записи относятся к записям, которые тем временем были удалены в другой "
           u"реплике. Они сохранены в своих таблицах, проверьте их:\n\n"_s +
           lines.join(u'\n');
}
