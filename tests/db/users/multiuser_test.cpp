/*
 * Exercises turning multiuser mode and the history of updates on and off. Turning the mode on asks
 * first, then makes sure of an administrator who can sign in, shows his password and leaves the
 * program; an unsuitable user table or a failed write must leave everything as it was. The tests
 * shape tblUsers with SQL, set the answer that MessageLog gives, and afterwards read the stored
 * settings, the accounts and the logged messages.
 */
#include "db/users/multiuser.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/signin.h"

using namespace Qt::StringLiterals;

namespace {

struct MultiuserSwitch : Practice {
    MessageLog messages;
};

}  // namespace

TEST_F(MultiuserSwitch, MakesAnAdministratorWhoCanSignIn) {
    // Without the table, switching on has to create it, but only after consent.
    db.Con().Execute(u"DROP TABLE tblUsers"_s);
    // The answer is still the default of MessageLog, which counts as no.
    SetMultiuser(true);
    EXPECT_EQ(Stored(u"Multiuser"_s), QString()) << "the user said no";
    EXPECT_FALSE(TableExists(u"tblUsers"_s));

    messages.answer = true;
    // Drops the question of the refused attempt, so the count below covers one run.
    messages.questions.clear();
    SetMultiuser(true);
    EXPECT_EQ(Stored(u"Multiuser"_s), u"1");
    EXPECT_EQ(Stored(u"tblUsers.UserRole.DropDownList"_s), u"1");
    ASSERT_EQ(messages.questions.size(), 2);
    ASSERT_EQ(host.passwordTexts.size(), 1);
    EXPECT_TRUE(host.passwordTexts[0].contains(u"Пользователь: admin\nПароль: 1\n"));
    EXPECT_EQ(host.exits, 1);
    // The password that was shown has to be the one that works. Since the host typed nothing into
    // the boxes, it is still marked as the initial one.
    const std::optional<CDb::User> admin = CheckPassword(1, u"1"_s);
    ASSERT_TRUE(admin) << "he left the boxes empty";
    EXPECT_EQ(admin->role, CDb::administratorRole);
    EXPECT_TRUE(admin->hasInitialPassword);

    SetMultiuser(true);
    EXPECT_EQ(messages.questions.size(), 2) << "nothing to do";
    // Switching off clears the setting but keeps the users, ready for the next time.
    SetMultiuser(false);
    EXPECT_EQ(Stored(u"Multiuser"_s), QString());
    EXPECT_TRUE(TableExists(u"tblUsers"_s));
}

TEST_F(MultiuserSwitch, StaysOffWhenNobodyCouldSignIn) {
    db.Con().Execute(u"DELETE FROM tblUsers"_s);
    messages.answer = true;
    // The changes add up: the second round has the short password column and lacks the role column
    // as well. Each round must end with one error and before any question is put.
    for (const QString& change :
         {u"ADD COLUMN UserPassword TEXT(50) WITH COMP"_s, u"DROP COLUMN UserRole"_s}) {
        db.Con().Execute(u"ALTER TABLE tblUsers "_s + change);
        messages.errors.clear();
        SetMultiuser(true);
        EXPECT_EQ(messages.errors.size(), 1) << change.toStdString();
        EXPECT_EQ(messages.questions, QStringList());
        EXPECT_EQ(Stored(u"Multiuser"_s), QString());
    }
}

TEST_F(MultiuserSwitch, LeavesTheFirstAdministratorWhatWasArrangedBefore) {
    db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255)"_s);
    db.Con().Execute(u"DELETE FROM tblUsers"_s);
    // Arranged under the prefix of user 1, who no longer exists. The new administrator may have
    // another ID, so the test reads it from GetAccounts and looks for the value there.
    Set(u"1.qdfMain.TreeWidth"_s, u"4800"_s);
    messages.answer = true;
    SetMultiuser(true);
    ASSERT_EQ(GetAccounts().size(), 1);
    EXPECT_EQ(Stored(u"%1.qdfMain.TreeWidth"_s.arg(GetAccounts()[0].id)), u"4800");
}

// Disabled users can't sign in, so they don't count as administrators. The single account at the
// end also shows that GetAccounts leaves them out.
TEST_F(MultiuserSwitch, MakesAnAdministratorWhereAllUsersAreDisabled) {
    db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN Dead YESNO"_s);
    db.Con().Execute(u"UPDATE tblUsers SET Dead = 1"_s);
    messages.answer = true;
    SetMultiuser(true);
    EXPECT_EQ(GetAccounts().size(), 1);
}

TEST_F(MultiuserSwitch, ThatCannotBeStoredAddsNobody) {
    db.Con().Execute(u"DELETE FROM tblUsers"_s);
    // Makes only the write of the Multiuser setting fail. By then an administrator may have been
    // inserted, so both steps have to be undone together.
    db.Con().File().Run(
        "CREATE TRIGGER Fault BEFORE INSERT ON tblSettings WHEN NEW.SettingName = 'Multiuser' "
        "BEGIN SELECT RAISE(ABORT, 'сбой'); END");
    messages.answer = true;
    SetMultiuser(true);
    EXPECT_EQ(messages.errors, QStringList(u"CDb.SetMultiuser|сбой"_s));
    EXPECT_EQ(GetAccounts().size(), 0) << "nobody would learn his password";
}

TEST_F(MultiuserSwitch, IsForAdministrators) {
    db.StoreOwnSetting(u"Multiuser"_s, u"1"_s);
    // A user without the administrator's role: the call must leave the setting as it is.
    db.SetUser({.id = 7, .name = u"Вера"_s});
    SetMultiuser(false);
    EXPECT_EQ(Stored(u"Multiuser"_s), u"1");
}

TEST_F(MultiuserSwitch, HistoryCountsFromNowOn) {
    messages.answer = true;
    SetUpdatesHistory(true);
    EXPECT_TRUE(db.UpdatesHistoryOn());
    EXPECT_EQ(Stored(u"UpdatesHistory"_s), u"1");
    // The new history table comes with captions for its fields, not just with columns.
    EXPECT_EQ(db.GetFieldCaption(u"tblUpdatesHistory"_s, u"OldValue"_s), u"Старое значение");
    SetUpdatesHistory(false);
    EXPECT_FALSE(db.UpdatesHistoryOn());

    // As older programs made it.
    db.Con().Execute(u"ALTER TABLE tblUpdatesHistory DROP COLUMN UserID"_s);
    messages.questions.clear();
    // The history is already there, so the missing column is added without asking.
    SetUpdatesHistory(true);
    EXPECT_TRUE(FieldExistsInTable(u"tblUpdatesHistory"_s, u"UserID"_s));
    EXPECT_EQ(messages.questions, QStringList());
}
