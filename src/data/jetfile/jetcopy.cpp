#include "data/jetfile/jetcopy.h"

#include "data/connection.h"
#include "data/file/filebackend.h"
#include "data/jetfile/jetobjects.h"
#include "data/jetfile/jettablecopier.h"

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

bool Understands(Connection& connection, const QString& sql) {
    try {
        connection.Describe(sql);
        return true;
    } catch (const DbError&) {
        return false;
    }
}

/// A view may use another one, so those that fail are tried again after the others.
QStringList CreateViews(std::vector<JetQuery> queries, Connection& to, JetLosses& losses) {
    QStringList created;
    for (bool goesOn = true; goesOn;) {
        const size_t before = queries.size();
        std::erase_if(queries, [&](const JetQuery& query) {
            const QString sql = query.Sql();
            if (sql.isEmpty() || !Understands(to, sql))
                return false;
            const QString name = FreeJetName(query.name, [&](const QString& taken) {
                return to.CurrentSchema().FindTable(taken) || to.CurrentSchema().FindView(taken);
            });
            to.Execute(u"CREATE VIEW %1 AS "_s.arg(Bracketed(name)) + sql);
            created += name;
            return true;
        });
        goesOn = queries.size() < before;
    }
    for (const JetQuery& query : queries)
        losses.Add(
            u"Не перенесены запросы, которые программа не понимает или которые меняют "
            u"данные"_s,
            query.name);
    return created;
}

}  // namespace

JetConversion CopyJetFile(JetFile& from, const QString& target,
                          const std::function<void(int, const QString&)>& progress) {
    Connection to;
    to.Open(target);
    // The new file is nobody's yet and is deleted after a failure, so no journal needs to be on
    // disk.
    to.File().Run("PRAGMA journal_mode = MEMORY; PRAGMA cache_size = -200000");

    const std::vector<MdbCatalogEntry*> tables = from.Tables();
    qint64 total = 1;
    for (MdbCatalogEntry* entry : tables)
        total += JetTable(from, *entry).RowCount();

    JetConversion conversion;
    JetLosses losses;
    Transaction transaction(to);
    qint64 done = 0;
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
    conversion.views = CreateViews(std::move(objects.queries), to, losses);
    for (const QString& table : objects.linkedTables)
        losses.Add(u"Не перенесены связанные таблицы, записи которых лежат в других файлах"_s,
                   table);
    for (const QString& relation : objects.relations)
        losses.Add(u"Не перенесены связи, которые проверяла сама база данных"_s, relation);
    transaction.Commit();
    conversion.losses = losses.Lines();
    return conversion;
}
