/*
 * Fills the empty target database from an opened Jet file in one transaction: first the tables,
 * then the views, then the list of what was left out. A first pass adds up the rows of the tables,
 * so that the second can report a percentage. One JetLosses is shared by the table copiers, the
 * views and the loops at the end, so its lines are taken after the last of them.
 */
#include "data/jetfile/jetcopy.h"

#include "data/connection.h"
#include "data/file/filebackend.h"
#include "data/jetfile/jetobjects.h"
#include "data/jetfile/jettablecopier.h"
#include "data/jetfile/jetviews.h"

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

JetConversion CopyJetFile(JetFile& from, const QString& target,
                          const std::function<void(int, const QString&)>& progress) {
    Connection to;
    to.Open(target);
    // The new file is nobody's yet and is deleted after a failure, so no journal needs to be on
    // disk.
    to.File().Run("PRAGMA journal_mode = MEMORY; PRAGMA cache_size = -200000");

    const std::vector<MdbCatalogEntry*> tables = from.Tables();
    // Starts at 1 so that a file without rows doesn't lead to a division by zero. With 3 rows the
    // total is 4, and the last row reports 100 * 3 / 4 = 75.
    qint64 total = 1;
    for (MdbCatalogEntry* entry : tables)
        total += JetTable(from, *entry).RowCount();

    JetConversion conversion;
    JetLosses losses;
    Transaction transaction(to);
    qint64 done = 0;
    // -1 is no percentage, so the first row is reported even at 0 percent.
    int shown = -1;
    for (MdbCatalogEntry* entry : tables) {
        JetTable table(from, *entry);
        const auto tell = [&] {
            // Views and the end of the transaction are still to come.
            const int percent = int(std::min<qint64>(99, 100 * done / total));
            if (percent != std::exchange(shown, percent))
                progress(percent, table.Name());
        };
        JetTableCopier copier(table, to, losses);
        conversion.tables.push_back(copier.Copy([&] {
            ++done;
            tell();
        }));
        conversion.defaults.insert(conversion.defaults.end(), copier.Defaults().begin(),
                                   copier.Defaults().end());
    }
    JetFile::AllowTenSeconds();
    JetObjects objects = JetObjects::Read(from);
    JetFile::AllowAnyTime();
    CreateJetViews(std::move(objects.queries), to, conversion, losses);
    for (const QString& table : objects.linkedTables)
        losses.Add(u"Не перенесены связанные таблицы, записи которых лежат в других файлах"_s,
                   table);
    for (const QString& relation : objects.relations)
        losses.Add(u"Не перенесены связи, которые проверяла сама база данных"_s, relation);
    transaction.Commit();
    conversion.losses = losses.Lines();
    return conversion;
}
