#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"
#include "util/files/foldertest.h"

#include <QDir>

using namespace Qt::StringLiterals;

TEST(Paths, AreCutAtEitherSlash) {
    const struct {
        const char *path, *name, *bareName, *extension, *folder, *parent;
    } cases[] = {
        {"/no/docs/Карта.docx", "Карта.docx", "Карта", "docx", "/no/docs/", "/no"},
        {"C:\\Docs\\a.txt", "a.txt", "a", "txt", "C:/Docs/", "C:"},
        {"\\\\server\\share\\a.txt", "a.txt", "a", "txt", "//server/share/", "//server"},
        {"/no/docs\\Old\\a.txt", "a.txt", "a", "txt", "/no/docs/Old/", "/no/docs"},
        {"Clinic.mdb.bak", "Clinic.mdb.bak", "Clinic.mdb", "bak", "", ""},
        {"Карта Иванова И.И.", "Карта Иванова И.И.", "Карта Иванова И.И.", "", "", ""},
        {"/no.dot/README", "README", "README", "", "/no.dot/", "/no.dot"},
        {"/no/docs/", "", "", "", "/no/docs/", "/no"},
        {"/a.txt", "a.txt", "a", "txt", "/", "/"},
        {"", "", "", "", "", ""},
    };
    for (const auto& c : cases) {
        const QString path = QString::fromUtf8(c.path);
        EXPECT_EQ(GetFileNameOfPath(path, true).toStdString(), c.name) << c.path;
        EXPECT_EQ(GetFileNameOfPath(path, false).toStdString(), c.bareName) << c.path;
        EXPECT_EQ(GetFileExtension(path).toStdString(), c.extension) << c.path;
        EXPECT_EQ(GetFolderOfPath(path).toStdString(), c.folder) << c.path;
        EXPECT_EQ(GetParentFolder(path).toStdString(), c.parent) << c.path;
    }
}

TEST(Paths, OldAndNewOnesAreToldFromNames) {
    const struct {
        const char* path;
        bool drive, absolute, file, folderPart;
    } cases[] = {
        {"/home/ivanova/a.mdb", false, true, true, true},
        {"/home/ivanova/", false, true, false, true},
        {"C:\\Docs\\a.mdb", true, true, true, true},
        {"D:/", true, true, false, true},
        {"\\\\server\\share\\", false, true, false, true},
        {"Шаблоны\\Карта.doc", false, false, false, true},
        {"a.mdb", false, false, false, false},
        {"C:", false, false, false, false},
        {"", false, false, false, false},
    };
    for (const auto& c : cases) {
        const QString path = QString::fromUtf8(c.path);
        EXPECT_EQ(IsDrivePath(path), c.drive) << c.path;
        EXPECT_EQ(IsAbsolutePath(path), c.absolute) << c.path;
        EXPECT_EQ(IsAbsoluteFilePath(path), c.file) << c.path;
        EXPECT_EQ(IsAbsoluteFolderPath(path), c.absolute && !c.file) << c.path;
        EXPECT_EQ(HasFolderPart(path), c.folderPart) << c.path;
    }
}

TEST(Paths, AreJoinedByOneSlash) {
    const struct {
        const char *folder, *name, *expected;
    } cases[] = {
        {"/data", "a.mdb", "/data/a.mdb"}, {"/data/", "\\Backups\\", "/data/Backups\\"},
        {"/", "a.mdb", "/a.mdb"},          {"", "a.mdb", "a.mdb"},
        {"/data/", "", "/data/"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CombinePath(QString::fromUtf8(c.folder), QString::fromUtf8(c.name)).toStdString(),
                  c.expected);
}

using PathsOnDisk = FolderTest;

TEST_F(PathsOnDisk, AnExistingNameWithABackslashWins) {
    Write("a\\b.txt");
    ASSERT_TRUE(QDir().mkdir(Path("c\\d")));
    EXPECT_EQ(GetFileNameOfPath(Path("a\\b.txt"), true), u"a\\b.txt"_s);
    EXPECT_EQ(GetFolderOfPath(Path("a\\b.txt"), true), Folder());
    EXPECT_EQ(FromStoredPath(Path("c\\d/new\\e.txt")), Path("c\\d/new/e.txt"));
}

TEST_F(PathsOnDisk, AnExistingFolderIsNoFileWhateverItsName) {
    ASSERT_TRUE(QDir().mkdir(Path("Архив.2023")));
    EXPECT_EQ(GetFolderOfPath(Path("Архив.2023")), Path("Архив.2023"));
    EXPECT_EQ(GetParentFolder(Path("Архив.2023"), true), Folder() + u'/');
    EXPECT_FALSE(DataFileExists(Path("Архив.2023")));
}

TEST_F(PathsOnDisk, RelativeFilesAreFoundInTheDataFolder) {
    ASSERT_TRUE(QDir().mkdir(Path("Шаблоны")));
    Write("Шаблоны/Карта.doc");
    EXPECT_EQ(FindDataFile(u"Шаблоны\\Карта.doc"_s), Path("Шаблоны/Карта.doc"));
    EXPECT_FALSE(DataFileExists(u"Карта.doc"_s));
    EXPECT_FALSE(DataFileExists({}));
}

TEST_F(PathsOnDisk, AnyTextBecomesAFileName) {
    const struct {
        const char *text, *expected;
        FileNameCleaning how;
    } cases[] = {
        {" Иванов: \"карта\" №1/2? \n вторая строка", "Иванов: карта №12", {}},
        {"10:30\tприём", "10_30_приём", {.colonReplacement = u"_"_s}},
        {"a b c", "a_b", {.blankReplacement = u"_"_s, .maxLength = 3}},
        {"NULL value-null", "valuenull", {.remove = {u"NULL"_s, u"-"_s}}},
        {"<*>", "", {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CleanFileName(QString::fromUtf8(c.text), c.how).toStdString(), c.expected);

    const QString longName = CleanFileName(QString(1000, u'Ж'), {.maxLength = 256}) + u".docx"_s;
    EXPECT_NO_THROW(FileReplacement(OutputFile::Own(CombinePath(Folder(), longName))).Commit());
}

namespace {

/// A user's home folder that holds nothing.
class HomeFolder {
public:
    explicit HomeFolder(const QString& path) {
        qputenv("HOME", path.toUtf8());
        qputenv("XDG_CONFIG_HOME", path.toUtf8());
    }
    ~HomeFolder() {
        qputenv("HOME", m_home);
        m_config.isNull() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", m_config);
    }

private:
    QByteArray m_home = qgetenv("HOME");
    QByteArray m_config = qgetenv("XDG_CONFIG_HOME");
};

QString DataFolderOfNewStart() {
    const DataFolderForTests newStart{QString()};
    return GetDataFolder();
}

}  // namespace

TEST_F(PathsOnDisk, DataStayWhereTheFirstStartPutThem) {
    const HomeFolder home(Folder());
    EXPECT_EQ(DataFolderOfNewStart(), Path("Orlanda"));
    ASSERT_TRUE(QDir().mkdir(Path("Documents")));
    EXPECT_EQ(DataFolderOfNewStart(), Path("Orlanda"));
    ASSERT_TRUE(QDir().rmdir(Path("Orlanda")));
    EXPECT_EQ(DataFolderOfNewStart(), Path("Documents/Orlanda"));
    EXPECT_TRUE(QFileInfo(Path("Documents/Orlanda")).isDir());
}

TEST_F(PathsOnDisk, AMissingDataFolderIsToldToTheCaller) {
    const HomeFolder home(u"/proc/none"_s);
    EXPECT_THROW(DataFolderOfNewStart(), FileError);
}
