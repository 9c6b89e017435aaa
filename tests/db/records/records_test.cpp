/*
 * Checks how the db object counts, inserts and deletes records: the results it returns, the values
 * it stores and what it tells the user. The fixture adds three patients, StatusBar keeps the last
 * totals text, and MessageLog gathers statuses and boxes. Keys and values are passed as the text
 * of SQL literals, so several tests make sure that other SQL in their place has no effect.
 */
#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

struct Records : Practice {
    struct StatusBar : SilentHost {
        StatusBar() { Install(this); }
        void SetTotalsText(const QString& text) override { totals = text; }
        QString totals;
    };

    Records() {
        // Lowered first, so that AreDeleted can see which deletion raises it.
        db.SetCompactNeeded(false);
        for (const QString& name : {u"Анна"_s, u"Пётр"_s, u"Иван"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('%1')"_s.arg(name));
    }

    StatusBar bar;
    MessageLog told;
};

}  // namespace

TEST_F(Records, AreCounted) {
    EXPECT_EQ(db.CountTotal(u"tblMain"_s, u"Name = 'анна'"_s), 1);
    EXPECT_EQ(db.CountTotal(u"tblUsers"_s), 3);
    EXPECT_EQ(bar.totals, u"");
    // The third argument sends the total to the status bar; the counts above leave it empty.
    EXPECT_EQ(db.CountTotal(u"qdfMain"_s, {}, true), 3);
    EXPECT_EQ(bar.totals, u"всего 3 ");
    // Put between square brackets, this name would read as two tables and count their product. It
    // yields no count instead.
    EXPECT_EQ(db.CountTotal(u"tblMain], [tblUsers"_s), std::nullopt);
    EXPECT_EQ(db.CountTotal(u"tblMissing"_s), std::nullopt);
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::NoTable);
}

TEST_F(Records, AreStoredAsTheirFieldsHoldThem) {
    db.Con().Execute(
        u"CREATE TABLE tblAll (N INTEGER, D DOUBLE, C CURRENCY, V DATETIME, Y YESNO, "
        "S TEXT(10) WITH COMP, PhotoUrl TEXT(10) WITH COMP, L LONGTEXT WITH COMP)"_s);
    struct Case {
        QString field;
        QString value;
        QString stored;
    };
    // An empty result means that the value did not fit the field: text for a number, 31 February,
    // or SQL in place of a literal. Text is cut to ten characters after its doubled quotes are
    // resolved, so nine letters and one quote fit whole. The PhotoUrl value has 13 characters and
    // is dropped rather than cut. A time survives between # signs but not in the form 05.03.2024
    // 14:07.
    const Case cases[] = {
        {u"N"_s, u"5"_s, u"5"_s},
        {u"N"_s, u"abc"_s, u""_s},
        {u"N"_s, u" null "_s, u""_s},
        {u"D"_s, u"-2.5"_s, u"-2,5"_s},
        {u"D"_s, u"2,5"_s, u"2,5"_s},
        {u"D"_s, u"(SELECT 1)"_s, u""_s},
        {u"C"_s, u"1), (2"_s, u""_s},
        {u"V"_s, u"#2024-03-05 14:07:00#"_s, u"05.03.2024 14:07:00"_s},
        {u"V"_s, u"05.03.2024 14:07"_s, u"05.03.2024"_s},
        {u"V"_s, u"#2024-02-31#"_s, u""_s},
        {u"V"_s, u"#1# OR #"_s, u""_s},
        {u"Y"_s, u"true"_s, u"True"_s},
        {u"Y"_s, u"-1"_s, u"True"_s},
        {u"Y"_s, u""_s, u"False"_s},
        {u"S"_s, u"'Д''Артаньян'"_s, u"Д'Артаньян"_s},
        {u"S"_s, u"'Двенадцатибук'"_s, u"Двенадцати"_s},
        {u"S"_s, u"'Двенадцат'''"_s, u"Двенадцат'"_s},
        {u"S"_s, u"007"_s, u"007"_s},
        {u"S"_s, u"O'Neil"_s, u"O'Neil"_s},
        {u"PhotoUrl"_s, u"'C:\\Фото\\1.jpg'"_s, u""_s},
        {u"L"_s, u"'Д''Артаньян и три'"_s, u"Д'Артаньян и три"_s},
        {u"L"_s, u"NULL"_s, u""_s},
    };
    Transaction transaction(db.Con());  // nothing needs to reach the disk
    for (const auto& [field, value, stored] : cases) {
        SCOPED_TRACE(field.toStdString() + ' ' + value.toStdString());
        db.Con().Execute(u"DELETE FROM tblAll"_s);
        // A field that the table lacks does not stop the insert. The count below shows that "1),
        // (2" has not added a second row.
        ASSERT_TRUE(db.DoInsert(u"tblAll"_s, {{field, value}, {u"Missing"_s, u"1"_s}}));
        EXPECT_EQ(Values::ToText(Value(u"SELECT %1 FROM tblAll"_s.arg(field))), stored);
        EXPECT_EQ(db.CountTotal(u"tblAll"_s), 1);
    }
}

TEST_F(Records, AreAddedThroughAView) {
    EXPECT_TRUE(db.DoInsert(u"qdfMain"_s, {{u"Name"_s, u"'Ольга'"_s}, {u"NameCalc"_s, u"5"_s}}));
    EXPECT_EQ(bar.totals, u"всего 4 ");
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    // The unique index ignores case, for Cyrillic letters too, so this repeats the patient added
    // above.
    EXPECT_FALSE(db.DoInsert(u"qdfMain"_s, {{u"Name"_s, u"'ОЛЬГА'"_s}}));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Duplicate);
}

TEST_F(Records, AreDeleted) {
    auto deleted = db.DeleteRecord(u"qdfMain"_s, u"2"_s, u"ID"_s);
    EXPECT_TRUE(deleted.succeeded);
    EXPECT_EQ(deleted.count, 1);
    EXPECT_EQ(bar.totals, u"всего 2 ");
    EXPECT_EQ(told.statuses,
              QStringList({u"Удаляем запись из таблицы \"tblMain\"..."_s, u"Готово"_s}));

    deleted = db.DeleteRecords(u"tblMain"_s, u"Name"_s, u"'анна', 'Никто'"_s, true);
    EXPECT_EQ(deleted.count, 1);
    deleted = db.DeleteRecords(u"tblMain"_s, u"ID"_s, u"99"_s, true);
    EXPECT_TRUE(deleted.succeeded);
    // Only the calls with true as their last argument show a box, and they do so even when no
    // record matched.
    EXPECT_EQ(told.boxes,
              QStringList({u"Было удалено записей: 1"_s, u"Было удалено записей: 0"_s}));

    db.DeleteAllRecords(u"tblMain"_s);
    EXPECT_FALSE(db.CompactNeeded());
    EXPECT_EQ(db.DeleteAllRecords(u"tblUsers"_s).count, 3);
    EXPECT_TRUE(db.CompactNeeded());
}

TEST_F(Records, StayWhenTheKeyIsNoLiteral) {
    // A condition, a field name, a subquery and nothing at all. Taken as SQL, the key ID would
    // equal itself in every row and empty the table.
    for (const QString& key : {u"1) OR (1 = 1"_s, u"ID"_s, u"SELECT ID FROM tblMain"_s, u""_s}) {
        EXPECT_FALSE(db.DeleteRecord(u"tblMain"_s, key, u"ID"_s).succeeded) << key.toStdString();
        EXPECT_FALSE(db.DeleteRecords(u"tblMain"_s, u"ID"_s, key, true).succeeded);
        EXPECT_TRUE(CurrentError::Last());
    }
    EXPECT_FALSE(db.DeleteRecords(u"tblMain"_s, u""_s, u"1"_s).succeeded);
    EXPECT_EQ(told.boxes, QStringList());
    EXPECT_EQ(told.statuses.last(), u"Готово");
    EXPECT_EQ(db.CountTotal(u"tblMain"_s), 3);
}

TEST_F(Records, GoByTheThousandInOneStatement) {
    QStringList keys;
    Transaction transaction(db.Con());
    // The keys start at 10 to spare the three patients. Of the 5000 listed, those divisible by ten
    // exist, from 10 to 5000, which makes 500.
    for (int i = 10; i < 5010; ++i) {
        keys += QString::number(i);
        if (i % 10 == 0)
            db.Con().Execute(u"INSERT INTO tblMain (ID) VALUES (%1)"_s.arg(i));
    }
    EXPECT_EQ(db.DeleteRecords(u"tblMain"_s, u"ID"_s, keys.join(u", "_s)).count, 500);
    EXPECT_EQ(db.CountTotal(u"tblMain"_s), 3);
}
