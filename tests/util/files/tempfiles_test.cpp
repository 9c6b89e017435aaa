#include "util/files/tempfiles.h"

#include "foldertest.h"
#include "util/files/filereplacement.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

using TempFiles = FolderTest;

TEST_F(TempFiles, OfThisRunGoAndThoseOfOthersStayForADay) {
    const auto writeHoursAgo = [&](const char* name, int hours) {
        Write(name);
        QFile file(Path(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(-3600 * hours),
                                     QFileDevice::FileModificationTime));
    };
    // Twice a year a day has another length.
    writeHoursAgo("temp_new.doc", 22);
    writeHoursAgo("temp_old.doc", 26);
    writeHoursAgo("temp_old.xlsx", 26);
    writeHoursAgo("temp_old.mdb", 26);
    writeHoursAgo("tempdb1.mdb", 26);
    writeHoursAgo("template.doc", 26);
    FileReplacement report(TempFile(u"temp_report.htm"_s));
    report.Commit();
    DeleteTempFiles();
    EXPECT_EQ(Names(), "temp_new.doc temp_old.mdb tempdb1.mdb template.doc");
}
