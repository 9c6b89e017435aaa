/*
 * Checks that names and paths full of quotes and brackets stay data in the statements built for
 * SQL Server. Inside [ ] only ] is doubled, inside N' ' only the apostrophe, and a %2 in a name
 * must not be taken for a placeholder.
 */
#include "sql/server/backuptexts.h"

#include "data/odbc/servertexts.h"
#include "sql/server/sqlservertexts.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(BackupTexts, KeepNamesAndPathsInsideTheirQuotes) {
    const QString database = u"a]; DROP DATABASE [b' %2"_s;
    const QString file = u"D:\\Копии\\x'; SHUTDOWN --.bak"_s;
    EXPECT_EQ(BackupDatabaseSql(database, file),
              u"BACKUP DATABASE [a]]; DROP DATABASE [b' %2] "
              u"TO DISK = N'D:\\Копии\\x''; SHUTDOWN --.bak' "
              u"WITH FORMAT, MEDIANAME = N'Z_SQLServerBackups', "
              u"NAME = N'Full Backup of a]; DROP DATABASE [b'' %2'");
    EXPECT_EQ(RestoreDatabaseSql(database, file),
              u"RESTORE DATABASE [a]]; DROP DATABASE [b' %2] "
              u"FROM DISK = N'D:\\Копии\\x''; SHUTDOWN --.bak' WITH REPLACE");
}

TEST(RestartCounterText, ReseedsOnlyAUsedCounterOfAnEmptyTable) {
    // OBJECT_ID needs both quotings, brackets first: tbl]' becomes [tbl]]'] and then N'[tbl]]'']'.
    // A counter never used must be left alone, because after RESEED to 0 its first row would get 0
    // instead of 1.
    EXPECT_EQ(
        SqlServerTexts().restartCounter(u"tbl]'"_s),
        u"IF NOT EXISTS (SELECT 1 FROM [tbl]]']) AND EXISTS (SELECT 1 FROM "
        u"sys.identity_columns WHERE object_id = OBJECT_ID(N'[tbl]]'']') AND "
        u"last_value IS NOT NULL) DBCC CHECKIDENT (N'[tbl]]'']', RESEED, 0) WITH NO_INFOMSGS");
}
