/*
 * Table-driven checks of functions that rewrite stored setting texts from an older form into the
 * present one. A row pairs a converter with an old text and the text expected from it, and one
 * loop runs the converter on both, so a conversion has to be right and must also leave its own
 * result alone. The helpers build the trigger XML and stand in for the lookup of field names, so
 * the converters run here on plain strings without a database. A second test checks how a lookup
 * source is split into table and field, and which link button a field name suggests.
 */
#include "db/upkeep/upgradetexts.h"

#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Knows two captions and answers a null string for others. UpgradeTreeLevels then keeps the level
// as it was, which the third level of the first row, "Нет такого", relies on.
QString FieldOf(const QString& caption) {
    return caption == u"Город" ? u"City"_s : caption == u"Врач" ? u"DoctorID"_s : QString();
}
// Binds FieldOf, because the table below holds pointers to functions with a single text argument.
QString TreeLevels(const QString& text) {
    return UpgradeTreeLevels(text, FieldOf);
}

// The three values go in through one arg call, which replaces in a single pass, so a %1 inside sql
// stays text and is not taken for a placeholder. An empty operationType leaves no blank line, as
// the line break belongs to the value and not to the template.
QString Trigger(const QString& when, const QString& sql, const QString& operationType = {}) {
    return u"\r\n<Trigger>\r\n<TurnOn>-1</TurnOn>\r\n<When>%1</When>\r\n<Field></Field>\r\n%2"
           u"<Sql>%3</Sql>\r\n</Trigger>"_s.arg(when, operationType, sql);
}
const QString declaration = u"<?xml version=\"1.0\" encoding=\"cp1251\"?>"_s;
// Ends with its own line break because Trigger puts it directly in front of the Sql element.
const QString sqlType = u"<OperationType>SQL</OperationType>\r\n"_s;

}  // namespace

TEST(UpgradeTexts, BringOldSettingsToThePresentFormOnce) {
    // Differs from the old text of the "operation type" row by the OperationType line alone, so
    // that row shows both the value that is added and its place before Sql.
    const QString newTrigger = declaration + Trigger(u"WhenInsert"_s, u"DELETE"_s, sqlType);
    // The tail of a separator item, the same before and after. The new item takes over the name
    // mnuFileItems3, and the separator moves on to mnuFileItems4.
    const QString separator = u"Caption=\"-\" Visible=\"1\" Enabled=\"1\" />"_s;
    const struct {
        const char* what;
        QString (*upgrade)(const QString&);
        // Old and present entries can stand in one text. In the reminders row "Раз в день|+7"
        // becomes "=|NOW +7" and "<= now" is split into "<=|now", both with a leading 1, while the
        // entry that already starts with 1 and the short "a|b" pass through unchanged.
        QString old;
        // Equal to old where the converter must keep its hands off: levels of today, text that is
        // no trigger, two sub-tables, and XML without menu items.
        QString now;
    } cases[] = {
        {"levels of fields, others stay", TreeLevels,
         u"1|Город|x|По возрастанию\r2|Врач|x|По убыванию\r3|Нет такого|x|По возрастанию"_s,
         u"City|Ascending|FromTable\rDoctorID|Descending|FromTable\r3|Нет такого|x|По возрастанию"_s},
        {"levels of today", TreeLevels, u"City|Ascending|FromTable"_s,
         u"City|Ascending|FromTable"_s},

        {"two triggers", UpgradeTriggers,
         u"FOR INSERT DO UPDATE tblMain SET Flag=1; for update do DELETE FROM tblLog"_s,
         declaration + Trigger(u"WhenInsert"_s, u"UPDATE tblMain SET Flag=1"_s) +
             Trigger(u"WhenUpdate"_s, u"DELETE FROM tblLog"_s)},
        {"a statement without a phrase keeps its beginning, a text its semicolon", UpgradeTriggers,
         u"FOR UPDATE DO UPDATE tblMain SET Note='a;b %1'; UPDATE tblMain SET Flag=1"_s,
         declaration + Trigger(u"WhenUpdate"_s, u"UPDATE tblMain SET Note='a;b %1'"_s) +
             Trigger(u"WhenUpdate"_s, u"UPDATE tblMain SET Flag=1"_s)},
        {"triggers of no kind", UpgradeTriggers, u"что-то"_s, u"что-то"_s},
        {"operation type", AddOperationTypes, declaration + Trigger(u"WhenInsert"_s, u"DELETE"_s),
         newTrigger},

        {"buttons", UpgradeToolbar,
         u"Open|Открыть|Открыть файл|UNDEFINED|1|C:\\Doc.txt;New|Новая|Добавить|GENERATEDoc|0|"_s,
         u"Open|Открыть|Открыть файл|UNDEFINED|1|1|OpenFile|C:\\Doc.txt|~"
         u"New|Новая|Добавить|NEWDoc|0|1|||"_s},
        {"one button with commas in its tip", UpgradeToolbar, u"A|B|раз, два, три|I|1|"_s,
         u"A|B|раз, два, три|I|1|1|||"_s},

        {"reminders, each for itself", UpgradeReminders,
         u"tblMain|Date|Раз в день|+7|Показать форму|*~tblMain|Born|Раз в минуту|<= now|A|B~"
         u"tblMain|City|Раз в день|LIKE 'Рж%'|A|B~1|tblMain|Date|=|NOW|A|B~a|b"_s,
         u"1|tblMain|Date|=|NOW +7|Показать форму|*~1|tblMain|Born|<=|now|A|B~"
         u"1|tblMain|City|LIKE|'Рж%'|A|B~1|tblMain|Date|=|NOW|A|B~a|b"_s},

        {"one sub-table", AddReadOnlyFlag, u"qdfExams|Один-ко-многим|PatientID|=|ID|"_s,
         u"qdfExams|Один-ко-многим|PatientID|=|ID||0"_s},
        {"two sub-tables", AddReadOnlyFlag, u"a|b|c|d|e|f\ra|b|c|d|e|f"_s,
         u"a|b|c|d|e|f\ra|b|c|d|e|f"_s},

        {"menu item", AddClearDbItem, u"<Menu Name=\"mnuFileItems3\" "_s + separator,
         u"<Menu Name=\"mnuFileItems3\" Caption=\"Очистить базу данных...\" Visible=\"1\" "
         u"Enabled=\"1\" Command=\"ClearDb\" Parameter=\"\" />\r\n<Menu Name=\"mnuFileItems4\" "_s +
             separator},
        {"menu", UpgradeMenu,
         u"<Menus>\r\n<Menu Name=\"mnuFile\" Caption=\"&Файл\" Visible=\"1\" Enabled=\"0\" "
         u"Command=\"\" Parameter=\"\" />\r\n  <Menu Name=\"mnuOpen\" Caption=\"Открыть...\" "
         u"Visible=\"0\" Enabled=\"1\" Command=\"OpenDb\" Parameter=\"C:\\1.mdb\" />\r\n</Menus>"_s,
         u"mnuFile|1|0|&Файл||\r\nmnuOpen|0|1|Открыть...|OpenDb|C:\\1.mdb"_s},
        {"XML that is no menu", UpgradeMenu, u"<Menus>"_s, u"<Menus>"_s},
    };
    for (const auto& [what, upgrade, old, now] : cases) {
        EXPECT_EQ(upgrade(old), now) << what;
        // A second run must change nothing. A converter that only appends would fail here: the
        // sub-table ending in "||0" would get another "|0".
        EXPECT_EQ(upgrade(now), now) << what;
    }
}

TEST(UpgradeTexts, TellSourcesAndButtons) {
    const std::optional<LookupTableAndField> source = SplitLookupSource(u"tblDoctors.FullName"_s);
    // Stops the test on an empty result, since the next lines dereference it.
    ASSERT_TRUE(source);
    EXPECT_EQ(source->table, u"tblDoctors");
    EXPECT_EQ(source->field, u"FullName");
    // Not a plain table and field: a name without a dot, a whole query, an expression of two
    // fields, and a table name that lacks the tbl of the accepted example.
    for (const QString& other : {u"tblDoctors"_s, u"SELECT Name FROM tblDoctors"_s,
                                 u"tblA.City & tblA.Name"_s, u"Doctors.Name"_s})
        EXPECT_FALSE(SplitLookupSource(other)) << other.toStdString();

    // The numbers are the integer values of the buttons, so renumbering them breaks this test.
    // "Notes" hints at no kind of link and gets 1, the same as the file and document names.
    const std::pair<QString, int> buttons[] = {{u"Photo File"_s, 1},  {u"Document2"_s, 1},
                                               {u"HomePageURL"_s, 2}, {u"E-mail"_s, 3},
                                               {u"Fax"_s, 4},         {u"Notes"_s, 1}};
    for (const auto& [field, button] : buttons)
        EXPECT_EQ(int(GuessLinkButton(field)), button) << field.toStdString();
}
