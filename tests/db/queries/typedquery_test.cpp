/*
 * Checks what a query typed by the user may read and change. TypedQuery::For takes the SQL and
 * either refuses it with a DbError or returns a query, whose key tells whether its rows can be
 * edited as records of the table. The tests sign in under different roles, because the same SQL
 * may be allowed to one and denied to another.
 */
#include "db/queries/typedquery.h"

#include "db/practice.h"

using namespace Qt::StringLiterals;

namespace {

struct TypedQueries : Practice {
    TypedQueries() {
        db.SetNoUser();
        for (const QString& sql : {
                 // The view hides the password inside an expression with another name, so a check
                 // has to look into the view's own SQL to find it.
                 u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255)"_s,
                 u"CREATE VIEW qdfSecrets AS SELECT ID, UserName, MID(UserPassword, 2) AS Rest "
                 u"FROM tblUsers"_s,
                 u"CREATE TABLE tblUpdatesHistory (ID INTEGER, OldValue TEXT(255))"_s,
                 u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s,
             })
            db.Con().Execute(sql);
    }
    // The base destructor doesn't reset permissions, and the rules set by the last test would
    // reach later ones.
    ~TypedQueries() override { db.SetPermissions({}); }

    void SignIn(QStringView role) { db.SetUser({.id = 7, .role = role.toString()}); }
    // Nothing is opened here: the refusal has to come while the query is being built. An error of
    // another kind fails the test, so a mistake in the SQL can't pass for a denial.
    static bool IsDenied(const QString& sql) {
        try {
            TypedQuery::For(u"qdfMain"_s, sql);
            return false;
        } catch (const DbError& error) {
            EXPECT_EQ(error.kind(), DbError::Kind::Denied) << error.what();
            return true;
        }
    }
};

}  // namespace

TEST_F(TypedQueries, HaveAKeyOnlyWhenTheirRowsAreTheTablesRecords) {
    const QString withVisits = u" FROM tblMain m INNER JOIN tblVisits v ON v.MainID = m.ID"_s;
    // A key needs the ID of tblMain itself and columns that can't be mistaken for its fields.
    // LEN(City) AS Letters does no harm under a new name, but City AS Name would pass one field
    // off as another. Joined visits are fine while the columns come from m alone; v.Price, or a
    // second copy of the table, takes the key away.
    for (const auto& [sql, hasKey] : std::initializer_list<std::pair<QString, bool>>{
             {u"SELECT * FROM qdfMain WHERE ID > 0"_s, true},
             {u"SELECT Name, ID, LEN(City) AS Letters FROM tblMain"_s, true},
             {u"SELECT m.*"_s + withVisits, true},
             {u"SELECT * FROM tblVisits"_s, false},
             {u"SELECT * FROM tblVisits AS tblMain"_s, false},
             {u"SELECT Name FROM tblMain"_s, false},
             {u"SELECT m.ID + 1 AS ID FROM tblMain m"_s, false},
             {u"SELECT ID, City AS Name FROM tblMain"_s, false},
             {u"SELECT v.ID, m.Name"_s + withVisits, false},
             {u"SELECT m.ID, v.Price"_s + withVisits, false},
             {u"SELECT a.ID, b.Name FROM tblMain a, tblMain b"_s, false},
             {u"SELECT ID FROM tblMain UNION SELECT ID FROM tblVisits"_s, false},
             {u"SELECT * FROM (SELECT ID FROM tblMain UNION SELECT ID FROM tblVisits) u"_s, false},
         }) {
        const TypedQuery query = TypedQuery::For(u"qdfMain"_s, sql);
        EXPECT_EQ(query.key, hasKey ? u"ID"_s : QString()) << qPrintable(sql);
        // The open rows must agree with the key: updatable with one, read-only without.
        EXPECT_EQ(query.Open()->Updatable(), hasKey) << qPrintable(sql);
    }
}

TEST_F(TypedQueries, AreReadOnlyForAllButAdministrators) {
    SignIn(CDb::userRole);
    // This SQL would have a key and be editable without a signed-in user, so the refusals below
    // come from the role.
    const auto rows = TypedQuery::For(u"qdfMain"_s, u"SELECT * FROM tblMain"_s).Open();
    EXPECT_THROW(rows->Fields(u"Name"_s).SetValue(u"Вера"_s), DbError);
    EXPECT_THROW(rows->Delete(), DbError);
    EXPECT_THROW(rows->AddNew(), DbError);
}

TEST_F(TypedQueries, ReadPasswordsOnlyForAdministrators) {
    // The password is reached through stars, aliases, conditions, sorting, grouping, joins,
    // subqueries, unions and a view. Even a condition counts, since the rows it returns tell
    // something about the value. Old values in the history count too.
    for (const QString& sql : {
             u"SELECT * FROM tblUsers"_s,
             u"SELECT u.* FROM tblMain, tblUsers u"_s,
             u"SELECT UserPassword AS Name FROM tblUsers"_s,
             u"SELECT '' & [userpassword] FROM tblUsers"_s,
             u"SELECT [tblUsers]![UserPassword] FROM tblUsers"_s,
             u"SELECT ID FROM tblUsers WHERE UserPassword LIKE 'a%'"_s,
             u"SELECT ID FROM tblUsers ORDER BY UserPassword"_s,
             u"SELECT COUNT(*) FROM tblUsers GROUP BY UserPassword"_s,
             u"SELECT UserName FROM tblUsers GROUP BY UserName HAVING MAX(UserPassword) > 'a'"_s,
             u"SELECT m.ID FROM tblMain m LEFT JOIN tblUsers u ON m.Name < u.UserPassword"_s,
             u"SELECT (SELECT MAX(UserPassword) FROM tblUsers) FROM tblMain"_s,
             u"SELECT * FROM tblMain WHERE Name IN (SELECT UserPassword FROM tblUsers)"_s,
             u"SELECT Name FROM tblMain UNION SELECT UserPassword FROM tblUsers"_s,
             u"SELECT p FROM (SELECT DISTINCT UserPassword AS p FROM tblUsers) d"_s,
             u"SELECT Rest FROM qdfSecrets"_s,
             u"SELECT OldValue FROM tblUpdatesHistory"_s,
         }) {
        // The administrator's turn shows that the SQL is accepted as such, so the denial that
        // follows is due to the role.
        SignIn(CDb::administratorRole);
        EXPECT_FALSE(IsDenied(sql)) << qPrintable(sql);
        SignIn(CDb::userRole);
        EXPECT_TRUE(IsDenied(sql)) << qPrintable(sql);
    }
    // The ordinary user from the loop is still signed in. Using the view is allowed while Rest is
    // not read, and the column's name inside a quoted value is mere text.
    EXPECT_FALSE(IsDenied(u"SELECT UserName FROM qdfSecrets WHERE UserName <> 'UserPassword'"_s));
    EXPECT_FALSE(IsDenied(u"SELECT COUNT(*) FROM tblUsers"_s));
}

TEST_F(TypedQueries, AreDeniedToGuestsAndToUsersWithRules) {
    const QString sql = u"SELECT ID FROM tblMain"_s;
    SignIn(CDb::guestRole);
    EXPECT_TRUE(IsDenied(sql));
    SignIn(CDb::userRole);
    // One hidden record is enough to deny the whole query, though the same role could run it
    // without rules.
    db.SetPermissions({.records = {{u"tblMain"_s, u"ID"_s, u"="_s, u"1"_s, Permission::Hidden}}});
    EXPECT_TRUE(IsDenied(sql));
}
