/*
 * Exports tables to CSV and compares the whole content: separators, quoting, captions, totals,
 * encoding and permissions. Most tests set the shared options, export a table and decode the file
 * as windows-1251; the UTF-8 and failure tests compare raw bytes instead.
 */
#include "export/writers/csv.h"

#include "db/fulldisk.h"
#include "export/exportpractice.h"

#include <QDir>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

struct CsvFiles : ExportPractice {
    QString Exported(const QString& table, const QString& condition = {}) {
        EXPECT_TRUE(ExportToCsv(RowSource::ForTable(table, condition), options));
        return QStringDecoder("windows-1251")(Bytes(options.file.Path()));
    }

    // The folder does not exist yet, so the first export has to create it. Two missing levels, as
    // in a/b/c.csv below, are a failure.
    CsvExport options{.file = OutputFile::Own(folder.filePath(u"новая/файл.csv"_s))};
};

TEST_F(CsvFiles, NoValueFallsIntoTwoFieldsOrLines) {
    db.Con().Execute(
        u"UPDATE tblMain SET Born = #1992-02-29#, Paid = True, Name = 'а; б,\tв.\r\nг', "
        u"City = Null WHERE ID = 1"_s);
    options.captions = false;
    // Inside text, the separator and line breaks give way to a single space, even next to another
    // space. A date cannot lose its dots, so it is quoted when the separator is a dot. An empty
    // separator acts as a semicolon.
    const std::pair<QString, QString> cases[] = {{u";"_s, u"1;29.02.1992;а б,\tв. г;;1"_s},
                                                 {{}, u"1;29.02.1992;а б,\tв. г;;1"_s},
                                                 {u"Tab"_s, u"1\t29.02.1992\tа; б, в. г\t\t1"_s},
                                                 {u"."_s, u"1.\"29.02.1992\".а; б,\tв г..1"_s},
                                                 {u"б,"_s, u"1б,29.02.1992б,а; \tв. гб,б,1"_s}};
    for (const auto& [separator, line] : cases) {
        options.separator = separator;
        EXPECT_EQ(Exported(u"tblMain"_s, u"ID = 1"_s), u"\r\n%1\r\n"_s.arg(line));
    }
}

TEST_F(CsvFiles, CaptionsAndTotalsStandApartFromTheRecords) {
    Set(u"tblVisits.Notes.Caption"_s, u"Размер \"XL\""_s);
    options.separator = u","_s;
    options.totals = true;
    // A decimal comma clashes with the comma separator, so 10,5 is quoted, and quotes inside a
    // caption are doubled. The total is 30 + 10.5, written with the column's two decimals, unlike
    // the record values.
    EXPECT_EQ(Exported(u"tblVisits"_s, u"MainID = 1"_s),
              u"\"ID\",\"MainID\",\"Цена\",\"Размер \"\"XL\"\"\"\r\n\r\n"
              u"1,1,30,\r\n2,1,\"10,5\",\r\n\r\n,,\"40,50\",\r\n"_s);
    options.totals = options.captions = false;
    EXPECT_EQ(Exported(u"tblVisits"_s, u"ID = 0"_s), u"\r\n"_s);
}

TEST_F(CsvFiles, ALateCharacterBeyondTheCodePageMakesTheWholeFileUtf8) {
    // The long text puts the character that windows-1251 lacks far behind the start, so the file
    // must become UTF-8 from its first byte, with a byte order mark. The folder may hold only the
    // finished file afterwards.
    const QString longText(70'000, u'я');
    db.Con().Execute(u"UPDATE tblVisits SET Notes = '%1' WHERE ID = 1"_s.arg(longText));
    db.Con().Execute(u"UPDATE tblVisits SET Notes = '≥ 5' WHERE ID = 3"_s);
    options.captions = false;
    Exported(u"tblVisits"_s);
    EXPECT_TRUE(Bytes(options.file.Path()) ==
                u"\uFEFF\r\n1;1;30;%1\r\n2;1;10,5;\r\n3;2;20;≥ 5\r\n"_s.arg(longText).toUtf8());
    EXPECT_TRUE(told.statuses.join(u' ').contains(u"UTF-8"));
    EXPECT_EQ(QDir(folder.filePath(u"новая"_s)).entryList(QDir::Files).size(), 1);
}

TEST_F(CsvFiles, HiddenFieldsAndRecordsStayOut) {
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"tblMain|City|NO"_s, u"tblMain|Name|=|Анна|NO"_s));
    EXPECT_EQ(Exported(u"tblMain"_s),
              u"\"ID\";\"Born\";\"Name\";\"Paid\"\r\n\r\n1;;Вера;0\r\n3;;Борис;0\r\n"_s);
}

TEST_F(CsvFiles, AFailureIsToldAndLeavesTheOldFile) {
    Exported(u"tblVisits"_s);
    const QByteArray before = Bytes(options.file.Path());
    const RowSource rows = RowSource::ForTable(u"tblMain"_s);
    {
        // Lives only for this block, so the checks after it run without the full disk.
        const FullDisk full(20);
        EXPECT_FALSE(ExportToCsv(rows, options));
    }
    EXPECT_EQ(Bytes(options.file.Path()), before);
    EXPECT_FALSE(ExportToCsv(rows, {.file = OutputFile::Own(folder.filePath(u"a/b/c.csv"_s))}));
    EXPECT_EQ(told.boxes.filter(u"Не удалось записать файл"_s).size(), 2);
}

}  // namespace
