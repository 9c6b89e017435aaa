/*
 * Builds the question for a deletion: a warning chosen by the table's name, then the object to be
 * dropped and, unless it is a view, its number of records.
 */
#include "db/schema/confirmdelete.h"

#include "db/cdb.h"
#include "db/tables/tables.h"

using namespace Qt::StringLiterals;

QString ConfirmDeleteTables(const QString& caption, const QString& table) {
    // An underscore anywhere in the name selects the warning about lost links, so "tblA_B" gets it
    // and "tblMain" does not.
    const bool linksRecords = table.contains(u'_');
    const QString warning =
        linksRecords
            ? u"ВНИМАНИЕ! Удаление промежуточной таблицы может привести к потере связей между "
              "записями!\nРекомендуется сделать резервную копию базы данных перед продолжением."_s
            : u"ВНИМАНИЕ! При удалении таблиц будьте осторожны! Если по данной таблице были "
              "сделаны какие-то настройки (итоги, отчеты, правила, напоминания...), желательно "
              "сперва оттуда вручную удалить все ссылки на данную таблицу. Иначе это будет "
              "удалено автоматически."_s;
    const QString name = u"\"%1\" (%2)?"_s.arg(caption, table);
    if (GetDbObjectType(table) == u"VIEW") {
        return warning + u"\n\nУдалить хранимое представление "_s + name +
               u"\n(Все базовые таблицы, по которым построено данное представление, останутся "
               "нетронутыми.)"_s;
    }
    // A count that can't be had is shown as 0, and the sentence about destroyed records is left
    // out then.
    const int count = CDb::Instance().CountTotal(table).value_or(0);
    return warning + u"\n\nУдалить таблицу "_s + name + u" Всего записей в ней: %1"_s.arg(count) +
           (count > 0 ? u". Все они будут безвозвратно уничтожены."_s : QString());
}
