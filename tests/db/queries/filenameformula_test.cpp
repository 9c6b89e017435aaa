/*
 * Checks how file names and whole paths are built from a formula and a record. The fixture stores
 * one ordinary record, one whose values look like parts of a path and one with empty values, then
 * compares the results with exact paths. Text from a record must never add a folder, and a field
 * hidden from the user must not show up in a name.
 */
#include "db/queries/filenameformula.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/users/rights.h"

using namespace Qt::StringLiterals;

namespace {

struct FileNameFormulas : Practice {
    FileNameFormulas() {
        // The rows get the IDs 1 to 3 while records are counted from 0, so Record(1) is the one
        // with ID 2.
        for (const QString& values :
             {u"'Анна', 'Ржев'"_s, uR"('../../etc\x: "1"', '..')"_s, u"'', ''"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
        // The caption and the record's ID make the fallback name, such as "Пациенты 2".
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
        Set(u"Constants"_s, u"ARCHIVE|/srv/архив"_s);
    }
    // The base destructor leaves permissions alone, so they are cleared here for the next test.
    ~FileNameFormulas() override { db.SetPermissions({}); }

    static SourceRecord Record(int row) { return RowSource::ForTable(u"tblMain"_s).Record(row); }
    static QString Name(int row, const QString& formula) {
        return BuildFileNameByFormula(formula, u"/d"_s, Record(row), u".docx"_s,
                                      TellFault::InStatusBar);
    }

    struct Case {
        int row;
        QString formula;
        QString path;
    };
    MessageLog log;
};

}  // namespace

TEST_F(FileNameFormulas, ANameStaysInItsFolderAndGetsItsExtension) {
    // In the name of row 1 the slashes, the backslash and the quotes go and the colon turns into
    // an underscore. The ending .doc is kept as an extension, but .2024 is not taken for one, so
    // .docx is added.
    const Case cases[] = {
        {0, u"[ID] & '.doc'"_s, u"/d/1.doc"_s},
        {0, u"[Name] & ' 05.03.2024'"_s, u"/d/Анна 05.03.2024.docx"_s},
        {1, u"[Name]"_s, u"/d/....etcx_ 1.docx"_s},
        {2, u"[ID] & (SELECT Name FROM tblMain WHERE ID = 1)"_s, u"/d/3Анна.docx"_s},
        {1, u"ID & ''"_s, u"/d/2.docx"_s},
        {1, u"[City]"_s, u"/d/Пациенты 2.docx"_s},
        {2, u"[Name] & '.docx'"_s, u"/d/Пациенты 3.docx"_s},
    };
    for (const Case& each : cases)
        EXPECT_EQ(Name(each.row, each.formula), each.path) << qPrintable(each.formula);
    EXPECT_TRUE(log.statuses.isEmpty());

    // A broken formula still gives the fallback name, and the reason goes to the status bar. The
    // log has to be checked for emptiness before this call.
    EXPECT_EQ(Name(0, u"[Name] & & ("_s), u"/d/Пациенты 1.docx"_s);
    EXPECT_EQ(log.statuses.value(0), u"Имя файла по формуле не построилось: ОШИБКА В ФОРМУЛЕ"_s);
}

TEST_F(FileNameFormulas, OnlyTheFormulaNamesFolders) {
    // Slashes written in the formula part folders, while those from a field are dropped. The city
    // ".." becomes "_", so it can't lead up a folder. An empty city before '/a.docx' leaves
    // "a.docx" and not a path from the root, and a bare extension gives no path.
    const Case cases[] = {
        {0, u"'/srv/' & [City] & '/' & [Name]"_s, u"/srv/Ржев/Анна.docx"_s},
        {0, uR"('D:\Docs\..\' & [ID] & '.doc')"_s, u"D:/Docs/../1.doc"_s},
        {0, u"<ARCHIVE> & '/' & [ID]"_s, u"/srv/архив/1.docx"_s},
        {1, u"'/srv/' & [City] & '/' & [Name]"_s, u"/srv/_/....etcx_ 1.docx"_s},
        {1, u"'/srv/' & Replace([Name], '/', '-')"_s, u"/srv/..-..-etcx_ 1.docx"_s},
        {0, u"'/srv/' & (SELECT Name FROM tblMain WHERE ID = 2)"_s, u"/srv/....etcx_ 1.docx"_s},
        {2, u"[City] & '/a.docx'"_s, u"a.docx"_s},
        {2, u"'/srv/' & [Name] & '.docx'"_s, {}},
    };
    for (const Case& each : cases)
        EXPECT_EQ(BuildPathByFormula(each.formula, Record(each.row), u".docx"_s).value, each.path)
            << qPrintable(each.formula);
}

TEST_F(FileNameFormulas, AHiddenFieldGetsIntoNoName) {
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"tblMain|Name|NO"_s, {}));
    for (const QString& formula :
         {u"[Name]"_s, u"Name & ''"_s, u"[tblMain].[Name]"_s, u"SELECT Name FROM tblMain"_s})
        EXPECT_FALSE(Name(0, formula).contains(u"Анна")) << qPrintable(formula);
    // With Name hidden, the formula offered is built on City, the other text field of tblMain.
    EXPECT_EQ(TextFileFormula(Record(0).Source(), u".xlsx"_s), u"[City] & '.xlsx'"_s);
}
