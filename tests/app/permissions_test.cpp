#include "db/users/userrules.h"
#include "settings/permissions/frmpermissions.h"
#include "usersettingdialogs.h"

using namespace Qt::StringLiterals;

namespace {

struct PermissionEditor : UserSettingDialogs {
    /// Runs `work` while the dialog is open, and cancels it if it is open still.
    static void Edit(int userId, const std::function<void()>& work) {
        RunProgram({[=] { frmPermissions::FormOpen(userId); }, work,
                    [] { CloseFormByName(u"frmPermissions"_s); }});
    }
    static bool IsOpen() { return IsFormLoaded(u"frmPermissions"_s); }
};

}  // namespace

TEST_F(PermissionEditor, TheUserSeesAndChangesWhatHisRulesLeaveHim) {
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Сидоров', 'Ржев')"_s);
    db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
    db.StoreFieldCaption(u"qdfMain"_s, u"Name"_s, u"Имя"_s);
    Edit(olga, [] {
        Press("cmdFieldsPermissionsAdd");
        user.Type(u"tblMain\tBorn\tНедоступно"_s);
        Press("cmdRecordsPermissionsAdd");
        user.Type(u"tblMain\tCity\t\tКлин\tНедоступно"_s);
        Press("cmdRecordsPermissionsAdd");
        user.Type(u"Пац\tим\tСодержит\tСидор\tТолько просмотр"_s);
        Press("cmdOK");
    });
    EXPECT_EQ(told.boxes + told.errors, QStringList());
    EXPECT_TRUE(Stored(u"4.RecordsPermissions"_s).contains(u"qdfMain|Name|"));
    SignIn(olga, CDb::userRole);
    EXPECT_FALSE(Column(u"Born"_s).Visible());
    EXPECT_EQ(Table().RecordCount(), 2);
    EXPECT_TRUE(MayChange(u"qdfMain"_s, 1));
    EXPECT_FALSE(MayChange(u"qdfMain"_s, 2) || MayChange(u"qdfMain"_s, 3));
    EXPECT_THROW(StorePermissionRules(olga, {}), DbError);
    EXPECT_THROW(CopyPermissionRules(ivan, {olga}), DbError);
}

TEST_F(PermissionEditor, RefusesRulesThatCannotBeRead) {
    const std::pair<QString, bool> cases[] = {
        {u"tblMain|Born|>|когда-то|NO"_s, false},
        {u"tblMain|ID|=|много|RO"_s, false},
        {u"tblMain|Gone|=|1|NO"_s, false},
        {u"tblGone|ID|=|1|NO"_s, false},
        {u"tblMain||=|1|NO"_s, false},
        {u"tblMain|Name|=|А|Б|NO"_s, false},
        {u"tblMain|Born|>|Сегодня|NO"_s, true},
        {u"tblMain|NameCalc|>|5|NO"_s, true},
        {u"tblMain|Name|=||RO"_s, true},
        {u"tblMain|ID|=|1|"_s, false},
    };
    for (const auto& [rule, isTaken] : cases) {
        Set(u"4.RecordsPermissions"_s, rule);
        bool closed = false;
        Edit(olga, [&] {
            Press("cmdOK");
            closed = !IsOpen();
        });
        EXPECT_EQ(closed, isTaken) << qPrintable(rule);
        EXPECT_EQ(Stored(u"4.RecordsPermissions"_s), rule);
    }
}

TEST_F(PermissionEditor, StoresWhatIsShownThoughAnotherProgramChangedIt) {
    Set(u"4.FieldsPermissions"_s, u"tblMain|City|NO"_s);
    Edit(olga, [this] {
        db.Con().Execute(u"DELETE FROM tblSettings"_s);
        Press("cmdOK");
    });
    EXPECT_EQ(Stored(u"4.FieldsPermissions"_s), u"tblMain|City|NO");
}

TEST_F(PermissionEditor, OkStoresWhatWasEnteredForEachUserAndCancelNothing) {
    for (const bool stores : {false, true}) {
        Edit(olga, [&] {
            Press("cmdFieldsPermissionsAdd");
            user.Type(u"tblMain\tBorn\tНедоступно"_s);
            ChooseUser(ivan);
            Press("cmdRecordsPermissionsAdd");
            user.Type(u"tblMain\tCity\t\tКлин\tНедоступно"_s);
            ChooseUser(guest);
            // Another administrator restricts somebody whom this one only looks at.
            Set(u"1.FieldsPermissions"_s, u"tblMain|City|NO"_s);
            ChooseUser(olga);
            Press(stores ? "cmdOK" : "cmdCancel");
        });
        EXPECT_EQ(Stored(u"4.FieldsPermissions"_s), stores ? u"tblMain|Born|NO" : u"");
        EXPECT_EQ(Stored(u"5.RecordsPermissions"_s), stores ? u"tblMain|City|=|Клин|NO" : u"");
        EXPECT_EQ(Stored(u"1.FieldsPermissions"_s), u"tblMain|City|NO");
    }
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}

TEST_F(PermissionEditor, ACopyReplacesTheRulesAndNamesEachTarget) {
    Set(u"5.RecordsPermissions"_s, u"tblMain|Name|<>|иван;Иванов|RO"_s);
    Set(u"4.FieldsPermissions"_s, u"tblMain|City|NO"_s);
    copying.source = u"Иван"_s;
    copying.targets = {u"Иван"_s, u"Ольга"_s};
    Edit(olga, [] {
        Press("cmdCopyToUser");
        Press("cmdOK");
    });
    EXPECT_EQ(copying.offered, (QStringList{u"Гость"_s, u"Иван"_s, u"Ольга"_s}));
    EXPECT_EQ(Stored(u"4.RecordsPermissions"_s), u"tblMain|Name|<>|Ольга;Иванов|RO");
    EXPECT_EQ(Stored(u"4.FieldsPermissions"_s), QString());
    EXPECT_EQ(told.boxes, QStringList(u"Все права доступа пользователя 'Иван' были успешно "
                                      u"откопированы пользователям: 'Ольга'."_s));
}

TEST_F(PermissionEditor, OffersNoAdministrator) {
    Edit(petr, [] { EXPECT_EQ(The<ComboBox>("cboUser").currentData(), guest); });
    db.Con().Execute(u"DELETE FROM tblUsers WHERE UserRole <> 'Администратор'"_s);
    Edit(petr, [] { EXPECT_FALSE(The<QPushButton>("cmdOK").isEnabled()); });
}
