/*
 * Checks the warning shown before a table, a view or a linking table is deleted.
 */
#include "db/schema/confirmdelete.h"

#include "db/practice.h"

using namespace Qt::StringLiterals;

struct ConfirmDelete : Practice {};

TEST_F(ConfirmDelete, TellsWhatIsLost) {
    db.Con().Execute(u"CREATE TABLE tblMain_Visits (MainID INTEGER)"_s);
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    // The beginning and the end are compared, and the text between them is free. The single
    // patient inserted above gives the count 1. A view promises that the records stay, and
    // tblMain_Visits gets the warning for a linking table.
    const struct {
        QString table;
        QString begin;
        QString end;
    } cases[] = {
        {u"tblMain"_s, u"ВНИМАНИЕ! При удалении таблиц "_s,
         u"\n\nУдалить таблицу \"Имя\" (tblMain)? Всего записей в ней: 1. Все они будут "
         u"безвозвратно уничтожены."_s},
        {u"tblVisits"_s, u"ВНИМАНИЕ! При удалении таблиц "_s,
         u"\n\nУдалить таблицу \"Имя\" (tblVisits)? Всего записей в ней: 0"_s},
        {u"qdfMain"_s, u"ВНИМАНИЕ! При удалении таблиц "_s, u"останутся нетронутыми.)"_s},
        {u"tblMain_Visits"_s, u"ВНИМАНИЕ! Удаление промежуточной таблицы"_s, u"записей в ней: 0"_s},
    };
    for (const auto& [table, begin, end] : cases) {
        const QString text = ConfirmDeleteTables(u"Имя"_s, table);
        EXPECT_TRUE(text.startsWith(begin) && text.endsWith(end)) << text.toStdString();
    }
}
