/*
 * Checks what happens when a document, an export or a copied file is about to land on a file that
 * is already there. The fixture directs the writers to predictable names in the documents folder,
 * and StateOf() tells before and after whether the old file survived. Questions and their prepared
 * answers go through told, and files opened for the user are noted by shell. The later tests
 * follow the toolbar button and the packet, which may open an old file or write a numbered one
 * beside it.
 */
#include "db/upkeep/folders.h"
#include "export/windows/exportwindows.h"
#include "formats/docx.h"
#include "grid/boxes/choosefile.h"
#include "grid/columns/fieldsconfig.h"
#include "grid/dialogs/listfile.h"
#include "grid/editing/records.h"
#include "office/windows/officewindows.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/filetransfer.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/values/date.h"

#include <QAbstractButton>
#include <QDir>
#include <QLineEdit>

#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Notes the paths in the order they were opened and starts no program.
struct OpeningHost : FakeHost {
    void OpenFileInShell(const QString& path, const QString&) override { opened += path; }
    QStringList opened;
};

/// Every writer is told to write "Вера.docx", or the like, into the documents folder.
struct ExistingFiles : Records {
    // The data folder is a member, so it is set before this body asks for the documents folder.
    // The windows are installed and the settings stored before the grid opens.
    ExistingFiles() {
        InstallGridWindows(OfficeWindows() + ExportWindows());
        QDir().mkpath(GetDocumentsFolder());
        QDir().mkpath(folder.filePath(u"другая"_s));
        Write(folder.filePath(u"Письмо.docx"_s), WordTemplate(u"<p>{Name '?'Name}</p>"_s));
        Set(u"1.qdfMain.ExportToWord.Template"_s, u"Письмо.docx"_s);
        Set(u"1.qdfMain.ExportToWord.FileFormula"_s, u"[Name]"_s);
        Set(u"1.qdfMain.ExportToHtml.Template"_s, u"нет.htm"_s);
        SaveRegSetting(u"1.qdfMain.Documents"_s, u"1|Письмо.docx||[Name]|1|"_s);
        Open(u"qdfMain"_s);
    }
    ~ExistingFiles() override {
        // The open windows go first, while the grid they work on still exists.
        UnloadFormsExcept({});
        InstallGridWindows({});
    }

    static void Write(const QString& path, const QByteArray& bytes) {
        QFile file(path);
        // ASSERT_TRUE leaves just this helper, not the test that called it. The file is closed
        // when the function returns.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    /// What a document holds, and which file a database is: its contents change all the time.
    static QByteArray StateOf(const QString& path) {
        // A database is known by its inode. stat() follows symbolic links, so a link to the open
        // database yields the number of the database itself, and a replaced link shows up as a
        // change. Another file yields its bytes, and one that can't be opened an empty array.
        if (DbFile::KindOf(path) != DbFile::Kind::Unknown) {
            struct stat file {};
            ::stat(QFile::encodeName(path).constData(), &file);
            return QByteArray::number(qulonglong(file.st_ino));
        }
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    static void Click(const char* name) {
        // The click goes to the window opened last, 8 pixels from the left edge and halfway down,
        // where a wide check box takes it too.
        auto& button =
            *LoadedWindows().last()->findChild<QAbstractButton*>(QLatin1StringView(name));
        user.Click({button, {8, button.height() / 2}});
    }
    /// Types the path into the box of a dialog and presses OK.
    std::function<void(const QString&)> Dialog(const QString& key, const QString& box) {
        // The key and the box name are captured by copy, because the returned function runs long
        // after this call has ended. It closes the dialog even when the export was refused and the
        // dialog stayed open.
        return [=, this](const QString& file) {
            OpenGridWindow(key, {grid, grid.MainGrid()});
            LoadedWindows().last()->findChild<QLineEdit*>(box)->setText(file);
            Click("cmdOK");
            UnloadFormsExcept({});
        };
    }

    OpeningHost shell;
    DataFolderForTests dataFolder{folder.path()};
};

}  // namespace

TEST_F(ExistingFiles, AreReplacedOnlyWhenTheUserAgreesAndDatabasesNever) {
    using Path = const QString&;
    // Eleven writers meet seven kinds of existing file, 77 pairs in all. Some writers ignore the
    // path they are given, as their settings lead to the same name: the formula [Name] gives
    // "Вера" for the current record.
    const struct {
        const char* name;
        QString extension;
        std::function<void(Path)> write;
        bool asks = true;  ///< Otherwise the file dialog has asked before.
    } writers[] = {
        {"button", u".docx"_s, [&](Path) { DocumentByTemplate(u"Письмо.docx"_s, &grid); }},
        {"packet", u".docx"_s,
         [&](Path) {
             OpenGridWindow(u"DocumentsPacket"_s, {grid, grid.MainGrid()});
             Click("cmdOK");
         }},
        {"document by template", u".docx"_s, Dialog(u"NewWordDoc"_s, u"txtFileOrFolder"_s)},
        {"a file for each record", u".docx"_s,
         [&](Path) {
             OpenGridWindow(u"NewWordDoc"_s, {grid, grid.MainGrid()});
             // The check box may be folded away. The label is clicked only then, as another click
             // could hide it again.
             if (!LoadedWindows()
                      .last()
                      ->findChild<QAbstractButton*>(u"chkEachRecord"_s)
                      ->isVisible())
                 Click("lblMore");
             Click("chkEachRecord");
             Click("cmdOK");
             UnloadFormsExcept({});
             // The dialog remembers the tick. Without this reset the next round's click would take
             // it off.
             Set(u"1.qdfMain.ExportToWord.EachRecord"_s, u"0"_s);
         }},
        {"table to Word", u".docx"_s, Dialog(u"ExportToWord"_s, u"txtFile"_s)},
        {"table to Excel", u".xlsx"_s, Dialog(u"ExportToExcel"_s, u"txtFile"_s)},
        {"table to HTML", u".htm"_s, Dialog(u"ExportToHtml"_s, u"txtFile"_s)},
        {"table to CSV", u".csv"_s, Dialog(u"ExportToCsv"_s, u"txtFile"_s)},
        {"list", u".txt"_s,
         [&](Path file) {
             shell.chosenFile = file;
             SaveListFile(ListFile::FromText(u"a"_s), {});
         },
         false},
        {"columns", u".ini"_s,
         [&](Path file) { ChooseFile([&] { SaveFieldsConfig(grid.MainGrid(), {}); }, file); }},
        {"copied file", u".jpg"_s,
         [&](Path file) {
             // The source has the same name in another folder, so the copy is bound to meet the
             // existing file.
             const QString source = folder.filePath(u"другая/"_s + QFileInfo(file).fileName());
             Write(source, "scan");
             FileTransfer(GetDocumentsFolder(), {source}).Copy(source);
         }},
    };
    const struct {
        const char* name;
        std::function<void(Path)> make;
        bool isDocument = false;
    } files[] = {
        {"document", [](Path file) { Write(file, "Диагноз дописан врачом"); }, true},
        {"protected document",
         [](Path file) {
             // The text is the same as above, but the owner may only read it. It must stay without
             // a question, even when the answer would be "yes".
             Write(file, "Диагноз дописан врачом");
             QFile::setPermissions(file, QFile::ReadOwner);
         }},
        {"link to the open database", [&](Path file) { QFile::link(path, file); }},
        {"hard link to the open database",
         [&](Path file) {
             // A hard link has a path of its own and can't be told from the database by name. Both
             // share one inode.
             ASSERT_EQ(
                 ::link(QFile::encodeName(path).constData(), QFile::encodeName(file).constData()),
                 0);
         }},
        {"other database", [](Path file) { DbFile::Create(file); }},
        {"damaged database",
         [](Path file) { Write(file, "SQLite format 3" + QByteArray(5000, '\0')); }},
        {"Jet database",
         [](Path file) {
             // The length is given because the bytes contain zeros, at which a plain C string
             // would end: 4 bytes and 15 letters make 19. The rest is padded with blanks to 99.
             Write(file, QByteArray("\0\1\0\0Standard Jet DB", 19).leftJustified(99));
         }},
    };
    for (const auto& writer : writers) {
        for (const auto& existing : files) {
            const QString file = GetDocumentsFolder() + u"Вера"_s + writer.extension;
            existing.make(file);
            const QByteArray before = StateOf(file);
            const std::string place = std::string(writer.name) + " onto " + existing.name;
            told.questions.clear();
            // With the answer "no" nothing may change. The number of questions is compared with a
            // bool: one for an ordinary document, none for the protected file and the databases.
            told.answer = false;
            if (writer.asks) {
                writer.write(file);
                EXPECT_EQ(StateOf(file), before) << place;
                EXPECT_EQ(told.questions.size(), existing.isDocument) << place;
            }
            // With the answer "yes" the ordinary document alone is replaced.
            told.answer = true;
            writer.write(file);
            EXPECT_EQ(StateOf(file) != before, existing.isDocument) << place;
            // Files written beside the old one go too, so the next pair starts with an empty
            // folder. Removing a link leaves the database it leads to.
            for (const QFileInfo& each : QDir(GetDocumentsFolder()).entryInfoList(QDir::Files))
                QFile::remove(each.filePath());
        }
    }
    // The open database was the target of two kinds of link in every round and still has its three
    // patients.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s).toInt(), 3);
}

TEST_F(ExistingFiles, AreOpenedByTheButtonThatWouldHaveReplacedThem) {
    DocumentByTemplate(u"Письмо.docx"_s, &grid);
    const QString file = GetDocumentsFolder() + u"Вера.docx"_s;
    Write(file, "Диагноз дописан врачом");
    // Here "no" doesn't end the matter: the button opens the old document instead of a new one, so
    // the same path is noted twice.
    told.answer = false;
    DocumentByTemplate(u"Письмо.docx"_s, &grid);
    EXPECT_EQ(shell.opened, QStringList({file, file}));
    EXPECT_EQ(StateOf(file), "Диагноз дописан врачом");

    // The word processor shows it already. In front of the others it would pass for the new one.
    Write(GetDocumentsFolder() + u".~lock.Вера.docx#"_s, {});
    // The lock file beside the document means that it is open already. The count stays at two, so
    // nothing is opened again.
    DocumentByTemplate(u"Письмо.docx"_s, &grid);
    EXPECT_EQ(shell.opened.size(), 2);
}

/// While "Вера.docx" was open elsewhere, others were made beside it.
TEST_F(ExistingFiles, AreOpenedByTheButtonInTheirNewestVersion) {
    told.answer = false;
    const auto change = [](const QString& name, int minute) {
        const QString path = GetDocumentsFolder() + name;
        Write(path, "Диагноз дописан врачом");
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // The time is set after the text is written, since writing would move it to the present.
        // Qt needs an open file for this.
        file.setFileTime(Values::MakeDate(2026, 12, 9, 12, minute), QFile::FileModificationTime);
    };
    // The files pile up from step to step. At equal times the higher number wins, so (10) beats
    // (2), while (3) is older and loses. The names with (мама) and (2) (2) are the newest at
    // minute 3 but don't count as versions of "Вера.docx". A fresh change brings (2) and then the
    // plain name back to the front.
    const struct {
        QString changed;
        int minute;
        QString opened;
    } steps[] = {
        {u"Вера.docx"_s, 1, u"Вера.docx"_s},
        {u"Вера (2).docx"_s, 2, u"Вера (2).docx"_s},
        {u"Вера (10).docx"_s, 2, u"Вера (10).docx"_s},
        {u"Вера (3).docx"_s, 1, u"Вера (10).docx"_s},
        {u"Вера (мама).docx"_s, 3, u"Вера (10).docx"_s},
        {u"Вера (2) (2).docx"_s, 3, u"Вера (10).docx"_s},
        {u"Вера (2).docx"_s, 4, u"Вера (2).docx"_s},
        {u"Вера.docx"_s, 5, u"Вера.docx"_s},
    };
    for (const auto& [changed, minute, opened] : steps) {
        change(changed, minute);
        DocumentByTemplate(u"Письмо.docx"_s, &grid);
        EXPECT_EQ(QFileInfo(shell.opened.last()).fileName(), opened);
    }
}

TEST_F(ExistingFiles, OfAPacketAreAskedAboutOnce) {
    // The last two have the same name.
    SaveRegSetting(u"1.qdfMain.Documents"_s,
                   u"1|Письмо.docx||[Name]|0|\r1|Письмо.docx||'a'|0|\r1|Письмо.docx||'a'|0|"_s);
    for (const QString& name : {u"Вера.docx"_s, u"a.docx"_s})
        Write(GetDocumentsFolder() + name, "Диагноз дописан врачом");
    // "No" has to come first, because "yes" replaces the text that is looked for below. One
    // question covers both old files. "No" keeps "a.docx" and leads to "a (2).docx" beside it.
    for (const bool answer : {false, true}) {
        told.questions.clear();
        told.answer = answer;
        OpenGridWindow(u"DocumentsPacket"_s, {grid, grid.MainGrid()});
        Click("cmdOK");
        EXPECT_EQ(told.questions.size(), 1);
        EXPECT_EQ(StateOf(GetDocumentsFolder() + u"a.docx"_s) == "Диагноз дописан врачом", !answer);
        EXPECT_TRUE(QFile::exists(GetDocumentsFolder() + u"a (2).docx"_s));
    }
}

TEST_F(ExistingFiles, AreNotSharedByTwoButtons) {
    Write(folder.filePath(u"Справка.docx"_s), WordTemplate(u"<p>{City '?'City}</p>"_s));
    // Two buttons, separated by "~", use different templates, and both documents would be called
    // "Вера.docx" after the patient.
    Set(u"1.qdfMain.ToolbarFullString"_s,
        u"UDB1|||||1|DocumentByTemplate|Письмо.docx|~UDB2|||||1|DocumentByTemplate|Справка.docx|"_s);
    // The grid is opened anew after the toolbar has been stored.
    Open(u"qdfMain"_s);
    DocumentByTemplate(u"Письмо.docx"_s, &grid);
    DocumentByTemplate(u"Справка.docx"_s, &grid);
    // Without a question the second button gets a name of its own, to which the template's name is
    // added.
    EXPECT_EQ(told.questions, QStringList());
    EXPECT_EQ(QDir(GetDocumentsFolder()).entryList(QDir::Files).join(u'|'),
              u"Вера, Справка.docx|Вера.docx"_s);
}
