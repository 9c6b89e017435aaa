/*
 * Checks what a grid column takes over from its field: settings, joins, formulas, masking and the
 * handling of empty unique values. The fixture builds a view over two tables and points the grid
 * at it, but does not open it. Each test first stores its settings or changes the tables, then
 * calls OpenGrid, and only then looks at the columns, because they are what the opening made of
 * the settings.
 */
#include "db/practice.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"

using namespace Qt::StringLiterals;

namespace {

struct FieldColumns : Practice {
    FieldColumns() {
        db.SetNoUser();
        db.Con().Execute(
            u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblMain.Name AS NameCalc, "
            u"[Price] * 2 AS TwiceCalc, tblMain.City AS CityCalc FROM tblVisits "
            u"LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s);
        // No MainID is given, so the left join finds no tblMain record and NameCalc and CityCalc
        // are null in this row.
        db.Con().Execute(u"INSERT INTO tblVisits (Price, Notes) VALUES (12.5, 'x')"_s);
        grid.SetDbTable(u"qdfVisits"_s);
    }
    GridColumn& Column(const QString& field) const { return *grid.MainGrid().FindColumn(field); }
    QString Tag(const QString& field, const QString& key) const {
        return GetTagValue(&Column(field), key);
    }

    MyGrid grid;
};

}  // namespace

TEST_F(FieldColumns, AreWhatTheirFieldsAre) {
    // Settings stored under tblVisits have to reach the columns of the view qdfVisits, while the
    // colour is stored for the view itself.
    Set(u"tblVisits.Price.Caption"_s, u"Цена"_s);
    Set(u"tblVisits.Price.Format"_s, u"Денежный"_s);
    Set(u"tblVisits.Price.Required"_s, u"-1"_s);
    Set(u"tblVisits.Price.EditMask"_s, u"[0-9]*"_s);
    Set(u"tblVisits.LinkButtons"_s, u"Notes=2 Price=4"_s);
    Set(u"1.qdfVisits.Price.BackColor"_s, u"255"_s);
    grid.OpenGrid();

    const GridColumn& price = Column(u"Price"_s);
    EXPECT_EQ(price.Caption(), u"Цена");
    EXPECT_EQ(price.NumberFormat(), u"Currency");
    EXPECT_TRUE(price.Required());
    EXPECT_EQ(price.EditMask(), u"[0-9]*");
    // The lowest byte of the number is red, so 255 gives red; read in the order of a QRgb it would
    // be blue.
    EXPECT_EQ(price.Style().backColor, QColor(Qt::red));
    EXPECT_EQ(Tag(u"Price"_s, u"LinkButton"_s), u"4");
    EXPECT_TRUE(Column(u"ID"_s).Locked());
    EXPECT_EQ(Column(u"MainID"_s).Width(), 960);
    EXPECT_TRUE(Column(u"Notes"_s).WrapText());
}

TEST_F(FieldColumns, KnowWhereCalculatedValuesComeFrom) {
    // NameCalc and CityCalc come through the same join, so this setting alone explains why
    // CityCalc can be edited below and NameCalc cannot.
    Set(u"qdfVisits.CityCalc.OtherTableFieldInput"_s, u"1"_s);
    grid.OpenGrid();
    EXPECT_EQ(Tag(u"TwiceCalc"_s, u"Formula"_s), u"Price * 2");
    // A plain field of a joined table has no formula. Its origin is in Join instead:
    // tblVisits.MainID points to tblMain.ID, and the value is tblMain.Name.
    EXPECT_EQ(Tag(u"NameCalc"_s, u"Formula"_s), QString());
    EXPECT_EQ(Column(u"NameCalc"_s).Join().table, u"tblMain");
    EXPECT_EQ(Column(u"NameCalc"_s).Join().field, u"Name");
    EXPECT_EQ(Column(u"NameCalc"_s).Join().foreignKey, u"MainID");
    EXPECT_EQ(Column(u"NameCalc"_s).Join().key, u"ID");
    EXPECT_TRUE(Column(u"TwiceCalc"_s).Locked());
    EXPECT_TRUE(Column(u"NameCalc"_s).Locked());
    EXPECT_FALSE(Column(u"CityCalc"_s).Locked());
}

// The format of a number must not take the place of the cover.
TEST_F(FieldColumns, CoverConfidentialNumbers) {
    Set(u"tblVisits.Price.Confidential"_s, u"1"_s);
    Set(u"tblVisits.Price.Format"_s, u"Денежный"_s);
    grid.OpenGrid();
    // Price is read while the current cell is in another column.
    grid.MainGrid().SetCol(Column(u"ID"_s).ColIndex());
    EXPECT_EQ(Column(u"Price"_s).Text(), u"*****");
}

// The settings of this view say nothing of the table's secrets, nor of what it needs.
TEST_F(FieldColumns, CoverASecretAndRequireAFieldInEveryViewOfItsTable) {
    // The two settings sit under different names, one under the table and one under a view, and
    // both must hold in all three sources of the loop. Name stays readable, which shows that the
    // cover falls on the secret field and not on the whole row.
    Set(u"tblMain.City.Confidential"_s, u"1"_s);
    Set(u"qdfMain.Name.Required"_s, u"1"_s);
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Вера', 'Ржев')"_s);
    db.Con().Execute(u"CREATE VIEW qdfTowns AS SELECT ID, City, City AS Town, Name FROM tblMain"_s);
    for (const QString& table : {u"tblMain"_s, u"qdfMain"_s, u"qdfTowns"_s}) {
        grid.SetDbTable(table);
        grid.OpenGrid();
        EXPECT_EQ(Column(u"City"_s).Text(), u"*****") << table.toStdString();
        EXPECT_EQ(Column(u"Name"_s).Text(), u"Вера") << table.toStdString();
        EXPECT_TRUE(Column(u"Name"_s).Required()) << table.toStdString();
    }
    // Only qdfTowns has this column, and it is still open as the last of the loop. An alias must
    // not uncover the field behind it.
    EXPECT_EQ(Column(u"Town"_s).Text(), u"*****");
}

// Several records may leave a unique field empty, where the file lets them.
TEST_F(FieldColumns, EmptyUniqueFieldsToNullWhereTheFileHasIt) {
    db.Con().Execute(
        u"CREATE TABLE tblCodes (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"Code TEXT(9), Card TEXT(9) NOT NULL)"_s);
    db.Con().Execute(u"CREATE UNIQUE INDEX Code ON tblCodes (Code)"_s);
    db.Con().Execute(u"CREATE UNIQUE INDEX Card ON tblCodes (Card)"_s);
    db.Con().Execute(u"INSERT INTO tblCodes (Code, Card) VALUES ('1', '1')"_s);
    grid.SetDbTable(u"tblCodes"_s);
    grid.OpenGrid();
    // Each pass opens the cell, empties its text and commits it, so the two fields are written one
    // after the other to the same record.
    for (const QString& field : {u"Code"_s, u"Card"_s}) {
        grid.MainGrid().SetCol(Column(field).ColIndex());
        ASSERT_TRUE(grid.MainGrid().SetEditActive(true));
        grid.MainGrid().SetEditText({});
        EXPECT_TRUE(grid.CommitPending()) << field.toStdString();
        EXPECT_TRUE(Column(field).Unique());
    }
    // In SQL a null never equals '', so this one count tells the two stored forms apart.
    EXPECT_EQ(Value(u"SELECT COUNT(1) FROM tblCodes WHERE Code IS NULL AND Card = ''"_s), 1);
}
