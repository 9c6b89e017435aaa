/*
 * Checks the structure of a database, mends what can be mended without asking and tells the rest
 * in one message. CheckDbStructureWhenDue decides by a stored version and date whether to run, and
 * CheckDbStructure does the work and returns false in the tests where something remains to be
 * told. The tests first damage the practice database by SQL, partly past the program's own
 * dialect, and then look at columns, views, settings and the texts that the Box collected. A file
 * is checked once in a run, so a test that needs several checks must copy it.
 */
#include "db/upkeep/structurecheck.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/columns.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/tables/tables.h"
#include "util/values/clock.h"

using namespace Qt::StringLiterals;

namespace {

struct StructureCheck : Practice {
    struct Box : MessageLog {
        // The title is kept besides the text, because it carries the number of complaints.
        void ShowMessage(const QString& text, Icon, const QString& title) override {
            boxes += text;
            titles += title;
        }
        QStringList titles;
    };

    void Execute(const QStringList& statements) {
        for (const QString& sql : statements)
            db.Con().Execute(sql);
    }
    QString DefaultOf(const QString& table, const QString& field) {
        return FindTableColumn(table, field)->defaultValue;
    }

    Box told;
};

}  // namespace

TEST_F(StructureCheck, RunsWeeklyAndForEachVersion) {
    // Today is 31 May. A check on 25 May is six days old and still holds, one on 24 May is seven
    // days old and is due again. A different version, an unreadable date or no entry at all also
    // makes it due.
    const struct {
        QString last;
        QString after;
    } cases[] = {
        {{}, u"3.27|2024-05-31"_s},
        {u"3.27|2024-05-25"_s, u"3.27|2024-05-25"_s},
        {u"3.27|2024-05-24"_s, u"3.27|2024-05-31"_s},
        {u"3.26|2024-05-31"_s, u"3.27|2024-05-31"_s},
        {u"3.27|вчера"_s, u"3.27|2024-05-31"_s},
    };
    const Values::ClockForTests clock(QDateTime(QDate(2024, 5, 31), {}, Qt::UTC));
    const QString setting = u"LastSuccessStructureCheck"_s;
    int file = 0;
    for (const auto& [last, after] : cases) {
        // Each case gets its own file, since a file that has been checked would be passed over for
        // the rest of this run.
        const QString copy = folder.filePath(QString::number(++file));
        DbFile::Copy(db.Con(), copy);
        db.Con().Close();
        db.Con().Open(copy);
        db.StoreOwnSetting(setting, last);
        // For a user with the ordinary role the check must not run, so the setting stays as it
        // was; without a user the same call does the work.
        db.SetUser({.id = 3, .role = CDb::userRole.toString()});
        CheckDbStructureWhenDue(u"3.27"_s);
        EXPECT_EQ(Stored(setting), last);
        db.SetNoUser();
        CheckDbStructureWhenDue(u"3.27"_s);
        EXPECT_EQ(Stored(setting), after) << last.toStdString();
    }
    // The same file again in this run: nothing is checked, nothing written.
    EXPECT_FALSE(CheckDbStructure());
    EXPECT_EQ(told.boxes, QStringList());
}

TEST_F(StructureCheck, MendsWhatOtherProgramsChanged) {
    // Run writes to the file directly, so Paid is created without the ban on NULL that the check
    // adds later; that leaves room for the NULL inserted below.
    db.Con().File().Run("CREATE TABLE tblForeign (Paid YESNO)");
    // Price should have neither a default nor a ban on NULL, and texts should hold '' in place of
    // NULL. The row gives only Born, so City and Code start out as NULL. The doubled brackets in
    // the view are to be reduced to one pair.
    Execute({
        u"CREATE TABLE tblOdd (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Price DOUBLE "
        u"NOT "
        u"NULL DEFAULT 5, City TEXT(50) WITH COMP, Code TEXT(50) WITH COMP, Born DATETIME NOT NULL)"_s,
        u"CREATE UNIQUE INDEX Code ON tblOdd (Code)"_s,
        u"INSERT INTO tblOdd (Born) VALUES (#2001-12-31#)"_s,
        u"CREATE VIEW qdfOdd AS SELECT tblOdd.*, ((Price + 1)) AS MoreCalc FROM tblOdd"_s,
        u"CREATE TABLE [Paste Errors] (Field0 TEXT(50) WITH COMP)"_s,
    });
    db.Con().File().Run("INSERT INTO tblForeign VALUES (NULL)");

    // False, because the required date field Born is not mended but only told of.
    EXPECT_FALSE(CheckDbStructure());
    EXPECT_EQ(DefaultOf(u"tblOdd"_s, u"Price"_s), QString());
    EXPECT_TRUE(IsFieldNullable(u"tblOdd"_s, u"Price"_s));
    EXPECT_EQ(DefaultOf(u"tblOdd"_s, u"City"_s), u"\"\"");
    EXPECT_FALSE(IsFieldNullable(u"tblOdd"_s, u"City"_s));
    // The NULL already stored had to become an empty text before the field could refuse NULL.
    EXPECT_EQ(Value(u"SELECT City FROM tblOdd"_s), u""_s);
    // Its index would refuse a second empty text.
    EXPECT_TRUE(IsFieldNullable(u"tblOdd"_s, u"Code"_s));
    EXPECT_TRUE(Value(u"SELECT Code FROM tblOdd"_s).isNull());
    // The same holds for yes/no fields, where the stored NULL becomes 0.
    EXPECT_FALSE(IsFieldNullable(u"tblForeign"_s, u"Paid"_s));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblForeign WHERE Paid = 0"_s), 1);
    EXPECT_TRUE(GetViewDefinition(u"qdfOdd"_s).contains(u", (Price + 1) AS MoreCalc"));
    EXPECT_FALSE(TableExists(u"Paste Errors"_s));
    EXPECT_EQ(
        told.boxes.value(0).section(u'\n', 0, 1),
        u"• Поля даты и времени не должны быть обязательными на уровне СУБД (таблица tblOdd поле "
        u"Born)! Настройки по структуре рекомендуется делать только из программы.\n");
}

TEST_F(StructureCheck, TellsTheAdministratorWhatRemains) {
    // One table breaks several rules at once: its name lacks the prefix, three field names are not
    // allowed, and ID stands last. The view adds a name without its own prefix.
    Execute({
        u"CREATE TABLE Clients ([Дата] DATETIME, [Order Date] DATETIME, [Date] DATETIME, ID "
        u"AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY)"_s,
        u"CREATE VIEW Main AS SELECT Name, ID FROM tblMain"_s,
    });
    EXPECT_FALSE(CheckDbStructure());
    const QString text = told.boxes.value(0);
    for (const QString& part :
         {u"'tbl' (таблица 'Clients')!"_s,
          u"'Дата' в таблице 'Clients' является недопустимым, т.к. "
          u"содержит русские буквы!"_s,
          u"'Order Date' в таблице 'Clients' является недопустимым, т.к. содержит пробелы!"_s,
          u"'Date' в таблице 'Clients' является недопустимым, т.к. это зарезервированное слово!"_s,
          u"'ID' в таблице 'Clients' должно обязательно находиться на первом месте!"_s,
          u"'qdf' (представление 'Main')!"_s})
        EXPECT_TRUE(text.contains(part)) << part.toStdString() << '\n' << text.toStdString();
    // The title counts seven complaints, one more than the parts looked for above.
    EXPECT_TRUE(told.titles.value(0).endsWith(u"(7)"));
}

TEST_F(StructureCheck, CutsALongListAndCountsWhatItShows) {
    // Forty tables with wrong names give far more text than fits into one message.
    for (int i = 0; i < 40; ++i)
        db.Con().Execute(u"CREATE TABLE Table%1 (Price DOUBLE)"_s.arg(i));
    EXPECT_FALSE(CheckDbStructure());
    const QString text = told.boxes.value(0);
    // The list is cut so that the whole message, with its closing advice, has exactly 1024
    // characters. The number in the title is that of the bullets shown and not of all that was
    // found.
    EXPECT_EQ(text.size(), 1024);
    EXPECT_TRUE(text.contains(u" ...\n\nРешите"));
    EXPECT_TRUE(told.titles.value(0).endsWith(u"(%1)"_s.arg(text.count(u'•'))));
}

TEST_F(StructureCheck, DeletesSettingsOnlyOfWhatIsGoneForSure) {
    // The view joins on tblMain.City, and the column is dropped afterwards, so the view exists but
    // can't be opened. Which fields it has is then unknown, and settings for them must not be
    // taken for leftovers.
    Execute({
        u"CREATE TABLE tblCities (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Name "
        u"TEXT(50) "
        u"WITH COMP)"_s,
        u"CREATE VIEW qdfCities AS SELECT tblCities.*, tblMain.Paid FROM tblCities LEFT JOIN "
        u"tblMain "
        u"ON tblCities.Name = tblMain.City"_s,
        u"ALTER TABLE tblMain DROP COLUMN City"_s,
    });
    // A setting goes when its table or field is certainly missing. In LIKE the underscore stands
    // for any character, so a pattern made from tblO_d would also match tblOld, whose setting has
    // to stay. In tblVisits.tblMain.Sort the middle part names a table and not a field.
    const struct {
        QString name;
        bool stays;
    } settings[] = {
        {u"tblVisits.Phone.Caption"_s, false},
        {u"tblVisits.phone.Mask"_s, false},
        {u"tblVisits.Notes.Caption"_s, true},
        {u"tblVisits.tblMain.Sort"_s, true},
        {u"tblVisits.GridColWidth"_s, true},
        // Only the view has it, and shares its settings.
        {u"tblMain.NameCalc.Formula"_s, true},
        {u"qdfMain.Name.Caption"_s, true},
        // The view can't be opened at the moment.
        {u"qdfCities.AgeCalc.Formula"_s, true},
        {u"tblCities.AgeCalc.Formula"_s, true},
        {u"qdfGone.Name.Caption"_s, true},
        // Its table is there, and the view can be made anew from this.
        {u"qdfVisits.SumCalc.Formula"_s, true},
        {u"tblO_d.Name.Caption"_s, false},
        {u"tblO_d.Totals"_s, false},
        {u"tblG_ne.Name.Caption"_s, false},
        {u"tblOld.Totals"_s, true},
    };
    for (const auto& [name, stays] : settings)
        db.StoreOwnSetting(name, u"1"_s);
    // The deletion has to be confirmed; one question covers all settings, as the count below
    // shows.
    told.answer = true;
    EXPECT_TRUE(CheckDbStructure());
    for (const auto& [name, stays] : settings)
        EXPECT_EQ(Stored(name), stays ? u"1"_s : QString()) << name.toStdString();
    EXPECT_EQ(told.questions.size(), 1);
    EXPECT_EQ(db.GetDbSetting(u"tblO_d.Totals"_s), QString());
}
