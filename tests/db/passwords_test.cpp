/*
 * Checks that a user's password is kept as a salted hash whichever way it is written, and that it
 * stays out of change histories and record copies. The first two tests call the hashing functions
 * alone. The others run on the Practice database, where the fixture adds a password column and a
 * view that shows it under another name, so that writes through the alias are covered too.
 */
#include "db/passwords.h"

#include "db/formulas/filters.h"
#include "db/practice.h"
#include "db/records/recordchange.h"
#include "db/rows/delimitedrows.h"
#include "db/rows/rowoperations.h"
#include "db/statements.h"

using namespace Qt::StringLiterals;

namespace {

struct Passwords : Practice {
    Passwords() {
        // The view selects the new column, so the column has to be added first.
        for (
            const QString& sql : {
                u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255) WITH COMP"_s,
                u"CREATE VIEW qdfUsers AS SELECT ID, UserName, UserPassword AS Word FROM tblUsers"_s,
            })
            db.Con().Execute(sql);
    }

    // Cells are parted by bars and fill the five names in order: in 1||UserPassword||Ключ, Conj
    // and Op are empty and Value is Ключ.
    static std::unique_ptr<Recordset> Typed(const QString& rows) {
        return TextToRecordset(rows, {}, {.names = u"TurnOn Conj Field Op Value"_s});
    }
};

}  // namespace

TEST(Password, IsKnownByItsPublishedHashes) {
    // The stored text carries the round count and the salt before the hash, so matching at both 1
    // and 80000 rounds needs the count to be read from the text.
    EXPECT_TRUE(PasswordMatches(
        u"passwd"_s, u"pbkdf2-sha256$1$c2FsdA==$VawEblbjCJ/sFpHCJUS2BflBhSFt3gRl5oudV8INrLw="_s));
    EXPECT_TRUE(PasswordMatches(
        u"Password"_s,
        u"pbkdf2-sha256$80000$TmFDbA==$TdzY9guYviGDDO5e8icB+WQaRBjQTAQUrv8Ih2s0q1Y="_s));
}

TEST(Password, IsStoredSaltedAndOnlyOnce) {
    const QString stored = ToStoredPassword(u"Ключ"_s);
    EXPECT_TRUE(PasswordMatches(u"Ключ"_s, stored));
    // If the stored text matched itself, reading the column would be as good as knowing the
    // password.
    for (const QString& wrong : {u"ключ"_s, QString(), stored})
        EXPECT_FALSE(PasswordMatches(wrong, stored));
    // A new salt goes into every call, so equal passwords give different texts. A text already in
    // stored form passes unchanged; hashing it again would lock the user out.
    EXPECT_NE(ToStoredPassword(u"Ключ"_s), stored);
    EXPECT_EQ(ToStoredPassword(stored), stored);
    // The result has to fit the TEXT(255) column.
    EXPECT_LT(stored.size(), 255);

    EXPECT_EQ(ToStoredPassword({}), QString());
    EXPECT_TRUE(PasswordMatches({}, {}));
    EXPECT_FALSE(PasswordMatches(u"x"_s, {}));
}

TEST_F(Passwords, AreNeverWrittenAsTyped) {
    // Stays open on its first record, ID 1, which the last road changes through the alias Word.
    Recordset users;
    OpenRecordset(users, u"SELECT * FROM qdfUsers"_s);
    const struct {
        const char* what;
        std::function<void()> write;
    } roads[] = {
        {"an added row",
         [&] {
             db.DoInsert(u"tblUsers"_s,
                         {{u"UserName"_s, u"'Вера'"_s}, {u"userpassword"_s, u"'Ключ'"_s}});
         }},
        {"an added row of typed values",
         [&] {
             ExecuteSql(BuildInsertFromFieldValues(Typed(u"1||UserPassword||Ключ"_s).get(),
                                                   u"tblUsers"_s));
         }},
        {"a change of many rows",
         [&] {
             ExecuteSql(BuildBulkUpdateSql(Typed(u"1||UserPassword||Ключ"_s).get(), u"tblUsers"_s));
         }},
        {"an addition to what is there",
         [&] {
             ExecuteSql(BuildBulkUpdateSql(Typed(u"1||UserPassword|Добавить|Ключ"_s).get(),
                                           u"tblUsers"_s));
         }},
        {"one field of a view",
         [&] { ExecuteSql(UpdateCurrentRecordField(&users, u"Word"_s, u"Ключ"_s, u"ID"_s, 1)); }},
    };
    for (const auto& road : roads) {
        // With the column emptied, MAX can find nothing but what this road has just written, not a
        // hash left by the one before.
        db.Con().Execute(u"UPDATE tblUsers SET UserPassword = NULL"_s);
        road.write();
        const QString stored = Value(u"SELECT MAX(UserPassword) FROM tblUsers"_s).toString();
        EXPECT_TRUE(IsStoredPassword(stored) && PasswordMatches(u"Ключ"_s, stored)) << road.what;
    }
}

TEST_F(Passwords, StayOutOfHistoriesAndCopies) {
    RecordChange change{.table = u"qdfUsers"_s, .baseTable = u"tblUsers"_s};
    change.Add(u"Word"_s, u"старый"_s, u"новый"_s);
    change.Add(u"UserName"_s, u"Анна"_s, u"Вера"_s);
    ASSERT_EQ(change.fields.size(), 2);
    // The entry itself stays, so the history still tells that the field changed, but neither value
    // is kept.
    EXPECT_EQ(change.fields[0].oldValue, QVariant());
    EXPECT_EQ(change.fields[0].newValue, QVariant());
    EXPECT_EQ(change.fields[1].newValue, u"Вера"_s);

    // The column is filled so that Word is missing from the copied text for being a password and
    // not for being empty.
    db.Con().Execute(u"UPDATE tblUsers SET UserPassword = 'Ключ'"_s);
    Recordset users;
    OpenRecordset(users, u"SELECT * FROM qdfUsers"_s);
    EXPECT_EQ(GetRecordFieldsText(&users, {}), u"ID|1~UserName|Гость");
}
