#include "util/files/operations.h"

#include "util/files/fileerror.h"
#include "util/files/foldertest.h"

#include <QDir>

#include <chrono>
#include <csignal>
#include <sys/resource.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

using Files = FolderTest;

/// No file grows beyond it meanwhile, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes) : m_previousHandler(std::signal(SIGXFSZ, SIG_IGN)) {
        ::getrlimit(RLIMIT_FSIZE, &m_previous);
        const rlimit limit{bytes, m_previous.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        ::setrlimit(RLIMIT_FSIZE, &m_previous);
        std::signal(SIGXFSZ, m_previousHandler);
    }

private:
    void (*m_previousHandler)(int);
    rlimit m_previous;
};

}  // namespace

TEST_F(Files, SizesAreRoundedHalfToEven) {
    Write("a", QByteArray(1536, 'x'));
    Write("b", QByteArray(2560, 'x'));
    EXPECT_EQ(GetFileSize(Path("a"), SizeUnit::Bytes), 1536);
    EXPECT_EQ(GetFileSize(Path("a"), SizeUnit::Kb), 2);
    EXPECT_EQ(GetFileSize(Path("b"), SizeUnit::Kb), 2);
    EXPECT_EQ(GetFileSize(Path("none"), SizeUnit::Kb), 0);
    EXPECT_EQ(GetFileSize(Folder(), SizeUnit::Bytes), 0) << "a folder is no file";
}

TEST_F(Files, TheShortestNameOfTheFirstFolderWithAMatchIsFound) {
    for (const char* folder : {"empty", "templates", "more"})
        ASSERT_TRUE(QDir().mkdir(Path(folder)));
    Write("templates/Шаблон пациента.htm");
    Write("templates/ШАБЛОН.htm");
    Write("templates/шаблон.doc");
    Write("more/шаблон1.doc");
    const QStringList folders = {{}, Path("none"), Path("empty"), Path("templates"), Path("more")};
    const QString mask = u"*шаблон*.htm"_s;
    EXPECT_EQ(FindFileByMask(mask, folders), Path("templates/ШАБЛОН.htm"));
    EXPECT_EQ(FindFileByMask(mask, folders, {.exclusionMask = u"шаблон.*"_s}),
              Path("templates/Шаблон пациента.htm"));
    EXPECT_EQ(FindFileByMask(mask, folders, {.matchCase = true}), QString());
    EXPECT_EQ(FindFileByMask(u"шаблон#.doc"_s, folders), Path("more/шаблон1.doc"));
}

TEST_F(Files, TheNewestGoesByItsCreation) {
    for (const char* name : {"c.bak", "a.BAK", "b.mdb"}) {
        Write(name);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    EXPECT_EQ(GetNewestFile(Folder()), Path("b.mdb"));
    EXPECT_EQ(GetNewestFile(Folder(), u"bak"_s), Path("a.BAK"));
    EXPECT_EQ(GetNewestFile(Folder(), u"ldb"_s), QString());
    EXPECT_EQ(GetNewestFile({}), QString());
}

TEST_F(Files, ANumberedNameIsAlwaysFree) {
    const struct {
        std::vector<const char*> existing;
        const char* next;
    } cases[] = {
        {{}, "New.mdb"},
        {{"New.mdb"}, "New2.mdb"},
        {{"new7.mdb", "New 3.mdb", "New2024.mdb", "New9.doc"}, "New8.mdb"},
        {{"New98.mdb", "New99.mdb"}, "New100.mdb"},
    };
    for (const auto& c : cases) {
        for (const char* name : c.existing)
            Write(name);
        EXPECT_EQ(GetNextNumberedFileName(u"New*.mdb"_s).toStdString(), c.next);
        for (const char* name : c.existing)
            QFile::remove(Path(name));
    }
}

TEST_F(Files, OnlyTheFoldersOwnFilesAreDeletedByMask) {
    ASSERT_TRUE(QDir().mkdir(Path("temp_dir.old")));
    for (const char* name : {"TEMP_a.jpg", "tempdb1.mdb", "temp_dir.old/temp_b.jpg", "Clinic.mdb"})
        Write(name);
    QFile::setPermissions(Path("TEMP_a.jpg"), QFile::ReadOwner);
    DeleteFilesByMask(Folder(), u"temp_*.???"_s, u"tempdb*.mdb"_s);
    EXPECT_EQ(Names(), "Clinic.mdb temp_dir.old");
    EXPECT_EQ(Read("temp_dir.old/temp_b.jpg"), "x");

    const QString workingFolder = QDir::currentPath();
    QDir::setCurrent(Folder());
    DeleteFilesByMask({}, u"*"_s);
    QDir::setCurrent(workingFolder);
    EXPECT_EQ(Read("Clinic.mdb"), "x") << "no folder is not the working folder";
}

TEST_F(Files, ACopyReplacesItsTargetAndTellsTheUser) {
    Write("Clinic.mdb", "new");
    Write("old.mdb", "old");
    const CopyTexts texts = {.statusText = u"Копируем..."_s, .doneText = u"Копия создана"_s};
    EXPECT_TRUE(CopyFileSafe(Path("Clinic.mdb"), Path("old.mdb"), texts));
    EXPECT_EQ(Read("old.mdb"), "new");
    EXPECT_EQ(messages.statuses.join(u'|'), u"Копируем...|Копия создана|Готово"_s);
    EXPECT_EQ(messages.boxes.size(), 1) << "asked before the old file was replaced";

    messages.statuses.clear();
    EXPECT_TRUE(CopyFileSafe(Path("Clinic.mdb"), Path("old.mdb"),
                             {.statusText = u"…"_s, .doneText = u"Копия"_s, .endApp = true}));
    EXPECT_EQ(messages.statuses.join(u'|'), u"Копия"_s);
    EXPECT_EQ(Names(), "Clinic.mdb old.mdb");
}

TEST_F(Files, ACopyMakesTheLastFolderAndKeepsPrivateFilesPrivate) {
    Write("Clinic.mdb");
    QFile::setPermissions(Path("Clinic.mdb"), QFile::ReadOwner | QFile::WriteOwner);
    EXPECT_TRUE(CopyFileSafe(u"Clinic.mdb"_s, Path("Backups\\1.mdb")));
    EXPECT_EQ(Read("Backups/1.mdb"), "x");
    const auto others = QFile::ReadGroup | QFile::ReadOther;
    EXPECT_FALSE(QFile::permissions(Path("Backups/1.mdb")) & others);
}

TEST_F(Files, AFailedCopyLeavesTheOldTarget) {
    Write("big.mdb", QByteArray(3 << 20, 'x'));
    Write("old.mdb", "old");
    {
        const FullDisk disk(2 << 20);
        EXPECT_FALSE(CopyFileSafe(Path("big.mdb"), Path("old.mdb")));
    }
    EXPECT_FALSE(CopyFileSafe(u"/proc/self/mem"_s, Path("old.mdb"))) << "unreadable";
    EXPECT_EQ(messages.boxes.filter(u"|"_s).size(), 2) << messages.boxes.join(u'\n').toStdString();
    EXPECT_EQ(Read("old.mdb"), "old");
    EXPECT_EQ(Names(), "big.mdb old.mdb");
}

TEST_F(Files, AFileIsNotCopiedOntoItself) {
    Write("Clinic.mdb", "patients");
    ASSERT_TRUE(QFile::link(Path("Clinic.mdb"), Path("link.mdb")));
    EXPECT_FALSE(CopyFileSafe(Path("Clinic.mdb"), Path("link.mdb")));
    EXPECT_FALSE(CopyFileSafe(Path("link.mdb"), Path("./Clinic.mdb")));
    EXPECT_EQ(Read("Clinic.mdb"), "patients");
    EXPECT_EQ(messages.boxes.filter(u"|"_s).size(), 2);
}

TEST_F(Files, ACopyWithoutSourceOrFolderIsToldInWords) {
    Write("Clinic.mdb");
    const CopyTexts texts = {.statusText = u"Резервное копирование..."_s};
    EXPECT_FALSE(CopyFileSafe(u"/no.mdb"_s, Path("1.mdb"), texts));
    EXPECT_FALSE(CopyFileSafe(Path("Clinic.mdb"), u"C:\\Backups\\1.mdb"_s, texts));
    EXPECT_FALSE(CopyFileSafe(Path("Clinic.mdb"), u"/no/folder/1.mdb"_s));
    EXPECT_EQ(messages.boxes.join(u'\n').toStdString(),
              "|Файл \"/no.mdb\" не найден!\n"
              "Резервное копирование|Копия не создана. Путь \"C:/Backups/\", куда копировать, не "
              "найден!\n"
              "Диск \"C:/\" не существует!\n"
              "|Копия не создана. Путь \"/no/folder/\", куда копировать, не найден!");
    EXPECT_EQ(Names(), "Clinic.mdb");
}

TEST_F(Files, AStoredFileFollowsItsFieldOnlyToAFreeName) {
    const struct {
        const char *name, *newName;
        LinkKind kind;
        bool answer, renamed;
    } cases[] = {
        {"renamed", "new.jpg", LinkKind::File, true, true},
        {"refused by the user", "new.jpg", LinkKind::File, false, false},
        {"no file link", "new.jpg", LinkKind::Web, true, false},
        {"taken name", "taken.jpg", LinkKind::File, true, false},
        {"other folder", "sub/new.jpg", LinkKind::File, true, false},
        {"emptied field", "", LinkKind::File, true, false},
    };
    ASSERT_TRUE(QDir().mkdir(Path("sub")));
    for (const auto& c : cases) {
        Write("old.jpg", "old");
        Write("taken.jpg", "taken");
        messages.answer = c.answer;
        const QString newPath = *c.newName ? Path(c.newName) : QString();
        EXPECT_EQ(RenameStoredFile(c.kind, newPath, Path("old.jpg"), true), c.renamed) << c.name;
        EXPECT_EQ(Read(c.renamed ? "new.jpg" : "old.jpg"), "old") << c.name;
        EXPECT_EQ(Read("taken.jpg"), "taken") << c.name;
        QFile::remove(Path("new.jpg"));
    }
}

TEST_F(Files, ARunAsksOneQuestionAndKeepsWhatTheUserKeeps) {
    Write("1.docx");
    Write("3.docx");
    messages.answer = false;
    const auto files = OutputFile::Ask({Path("1.docx"), Path("2.docx"), Path("3.docx")});
    EXPECT_EQ(
        messages.boxes,
        QStringList(u"Файл \"%1\" и ещё 1 уже существуют! Заместить их?"_s.arg(Path("1.docx"))));
    EXPECT_TRUE(!files[0] && files[1] && !files[2]);
    // One that may not be replaced does not stop the others.
    messages.boxes.clear();
    messages.answer = true;
    ASSERT_TRUE(QDir().mkdir(Path("4.docx")));
    const auto others = OutputFile::Ask({Path("4.docx"), Path("1.docx")});
    EXPECT_TRUE(!others[0] && others[1]);
    EXPECT_EQ(messages.boxes.size(), 2);
    EXPECT_TRUE(messages.boxes[0].contains(Path("4.docx")));
    Write("1 (2).docx");
    EXPECT_EQ(OutputFile::FreeName(Path("1.docx")).Path(), Path("1 (3).docx"));
}

TEST_F(Files, ADocumentThatIsOpenInAWordProcessorIsNotReplaced) {
    struct Answers : SilentMessages {
        int AskWhich(const QString& question, const QStringList&) override {
            questions += question;
            if (onQuestion)
                onQuestion();
            return answers.takeFirst();
        }
        bool AskYesNo(const QString&, const QString&) override {
            if (onYesNo)
                onYesNo();
            return true;
        }
        QStringList questions;
        QList<int> answers;
        std::function<void()> onQuestion;
        std::function<void()> onYesNo;
    } user;
    Messages::Install(&user);
    const struct {
        const char *file, *lock;
        bool isOpen;
    } cases[] = {
        {"5.docx", ".~lock.5.docx#", true},
        {"Осмотр.docx", "~$Осмотр.docx", true},
        {"Осмотры.docx", "~$смотры.docx", true},
        {"Заключение.docx", "~$ключение.docx", true},
        {"Заключение.xlsx", "~$Заключение.xlsx", true},
        {"5.docx", "~$15.docx", false},
    };
    for (const auto& [file, lock, isOpen] : cases) {
        Write(file, "old");
        Write(lock);
        user.questions.clear();
        user.answers = {-1};
        EXPECT_EQ(OutputFile::Ask(Path(file)).has_value(), !isOpen) << lock;
        EXPECT_EQ(user.questions.size(), isOpen) << lock;
        QFile::remove(Path(lock));
    }

    // The lock of a crashed word processor stays, and another document of the run has the free
    // name.
    Write(".~lock.5.docx#");
    user.answers = {0, 1};
    const auto files = OutputFile::Ask({Path("5.docx"), Path("5 (2).docx"), Path("Осмотр.docx")});
    EXPECT_EQ(files[0]->Path(), Path("5 (3).docx"));
    EXPECT_EQ(files[1]->Path(), Path("5 (2).docx"));
    EXPECT_EQ(files[2]->Path(), Path("Осмотр.docx"));

    user.answers = {0};
    user.onQuestion = [this] { QFile::remove(Path(".~lock.5.docx#")); };
    EXPECT_EQ(OutputFile::Ask(Path("5.docx"))->Path(), Path("5.docx"));

    // The word processor may lock the file only while the question is on the screen.
    user.answers = {-1};
    user.onYesNo = [this] { Write(".~lock.5.docx#"); };
    EXPECT_FALSE(OutputFile::Ask(Path("5.docx")));
    Messages::Install(&messages);
}

TEST_F(Files, TextsAreReadInTheirEncodingAndLines) {
    const struct {
        const char *name, *bytes, *lines;
    } cases[] = {
        {"UTF-8", "Приём\r\nврача", "Приём|врача"},
        {"byte order mark", "\xEF\xBB\xBFПриём", "Приём"},
        {"code page 1251", "\xCF\xF0\xE8\xB8\xEC", "Приём"},
        {"1251, only the last letter Russian", "abc \xDF", "abc Я"},
        {"every line end", "a\r\nb\rc\n\nd\n", "a|b|c||d"},
        {"empty", "", ""},
    };
    for (const auto& c : cases) {
        Write("text", c.bytes);
        EXPECT_EQ(ReadFileLines(Path("text")).join(u'|').toStdString(), c.lines) << c.name;
    }
    EXPECT_THROW(ReadFileLines(Path("none")), FileError);
    EXPECT_THROW(ReadTextFile(u"/proc/self/mem"_s), FileError) << "half a file is no file";
}
