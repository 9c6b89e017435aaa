/*
 * Checks how stored views are rebuilt from a table's columns plus stored formulas, and how a
 * single field is added to the SQL of a view. The tests call the rebuilding or editing functions
 * of the database that the fixture opens, then compare the view text in the catalogue with an
 * exact string. Statuses, errors and boxes shown on the way are gathered in one log. A refusal is
 * thus tested twice, by what the user is told and by the view text staying as it was.
 */
#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

// The log is a member, so it is constructed after the base class has set up the practice and
// destroyed before the practice goes.
struct TableViews : Practice {
    QString Text(const QString& view) { return db.Cat().ViewText(view); }

    MessageLog told;
};

}  // namespace

TEST_F(TableViews, AreMadeOfColumnsAndFormulas) {
    db.StoreFieldFormula(u"qdfVisits"_s, u"DoubleCalc"_s, u"Price * 2"_s);
    // The formula is stored with outer spaces and its own brackets. The view text must have the
    // spaces trimmed and one pair of brackets, whereas the bare Price * 2 gets a pair added.
    db.StoreFieldFormula(u"qdfVisits"_s, u"WhoCalc"_s,
                         u" (select Name FROM tblMain WHERE tblMain.ID = MainID) "_s);
    // Neither of the next two formulas may reach the view: one field lacks the Calc ending, the
    // other belongs to a view name that differs in one character. Both name a column that does not
    // exist, so picking up either would show.
    db.StoreFieldFormula(u"qdfVisits"_s, u"Other"_s, u"Missing"_s);
    db.StoreFieldFormula(u"qdf_isits"_s, u"StrangeCalc"_s, u"Missing"_s);
    ASSERT_TRUE(db.ReCreateView(u"qdfVisits"_s));
    EXPECT_EQ(Text(u"qdfVisits"_s),
              u"SELECT [ID], [MainID], [Price], [Notes], (Price * 2) AS [DoubleCalc], "
              "(select Name FROM tblMain WHERE tblMain.ID = MainID) AS [WhoCalc] FROM [tblVisits]");
    // The wording depends on the case: the first build speaks of creating, while the rebuild
    // below, with the view already there, reports a deletion first and then a re-creation.
    EXPECT_EQ(told.statuses, QStringList({u"Создание хранимого представления 'qdfVisits'"_s,
                                          u"Хранимое представление 'qdfVisits' создано"_s}));

    told.statuses.clear();
    // The view lists its columns by name, so the new one appears only after a rebuild. It comes
    // after the older columns and before the calculated ones.
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Room INTEGER"_s);
    ASSERT_TRUE(db.ReCreateView(u"qdfVisits"_s, u"qdfVisits"_s));
    EXPECT_EQ(GetTableFieldNames(u"qdfVisits"_s).join(u' '),
              u"ID MainID Price Notes Room DoubleCalc WhoCalc");
    EXPECT_EQ(told.statuses, QStringList({u"Удаляем хранимое представление 'qdfVisits'"_s,
                                          u"Пересоздание хранимого представления 'qdfVisits'"_s,
                                          u"Хранимое представление 'qdfVisits' пересоздано"_s}));
}

TEST_F(TableViews, StayWhenAFormulaIsBroken) {
    const QString before = Text(u"qdfMain"_s);
    // An unknown column makes the whole rebuild fail, unlike an unknown function, which a later
    // test covers.
    db.StoreFieldFormula(u"qdfMain"_s, u"AgeCalc"_s, u"Missing + 1"_s);
    EXPECT_FALSE(db.ReCreateView(u"qdfMain"_s));
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_EQ(Text(u"qdfMain"_s), before);
    // Only the view is held back by the failure; the faulty formula itself remains stored.
    EXPECT_EQ(db.GetFieldFormula(u"qdfMain"_s, u"AgeCalc"_s), u"Missing + 1");
    EXPECT_FALSE(db.ReCreateView(u"qdfMissing"_s));
}

TEST_F(TableViews, ShowAllRecordsAlthoughOneFormulaIsNotUnderstood) {
    // SQLite has no function of this name. The rebuild still succeeds, the column yields NULL, and
    // the user gets one box quoting the formula instead of an error.
    db.StoreFieldFormula(u"qdfVisits"_s, u"BadCalc"_s, u"Sound(Notes)"_s);
    db.StoreFieldFormula(u"qdfVisits"_s, u"GoodCalc"_s, u"Price * 2"_s);
    db.Con().Execute(u"INSERT INTO tblVisits (Price) VALUES (5)"_s);
    ASSERT_TRUE(db.ReCreateView(u"qdfVisits"_s, u"tblVisits"_s));
    // One query checks both columns: the row is found only if BadCalc is NULL, and Price 5 gives
    // GoodCalc 10.
    EXPECT_EQ(Value(u"SELECT GoodCalc FROM qdfVisits WHERE BadCalc IS NULL"_s).toInt(), 10);
    EXPECT_EQ(told.errors, QStringList());
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].contains(u"BadCalc = (Sound(Notes))"));
}

TEST_F(TableViews, SayWhoHoldsTheDatabase) {
    const QString before = Text(u"qdfMain"_s);
    Connection other;
    other.Open(path);
    // The second connection has the same file open, and its transaction keeps the first one from
    // changing the view.
    other.Begin();
    // With no busy timeout SQLite reports the lock at once instead of waiting for the other
    // connection.
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    EXPECT_FALSE(db.ReCreateView(u"qdfMain"_s));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Locked);
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].startsWith(u"ОШИБКА: ")) << told.boxes[0].toStdString();
    EXPECT_EQ(told.statuses.last(), told.boxes[0]);
    other.Rollback();
    EXPECT_EQ(Text(u"qdfMain"_s), before);
}

TEST_F(TableViews, TakeOneMoreField) {
    // The WHERE and ORDER BY parts show that new fields go into the select list, before FROM, and
    // leave the rest of the text alone.
    ASSERT_TRUE(CreateView(u"qdfMain"_s,
                           u"SELECT ID, Name FROM tblMain WHERE Paid = 0 ORDER BY Name DESC"_s));
    ASSERT_TRUE(db.AddFieldToView(u"qdfMain"_s, u"City"_s, u"Город"_s));
    ASSERT_TRUE(db.AddFieldToView(u"qdfMain"_s, u"LenCalc"_s, u"Длина"_s, u"LEN(Name)"_s));
    EXPECT_EQ(Text(u"qdfMain"_s),
              u"SELECT ID, Name, City, LEN(Name) AS LenCalc FROM tblMain "
              "WHERE Paid = 0 ORDER BY Name DESC");
    // The caption of a plain column is found under the table, although the field was added to the
    // view. The formula of a calculated one is kept under the view.
    EXPECT_EQ(db.GetFieldCaption(u"tblMain"_s, u"City"_s), u"Город");
    EXPECT_EQ(db.GetFieldFormula(u"qdfMain"_s, u"LenCalc"_s), u"LEN(Name)");

    EXPECT_FALSE(db.AddFieldToView(u"qdfMain"_s, u"BadCalc"_s, u"Нет"_s, u"Missing"_s));
    EXPECT_FALSE(db.AddFieldToView(u"qdfMissing"_s, u"City"_s, u"Город"_s));
    // A refused field must leave no caption behind, or the settings would describe a column that
    // the view does not have.
    EXPECT_EQ(Stored(u"qdfMain.BadCalc.Caption"_s), u"");
}

TEST_F(TableViews, KeepTheirJoinsAndStars) {
    ASSERT_TRUE(CreateView(u"qdfVisits"_s,
                           u"SELECT tblVisits.*, tblMain.Name AS WhoCalc FROM tblVisits "
                           u"LEFT JOIN tblMain ON MainID = tblMain.ID WHERE Price > 0"_s));
    const QString before = Text(u"qdfVisits"_s);
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Room INTEGER"_s);
    // The star already covers Room, so the call succeeds without touching the text. The rebuild
    // after it also keeps the join and the condition instead of writing out a plain column list.
    ASSERT_TRUE(db.AddFieldToView(u"qdfVisits"_s, u"Room"_s, u"Кабинет"_s));
    ASSERT_TRUE(db.ReCreateView(u"qdfVisits"_s));
    EXPECT_EQ(Text(u"qdfVisits"_s), before);
    EXPECT_EQ(GetTableFieldNames(u"qdfVisits"_s).join(u' '), u"ID MainID Price Notes Room WhoCalc");
}

TEST_F(TableViews, KeepTheColumnsThatOtherViewsNeed) {
    ASSERT_TRUE(CreateView(u"qdfNames"_s, u"SELECT ID, NameCalc FROM qdfMain"_s));
    const QString before = Text(u"qdfMain"_s);
    // The new text is valid by itself, but qdfNames reads NameCalc from this view. The change is
    // refused and the error names the dependent view.
    EXPECT_FALSE(ChangeViewSQL(u"qdfMain"_s, u"SELECT ID FROM tblMain"_s));
    EXPECT_TRUE(told.errors.value(0).contains(u"qdfNames"));
    EXPECT_EQ(Text(u"qdfMain"_s), before);
}
