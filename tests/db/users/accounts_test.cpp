/*
 * Guards the user table of a database in which people sign in: blank passwords don't overwrite
 * stored ones, administrators need a password, the fields used for signing in can't be removed or
 * retyped, and at least one administrator remains. The fixture gives the existing users one stored
 * password and turns multiuser mode on. The tests then change the table through the program's own
 * save, tick, delete and design functions and read refusals from the DbError they throw. The last
 * test mixes such changes at random and checks the accounts after each one.
 */
#include "db/users/accounts.h"

#include "db/messagelog.h"
#include "db/passwords.h"
#include "db/practice.h"
#include "db/records/bulkchange.h"
#include "db/records/recorddeletion.h"
#include "db/records/saverecord.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fielddesign.h"
#include "db/users/signin.h"
#include "seeds.h"
#include "util/text/quote.h"

#include <random>

using namespace Qt::StringLiterals;

namespace {

/// The table "Пользователи" of a practice whose people sign in.
struct Accounts : Practice {
    // The columns have to exist before the update fills them. The member password is ready here
    // although it is declared further down, as members are initialised before the constructor body
    // runs.
    Accounts() {
        db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255)"_s);
        db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN Dead YESNO NOT NULL DEFAULT 0"_s);
        db.Con().Execute(u"UPDATE tblUsers SET UserPassword = "_s + QuoteValue(password));
        // The stored setting and the switch in the running db are set separately, and code may ask
        // either.
        db.StoreOwnSetting(u"Multiuser"_s, u"1"_s);
        db.SetMultiuserOn(true);
    }

    // Returns the text of the DbError that the change threw, or a null string if it went through.
    // Other exceptions escape and fail the test.
    static QString Refusal(const std::function<void()>& change) {
        try {
            change();
        } catch (const DbError& error) {
            return error.Text();
        }
        return {};
    }
    QString StoredPassword(int user) {
        return Value(u"SELECT UserPassword FROM tblUsers WHERE ID = %1"_s.arg(user)).toString();
    }

    /// Hashing takes long.
    const QString password = ToStoredPassword(u"ключ"_s);
    MessageLog told;
};

// Adds an unsigned parameter, the seed, to the same fixture.
struct ClickedAccounts : Accounts, testing::WithParamInterface<unsigned> {};

}  // namespace

TEST_F(Accounts, KeepAPasswordThatNobodyTypesAnew) {
    // An empty box and a row of stars both mean that the password was not typed anew. The name is
    // saved along with it, so the record is really written.
    for (const QString& typed : {QString(), u"*****"_s}) {
        SaveRecord(u"tblUsers"_s, 2, {{u"UserPassword"_s, typed}, {u"UserName"_s, u"Анна М."_s}});
        EXPECT_EQ(StoredPassword(2), password);
    }
}

TEST_F(Accounts, WithoutAPasswordAreNamedAndNeverAdministrators) {
    // Hides the fixture's told within this test and also keeps notices.
    struct Notices : MessageLog {
        void ShowNotice(const QString& text, double) override { notices += text; }
        QStringList notices;
    } told;
    // An empty key makes a new record. It gets ID 4, after the three users that are there already.
    SaveRecord(u"tblUsers"_s, {}, {{u"UserName"_s, u"Вера"_s}, {u"UserRole"_s, u"Пользователь"_s}});
    ASSERT_EQ(told.notices.size(), 1);
    EXPECT_TRUE(told.notices[0].contains(u"Вход без пароля: Вера"_s));
    EXPECT_TRUE(CheckPassword(4, {}).value().hasInitialPassword) << "he would be told";
    // The same promotion is refused without a password and accepted below, where role and password
    // arrive in one save. So the check has to look at the record as it will be, not only as it is
    // stored.
    EXPECT_TRUE(Refusal([] {
                    SaveRecord(u"tblUsers"_s, 4, {{u"UserRole"_s, u"Администратор"_s}});
                }).contains(u"нужен пароль"_s));
    SaveRecord(u"tblUsers"_s, 4,
               {{u"UserRole"_s, u"Администратор"_s}, {u"UserPassword"_s, password}});
    // Still the notice about Вера from the first save, as the administrator now has a password.
    EXPECT_EQ(told.notices.size(), 1);
}

TEST_F(Accounts, KeepTheFieldsByWhichPeopleSignIn) {
    // Used twice: refused while people sign in, accepted once the setting is off.
    const auto remove = [] { DeleteField(u"tblUsers"_s, u"UserPassword"_s); };
    EXPECT_TRUE(Refusal(remove).contains(u"входят в программу"_s));
    const QString refusal = Refusal([] {
        FieldDesign field = LoadField(u"tblUsers"_s, u"UserPassword"_s);
        // Numbers can't hold the stored hash, so the change of type must fail, and its message
        // must not quote the value that didn't fit.
        field.type = u"Числовой"_s;
        SaveField(field);
    });
    EXPECT_TRUE(refusal.contains(u"не подходят"_s));
    EXPECT_FALSE(refusal.contains(password.first(20))) << "nobody is shown the hash";
    EXPECT_EQ(StoredPassword(2), password);
    // Only the stored setting is changed here, and that is enough to lift the protection.
    db.StoreOwnSetting(u"Multiuser"_s, u"0"_s);
    EXPECT_EQ(Refusal(remove), QString());
}

// Each value from Seeds becomes GetParam() in a run of its own.
INSTANTIATE_TEST_SUITE_P(Seeds, ClickedAccounts, Seeds(1));

/// Whatever is clicked in "Пользователи".
TEST_P(ClickedAccounts, AlwaysHaveAnAdministratorWhoIsNotJustAnybody) {
    // The sequence depends on the seed alone, so a failing run can be repeated with the same
    // build.
    std::mt19937 dice(GetParam());
    const QString roles[] = {u"Администратор"_s, u"Пользователь"_s, u"Гость"_s};
    // IDs 1 to 6, whether or not such a user exists at the moment, so clicks on absent records are
    // covered too.
    const auto user = [&] { return QVariant(int(dice() % 6) + 1); };
    const std::function<void()> clicks[] = {
        [&] {
            SaveRecord(u"tblUsers"_s, user(), {{u"UserRole"_s, roles[dice() % 3]}});
        },
        [&] {
            SaveRecord(u"tblUsers"_s, user(), {{u"Dead"_s, dice() % 2 == 0}});
        },
        [&] {
            // Disables everybody in one step, which has to be caught for the set as a whole and
            // not record by record.
            TickRecords(u"tblUsers"_s, u"Dead"_s, {1, 2, 3, 4, 5, 6}, true, {});
        },
        [&] {
            // By the rule of the first test this keeps the stored password, so it can't strip an
            // administrator of his.
            SaveRecord(u"tblUsers"_s, user(), {{u"UserPassword"_s, QString()}});
        },
        [&] {
            // May ask for an administrator without a password, which has to be refused.
            SaveRecord(u"tblUsers"_s, {},
                       {{u"UserName"_s, u"Новый"_s},
                        {u"UserRole"_s, roles[dice() % 3]},
                        {u"UserPassword"_s, dice() % 2 == 0 ? password : QString()}});
        },
        [&] { RecordDeletion(u"tblUsers"_s, user()).Run(); },
        [&] { db.DeleteRecords(u"tblUsers"_s, u"UserRole"_s, u"'Администратор'"_s); },
        [&] { db.DeleteAllRecords(u"tblUsers"_s); },
    };
    int refused = 0;
    for (int click = 0; click < 400; ++click) {
        const size_t chosen = dice() % std::size(clicks);
        SCOPED_TRACE(chosen);
        // Counts only refusals for the sake of the last administrator. Others, such as the one for
        // a missing password, add 0.
        refused += Refusal(clicks[chosen]).contains(u"администратора, который может войти"_s);
        const std::vector<Account> accounts = GetAccounts();
        // The accounts are read anew after each click, and the assertion ends the run at the first
        // violation, with the number of the click's kind in the trace.
        ASSERT_TRUE(std::ranges::any_of(accounts, &Account::isAdministrator));
        for (const Account& account : accounts)
            ASSERT_FALSE(account.isAdministrator && account.lacksPassword);
    }
    // Without a single refusal the loop would have passed without testing the rule.
    EXPECT_GT(refused, 0);
}
