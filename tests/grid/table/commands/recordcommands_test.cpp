#include "grid/table/commands/recordcommands.h"

#include "grid/columns/fieldsconfig.h"
#include "grid/editing/records.h"

#include <QClipboard>
#include <QFile>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

struct RecordCommands : Records {
    void Paste(GridControl& rows, const QString& text) {
        QGuiApplication::clipboard()->setText(text);
        PasteRecordFromClipboard(grid, rows);
    }
    bool LoadColumns(const QByteArray& text) {
        QFile file(folder.filePath(u"поля.ini"_s));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        return LoadFieldsConfig(grid.MainGrid(), file.fileName());
    }
};

}  // namespace

TEST_F(RecordCommands, PasteLeavesOutOnlyWhatMustStayUnique) {
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN CityCode INTEGER"_s);
    db.Con().Execute(u"CREATE UNIQUE INDEX CityCode ON tblMain (CityCode)"_s);
    Open(u"qdfMain"_s);
    for (const QString& unfit :
         {u"<born>вчера</born>"_s, u"<Name>"_s + QString(51, u'я') + u"</Name>"_s})
        Paste(grid.MainGrid(), u"<City>Ржев</City>"_s + unfit);
    EXPECT_EQ(told.boxes.size() + told.errors.size(), 2);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 3) << "all or nothing";
    Paste(grid.MainGrid(),
          u"<ID>1</ID>\r\n<born></born><Name>Ия <City></Name><City>Ржев</City>"
          "<Paid>Да</Paid><CityCode>7</CityCode><NameCalc>4</NameCalc>"_s);
    EXPECT_EQ(Current(u"ID"_s), u"4");
    EXPECT_EQ(Value(u"SELECT Name & '|' & City & '|' & Born & CityCode FROM tblMain "
                    "WHERE ID = 4 AND Paid"_s),
              u"Ия <City>|Ржев|"_s);
}

TEST_F(RecordCommands, PasteAddsNothingFromOtherTexts) {
    Open(u"qdfMain"_s);
    told.answer = false;
    for (const QString& text : {u"Анна"_s, u"<>"_s, u"<Price>5</Price>"_s,
                                u"<Drug>Йод</Drug><Dose>1</Dose><Name>Йод</Name>"_s})
        Paste(grid.MainGrid(), text);
    EXPECT_EQ(told.boxes.size(), 3);
    EXPECT_EQ(told.questions.size(), 1);
    db.SetUser({.id = 1, .name = u"Гость"_s, .role = u"Гость"_s});
    Paste(grid.MainGrid(), u"<Name>Ия</Name>"_s);
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|11 12 22");
    EXPECT_FALSE(told.statuses.contains(u"Запись вставлена"));
}

TEST_F(RecordCommands, NewRowsOfASubTableBelongToTheRecordAbove) {
    db.Con().Execute(u"CREATE UNIQUE INDEX OnePrice ON tblVisits (MainID, Price)"_s);
    Open(u"qdfMain"_s);
    grid.GoToRecord(u"2"_s);
    grid.RquerySub();
    DuplicateRecord(grid, *grid.GetCurrentSubGrid(), 2);
    Paste(*grid.GetCurrentSubGrid(), u"<MainID>1</MainID><Notes>осмотр</Notes>"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits WHERE MainID = 2"_s), 4);
    EXPECT_EQ(grid.GetCurrentSubGrid()->FindColumn(u"Notes"_s)->Text(), u"осмотр");
    EXPECT_EQ(told.errors + told.boxes, QStringList());
}

TEST_F(RecordCommands, AColumnFileIsStoredButShowsNoHiddenField) {
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}});
    Open(u"qdfMain"_s);
    EXPECT_FALSE(LoadColumns("[tblVisits]\r\nGridColVisible:Born=0"));
    EXPECT_FALSE(LoadColumns("[qdfMain]\r\n\x01\xff"));
    EXPECT_FALSE(LoadColumns(""));
    EXPECT_EQ(told.boxes.size(), 3);

    ASSERT_TRUE(LoadColumns("[qdfMain]\r\nGridColVisible:Born=0 City=1\r\nGridColWidth:Name=3000"));
    EXPECT_FALSE(grid.MainGrid().FindColumn(u"City"_s)->Visible());
    EXPECT_TRUE(Stored(u"7.qdfMain.GridColVisible"_s).contains(u"Born=0"));
    EXPECT_TRUE(Stored(u"7.qdfMain.GridColWidth"_s).contains(u"Name=3000"));
}
