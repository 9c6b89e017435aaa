/*
 * Pins down where backups, templates and documents are kept and what the next backup file is
 * called. The fixture fixes the data folder at /data and the clock at 5 March 2024, 15:00 UTC, so
 * that the expected paths can be written out literally. The tests store settings through db and
 * then call the folder functions, whose answers depend on them.
 */
#include "db/upkeep/folders.h"

#include "db/practice.h"
#include "util/files/paths.h"
#include "util/values/clock.h"

using namespace Qt::StringLiterals;

namespace {

struct Folders : Practice {
    DataFolderForTests dataFolder{u"/data"_s};
    Values::ClockForTests clock{QDateTime({2024, 3, 5}, {15, 0}, Qt::UTC)};
};

}  // namespace

TEST_F(Folders, LieInTheDataFolderUnlessTheSettingsSayOtherwise) {
    EXPECT_EQ(GetBackupFolder(), u"/data/Backups/");
    EXPECT_EQ(GetTemplatesFolder(), u"/data/Шаблоны/");
    EXPECT_EQ(GetDocumentsFolder(), u"/data/Документы/");
    db.StoreSetting(u"BackupFolder"_s, u"/copies"_s);
    db.StoreSetting(u"TemplatesFolder"_s, u"/t"_s);
    db.StoreSetting(u"DocumentsFolder"_s, u"E:\\T"_s);
    // The backup folder comes back as it was stored, while the other two get a closing slash and
    // forward slashes.
    EXPECT_EQ(GetBackupFolder(), u"/copies");
    EXPECT_EQ(GetTemplatesFolder(), u"/t/");
    EXPECT_EQ(GetDocumentsFolder(), u"E:/T/");
}

/// Copies must not stop because the practice has changed its system.
TEST_F(Folders, OfTheOldSystemAreNamedAndBackupsGoToTheUsualOne) {
    for (const QString& old : {u"D:\\Backups"_s, u"\\\\SERVER\\Backups"_s}) {
        db.StoreSetting(u"BackupFolder"_s, old);
        EXPECT_EQ(GetBackupFolder(), u"/data/Backups/");
        EXPECT_TRUE(RefuseStoredBackupFolder().contains(u"/data/Backups/"));
    }
    // A share that is not mounted now is told when the copy fails.
    db.StoreSetting(u"BackupFolder"_s, u"/mnt/share/copies"_s);
    EXPECT_EQ(GetBackupFolder(), u"/mnt/share/copies");
    EXPECT_EQ(RefuseStoredBackupFolder(), QString());
}

TEST_F(Folders, NameTheNextBackupByAFormula) {
    const struct {
        QString formula;
        QString file;
    } cases[] = {
        {{}, u"/data/Backups/База 2024-03-05.mdb"_s},
        {u"'C:\\x\\base 1:2.mdb'"_s, u"/data/Backups/base 1_2.mdb"_s},
        {u"'../../' & FORMAT(NOW, 'hh') & '.mdb'"_s, u"/data/Backups/15.mdb"_s},
        {u"NOSUCH('a')"_s, {}},
    };
    for (const auto& [formula, file] : cases) {
        db.StoreSetting(u"BackupFileFormula"_s, formula);
        EXPECT_EQ(GetBackupFileName(), file) << formula.toStdString();
    }
}
