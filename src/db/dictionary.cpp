/*
 * Fills keyed lists with settings, from a query or from the text of the Constants setting, and
 * deletes rows with damaged values along the way.
 */
#include "db/dictionary.h"

#include "data/recordset.h"
#include "db/currenterror.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

bool TableToDictionary(SettingsList& dictionary, const QString& sql, Connection& connection) {
    // What stands in damaged files in place of a value.
    const QString damaged(16, u'#');
    QStringList damagedNames;
    const bool read = Guarded(false, [&] {
        // Filled aside and moved out after the last row, so a failure halfway leaves the caller's
        // list unchanged.
        SettingsList list;
        Recordset rows;
        rows.Open(sql, connection, Recordset::Static, Recordset::ReadOnlyLock);
        const qint64 count = rows.RecordCount();
        for (qint64 row = 1; row <= count; ++row) {
            const QString name = rows.ValueAt(row, 0).toString();
            const QString value = rows.ValueAt(row, 1).toString();
            if (value == damaged && !name.endsWith(u".EditMask"))
                damagedNames += name;
            else if (!name.isEmpty() && !value.isEmpty())
                list.Add(name, value);
        }
        dictionary = std::move(list);
        return true;
    });
    // Runs after the rows have gone out of scope, and also for names gathered before a failed
    // read. Each deletion is its own Step, so one that fails doesn't stop the next.
    for (const QString& name : std::as_const(damagedNames))
        Step([&] {
            connection.Execute(u"DELETE FROM tblSettings WHERE SettingName = "_s +
                               QuoteValue(name));
        });
    return read;
}

KeyedList<> GetConstantsDictionary(CDb& db) {
    KeyedList<> constants;
    TextToDictionary(constants, db.GetDbSetting(u"Constants"_s));
    return constants;
}
