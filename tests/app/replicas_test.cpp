#include "settings/upkeep/frmcreatereplica.h"
#include "settings/upkeep/frmsynchronize.h"
#include "usersettingdialogs.h"
#include "util/files/paths.h"

#include <QCheckBox>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

struct ReplicaDialogs : UserSettingDialogs {
    ReplicaDialogs() {
        Set(u"Multiuser"_s, u"1"_s);
        Set(u"DbVersion"_s, u"1000"_s);
        db.SetUser({.id = anna, .name = u"Анна"_s, .role = CDb::administratorRole.toString()});
        told.answer = true;
    }
    ~ReplicaDialogs() override { db.CloseConnection(); }

    static void Tick(const char* box) {
        The<QCheckBox>(box).setFocus();
        user.Press(Qt::Key_Space);
    }

    DataFolderForTests dataFolder{folder.path()};
    const QString branch = folder.filePath(u"База_replica.mdb"_s);
};

}  // namespace

TEST_F(ReplicaDialogs, WhatTheBranchTypedIsOnScreenAfterOneExchange) {
    frmCreateReplica::FormOpen();
    Tick("chkBackup");
    Tick("chkPartial");
    Press("cmdPartialAdd");
    user.Type(u"tblMain\tCity\t\tКлин"_s);
    Press("cmdOK");
    ASSERT_EQ(told.errors, QStringList());
    EXPECT_FALSE(IsFormLoaded(u"frmCreateReplica"_s));
    {
        Connection other;
        other.Open(branch);
        EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM tblMain"_s), 1);
        other.Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Сидоров', 'Клин')"_s);
        other.Execute(u"INSERT INTO tblSettings VALUES ('2.qdfMain.GridColWidth', 'City=3000')"_s);
    }

    RefreshTabs();
    frmSynchronize::FormOpen();
    The<QLineEdit>("txtDBToSynch").setText(branch);
    Tick("chkInternet");
    Press("cmdOK");
    EXPECT_TRUE(told.boxes.last().contains(u"не поддерживается"));
    EXPECT_EQ(Table().RecordCount(), 2);
    Tick("chkInternet");
    Press("cmdOK");
    EXPECT_EQ(told.boxes.last(), u"Синхронизация баз данных прошла успешно.");
    EXPECT_EQ(Table().RecordCount(), 3);
    EXPECT_EQ(Column(u"City"_s).Width(), 3000);
}

TEST_F(ReplicaDialogs, OpenForAdministratorsOnly) {
    SignIn(olga, CDb::userRole);
    frmCreateReplica::FormOpen();
    frmSynchronize::FormOpen();
    EXPECT_EQ(told.boxes.size(), 2);
    EXPECT_EQ(LoadedWindows().size(), 1);
}
