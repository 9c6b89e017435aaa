/*
 * Tests conversion to and from the old Office formats, which runs an external program found
 * through PATH. The fixture replaces that program with small shell scripts, so missing, failing,
 * hanging or limited converters can be imitated. Saved files may be written only when the saver
 * finishes, so tests call Finish before looking at results. The last test needs a real LibreOffice
 * and is skipped without one.
 */
#include "formats/converter.h"

#include "formats/docx.h"
#include "formats/word/worddocument.h"
#include "util/files/fileerror.h"

#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

class Converter : public testing::Test {
protected:
    // The environment belongs to the whole process, so a changed PATH would reach later tests.
    ~Converter() override { qputenv("PATH", m_path); }

    /// Puts a shell script in the converter's place; without one there is no converter.
    void Install(const QByteArray& script) {
        // Only the temporary folder is searched from here on, which hides an installed
        // LibreOffice. The script sets the real PATH again for itself, as it needs commands such
        // as cp and mkdir.
        qputenv("PATH", folder.path().toUtf8());
        QFile::remove(File("soffice"));
        if (script.isEmpty())
            return;
        WriteDocumentFile(OutputFile::Own(File("soffice")),
                          "#!/bin/sh\nPATH='" + m_path + "'\n" + script);
        QFile::setPermissions(File("soffice"), QFile::ReadOwner | QFile::ExeOwner);
    }
    QString File(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }

    QTemporaryDir folder;
    Package letter =
        Package::FromBytes(WordTemplate(u"<p>'a '{Name Name}</p>"_s), PackageKind::Word);

private:
    QByteArray m_path = qgetenv("PATH");
};

TEST_F(Converter, TellsItsFailuresAndLeavesTheOldFile) {
    const std::pair<QByteArray, QString> cases[] = {
        {"", u"нужен LibreOffice"_s},
        {"exit 0", u"не смог создать"_s},
        {"mkdir out; echo garbage > out/0.doc", u"не смог создать"_s},
        {"sleep 100", u"не отвечает"_s}};
    WriteDocumentFile(OutputFile::Own(File("a.doc")), "old");
    for (const auto& [script, message] : cases) {
        Install(script);
        try {
            // Only the sleeping script gets the short limit; the others could fail it on a slow
            // machine and give the wrong message.
            OfficeFileSaver saver(PackageKind::Word, script.startsWith("sleep") ? 100ms : 60s);
            saver.Save(letter, OutputFile::Own(File("a.doc")));
            saver.Finish();
            ADD_FAILURE() << script.toStdString();
        } catch (const FileError& error) {
            EXPECT_TRUE(error.Text().contains(message)) << error.what();
        }
        EXPECT_EQ(ReadDocumentFile(File("a.doc")), "old");
    }
}

TEST_F(Converter, GetsNoMoreFilesAtOnceThanItTakes) {
    const QByteArray old = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1" +
                           QByteArray(reinterpret_cast<const char*>(u"WordDocument"), 24);
    WriteDocumentFile(OutputFile::Own(File("old")), old);
    // The script produces nothing when it gets more than 210 arguments. Options count too, so 210
    // files passed in one call together with any option would fail; the saver has to split them.
    // Each docx argument yields an old file of the same name without the final x.
    Install("[ $# -gt 210 ] && exit 0; mkdir -p out; for f in \"$@\"; do case $f in *.docx) cp '" +
            File("old").toUtf8() + "' out/${f%x};; esac; done");
    OfficeFileSaver saver(PackageKind::Word);
    for (int i = 0; i < 210; ++i)
        saver.Save(letter, OutputFile::Own(folder.filePath(u"%1.doc"_s.arg(i))));
    saver.Finish();
    EXPECT_EQ(QDir(folder.path()).entryList({u"*.doc"_s}).size(), 210);
}

TEST_F(Converter, IsNotGivenGarbage) {
    // Leaves a marker file if it runs, so its absence proves that the content was checked before
    // the converter started.
    Install("touch '" + File("started").toUtf8() + "'");
    WriteDocumentFile(OutputFile::Own(File("a.doc")), "just a text");
    EXPECT_THROW(OpenOfficeFile(File("a.doc"), PackageKind::Word), FileError);
    EXPECT_FALSE(QFile::exists(File("started")));
}

TEST_F(Converter, RefusesMoreRowsThanAnOldWorkbookHolds) {
    Install("exit 0");
    Package book;
    book.Put(u"book.xml"_s, "<workbook/>");
    book.Relate({}, u"officeDocument"_s, u"book.xml"_s);
    book.Relate(u"book.xml"_s, u"worksheet"_s, u"sheet.xml"_s);
    OfficeFileSaver saver(PackageKind::Excel);
    // Row 65536 is the last one an xls sheet can hold. The next one must be refused in Save
    // already, as Finish is not called here.
    book.Put(u"sheet.xml"_s, R"(<sheetData><row r="1"/><row r="65536"/></sheetData>)");
    EXPECT_NO_THROW(saver.Save(book, OutputFile::Own(File("a.xls"))));
    book.Put(u"sheet.xml"_s, R"(<sheetData><row r="1"/><row r="65537"/></sheetData>)");
    EXPECT_THROW(saver.Save(book, OutputFile::Own(File("a.xls"))), FileError);
}

TEST_F(Converter, FillsAnOldTemplateOnceForManyOldFiles) {
    // Has to come before Install, which takes the real program off the PATH.
    const QString real = QStandardPaths::findExecutable(u"soffice"_s);
    if (real.isEmpty())
        GTEST_SKIP() << "LibreOffice is not installed";
    SaveOfficeFile(letter, PackageKind::Word, OutputFile::Own(File("template.doc")));

    // Adds one line per start, then hands over to the real program. The two lines expected below
    // are one start for opening the template and one for both old files together; the docx needs
    // none.
    Install("echo >> '" + File("starts").toUtf8() + "'; exec " + real.toUtf8() + " \"$@\"");
    const Package source = OpenOfficeFile(File("template.doc"), PackageKind::Word);
    OfficeFileSaver saver(PackageKind::Word);
    // A leading dash could be taken for an option, and the extension in capitals must still mean
    // the old format.
    for (const char* name : {"-Иванов.doc", "Петров.DOC", "new.docx"}) {
        WordDocument document(source);
        document.Bookmarks().SetText(u"Name"_s, QString::fromUtf8(name));
        saver.Save(document.ToPackage(), OutputFile::Own(File(name)));
    }
    saver.Finish();
    EXPECT_EQ(ReadDocumentFile(File("starts")), "\n\n");
    EXPECT_EQ(DescribeDocx(File("new.docx")), "a new.docx\n--");
    const QByteArray old = ReadDocumentFile(File("Петров.DOC"));
    EXPECT_TRUE(IsCompoundFile(old));
    // Looks for the text as UTF-16: 12 characters are 24 bytes.
    EXPECT_TRUE(old.contains(QByteArrayView(reinterpret_cast<const char*>(u"a Петров.DOC"), 24)));
}

}  // namespace
