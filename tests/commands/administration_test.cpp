/*
 * Tests the administrator's commands that delete stored reports, copy user settings and remove
 * duplicate records, without any real window. Program stands in for the host: it notes what a
 * command proposes and answers with the checked value of the test, while MessageLog answers yes to
 * questions and keeps all messages. The effect is then read from the settings and tables
 * themselves.
 */
#include "commands/duplicates.h"
#include "commands/settingscopies.h"
#include "commands/storedreports.h"
#include "db/fakeview.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/saverecord.h"

using namespace Qt::StringLiterals;

namespace {

struct Administration : Practice {
    struct Program : FakeHost {
        RecordView* GetCurrentGrid() override { return grid; }
        std::optional<Checked> ChooseChecked(const ChecklistChoice& choice) override {
            proposedUser = choice.userName;
            ticked = choice.ticked;
            return FakeHost::ChooseChecked(choice);
        }
        // Passes the call on to the real command. The leading colons are needed: without them the
        // method would call itself without end.
        void OfferOwnSettings(const std::vector<int>& userIds) override {
            ::OfferOwnSettings(userIds);
        }
        RecordView* grid = nullptr;
        QString proposedUser;
        std::vector<int> ticked;
    };

    Administration() { messages.answer = true; }

    int Count(const QString& condition) {
        return Value(u"SELECT COUNT(*) FROM "_s + condition).toInt();
    }

    Program program;
    MessageLog messages;
};

}  // namespace

TEST_F(Administration, DeletesTheReportsThatWereTicked) {
    const QString report = u"<txtReportTitle>%1</txtReportTitle>"_s;
    db.StoreSetting(u"Report10"_s, report.arg(u"Долги"_s));
    db.StoreSetting(u"Report2"_s, report.arg(u"Врачи; 'итоги'"_s));
    db.StoreSetting(u"Report1"_s, report.arg(u"Долги"_s));
    DeleteStoredReports();
    // The reports are offered by number, 1, 2, 10, although they were stored in another order and
    // text sorting would put 10 before 2. So index 2 below is Report10, and Report1 with the same
    // title has to survive.
    EXPECT_EQ(program.offered, QStringList({u"Долги"_s, u"Врачи; 'итоги'"_s, u"Долги"_s}));
    EXPECT_EQ(messages.questions, QStringList());

    // Of two with the same title only the one that was ticked.
    program.checked = Checked{.items = {2}};
    DeleteStoredReports();
    EXPECT_EQ(messages.boxes, QStringList{u"Отчет успешно удален."_s});
    EXPECT_EQ(Stored(u"Report10"_s), QString());
    EXPECT_NE(Stored(u"Report1"_s), QString());
    program.checked = Checked{.items = {0, 1}};
    DeleteStoredReports();
    EXPECT_EQ(messages.boxes.last(), u"Было удалено отчетов: 2.");
    EXPECT_EQ(Count(u"tblSettings"_s), 0);
}

TEST_F(Administration, CopiesAllSettingsOfAUser) {
    db.StoreOwnSetting(u"1.VisibleTabs"_s, u"a"_s);
    db.StoreOwnSetting(u"1.tblMain.GridColWidth"_s, u"b"_s);
    // Begins with the same digit as user 1, but belongs to user 12 and must not be copied.
    db.StoreOwnSetting(u"12.VisibleTabs"_s, u"c"_s);
    // Differs from the copied name only in case. It has to be replaced, not left beside a second
    // entry.
    db.StoreOwnSetting(u"3.visibletabs"_s, u"old"_s);
    db.StoreOwnSetting(u"3.KeepPoz"_s, u"1"_s);
    // Анна, Гость, Пётр
    program.checked = Checked{.items = {1, 2}, .userName = u"Гость"_s};
    CopyAllSettingsToOtherUser(u"Гость"_s);
    EXPECT_EQ(messages.boxes,
              QStringList{u"Все настройки пользователя 'Гость', содержащиеся в БД, были успешно "
                          u"откопированы пользователям: 'Гость;Пётр'."_s});
    EXPECT_EQ(Stored(u"3.VisibleTabs"_s), u"a");
    EXPECT_EQ(Stored(u"3.tblMain.GridColWidth"_s), u"b");
    EXPECT_EQ(Stored(u"3.KeepPoz"_s), u"1");
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"a");
    EXPECT_EQ(db.GetDbSetting(u"3.VisibleTabs"_s), u"a");
    // Five settings were stored and only 3.tblMain.GridColWidth is new. Гость was also ticked as a
    // target, and copying his settings onto themselves changes nothing.
    EXPECT_EQ(Count(u"tblSettings"_s), 6);

    program.checked.reset();
    db.SetUser({.id = 2, .name = u"Анна"_s, .role = CDb::administratorRole.toString()});
    CopyAllSettingsToOtherUser({});
    EXPECT_EQ(program.proposedUser, u"Анна");

    db.SetUser({.id = 3, .name = u"Пётр"_s});
    CopyAllSettingsToOtherUser(u"Анна"_s);
    EXPECT_EQ(messages.boxes.size(), 1) << "rights are settings too";
}

TEST_F(Administration, OffersTheAdministratorsToolbarsToANewUser) {
    db.SetUser({.id = 2, .name = u"Анна"_s, .role = CDb::administratorRole.toString()});
    const auto add = [](const QString& name) {
        SaveRecord(u"tblUsers"_s, {}, {{u"UserName"_s, name}, {u"UserRole"_s, u"Гость"_s}});
    };
    add(u"Аглая"_s);
    EXPECT_EQ(messages.questions, QStringList()) << "there is nothing to copy";
    db.StoreOwnSetting(u"2.qdfMain.ToolbarFullString"_s, u"a"_s);
    program.checked = Checked{.items = {2}, .userName = u"Анна"_s};
    add(u"Вера"_s);
    ASSERT_EQ(messages.questions.size(), 1);
    EXPECT_TRUE(messages.questions[0].contains(u"(Вера)"));
    EXPECT_EQ(program.proposedUser, u"Анна");
    // The list is sorted by name, so the new user Вера stands at index 2, while her record has the
    // number 5, after Аглая with 4.
    EXPECT_EQ(program.ticked, std::vector{2}) << "Аглая, Анна, Вера, Гость, Пётр";
    EXPECT_EQ(Stored(u"5.qdfMain.ToolbarFullString"_s), u"a");
}

TEST_F(Administration, DeletesRecordsThatRepeatOthers) {
    struct Grid : FakeView {
        QStringList DataFields() const override { return fields; }
        QStringList fields;
    } grid;
    grid.table = u"qdfMain"_s;
    grid.boxes = {{.dataField = u"Name"_s, .caption = u"Имя"_s},
                  {.dataField = u"City"_s, .caption = u"Город"_s}};
    // City has a box but is missing from the fields of the view, so nothing may be asked or
    // deleted until it is added below.
    grid.fields = {u"ID"_s, u"Name"_s};
    program.grid = &grid;
    // Records 1 and 3 repeat each other, since case doesn't count, and the earlier one is deleted.
    // Record 2 has another city. The pairs 4 and 5 with Null and 6 and 7 with an empty city don't
    // count as duplicates, which leaves six of seven.
    for (const QString& values :
         {u"'Анна', 'Ржев'"_s, u"'Анна', 'Тверь'"_s, u"'АННА', 'Ржев'"_s, u"'Анна', Null"_s,
          u"'Анна', Null"_s, u"'Анна', ''"_s, u"'Анна', ''"_s})
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
    DeleteDuplicateAds({});
    EXPECT_EQ(messages.questions, QStringList());

    grid.fields += u"City"_s;
    DeleteDuplicateAds({});
    ASSERT_EQ(messages.questions.size(), 1);
    EXPECT_TRUE(messages.questions[0].contains(u"полей \"Имя\" и \"Город\" будут удалены"));
    EXPECT_EQ(messages.boxes, QStringList{u"Было удалено из базы записей: 1"_s});
    EXPECT_EQ(Count(u"tblMain WHERE ID = 1"_s), 0);
    EXPECT_EQ(Count(u"tblMain"_s), 6);

    DeleteDuplicateAds(u"Удалить дубли по домену 2 уровня..."_s);
    EXPECT_EQ(messages.errors.size(), 1) << "there is no such field";
}
