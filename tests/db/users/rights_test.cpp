/*
 * Tests who may see and change which fields and records. Give stores rules for user 2, signs him
 * in with a role and loads them; the tests then ask for the permission of a field, the rights on a
 * table, or the SQL condition for its records. Rules written for a table must also hold in the
 * views built on it, and the other way round, so the fixture stacks several views over patients,
 * visits and users. Record rules are checked twice, as a condition in SQL and row by row, and both
 * must agree. A locked database has to raise an error instead of giving an answer.
 */
#include "db/users/rights.h"

#include "db/practice.h"
#include "db/rows/columnvalues.h"
#include "db/statements.h"

#include <sqlite3.h>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// Patients and their visits, looked at by a user with rules.
struct RightsTest : Practice {
    // The views build on each other: qdfOuter reads qdfVisits, which joins tblVisits with qdfMain.
    // A permission may have to be followed through several levels and renamed columns, as from
    // Town to CityCalc to City.
    RightsTest() {
        for (
            const QString& sql : {
                // The views have to follow the tables and views they read. The patients get the
                // IDs 1 Анна, 2 Борис and 3 Вера, and their gaps matter below: Борис has no birth
                // date, Вера no city, and only Борис has paid.
                u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255) WITH COMP"_s,
                u"CREATE VIEW qdfUsers AS SELECT ID, UserPassword AS Word FROM tblUsers"_s,
                u"CREATE VIEW qdfNames AS SELECT ID, Name FROM tblMain"_s,
                u"CREATE VIEW qdfCount AS SELECT Name, COUNT(ID) AS N FROM tblMain GROUP BY Name"_s,
                u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, Price AS Fee, Price * 2 AS "
                u"TwiceCalc, "
                u"p.City AS CityCalc, p.NameCalc AS LengthCalc "
                u"FROM qdfMain AS p RIGHT JOIN tblVisits ON p.ID = tblVisits.MainID"_s,
                u"CREATE VIEW qdfOuter AS SELECT ID, CityCalc AS Town, Fee FROM qdfVisits"_s,
                u"CREATE VIEW qdfAll AS SELECT Name FROM tblMain UNION SELECT City FROM tblMain"_s,
                u"CREATE VIEW qdfByName AS SELECT tblMain.ID, UserName "
                u"FROM tblMain INNER JOIN tblUsers ON tblMain.Name = tblUsers.UserName"_s,
                u"CREATE TABLE tblUpdatesHistory (ID AutoIncrement PRIMARY KEY, TableName "
                u"TEXT(50), "
                u"FieldName TEXT(50), NewValue TEXT(50), KeyFieldID INTEGER)"_s,
                u"INSERT INTO tblMain (Name, City, Born) VALUES ('Анна', 'Ржев', #1990-03-05#)"_s,
                u"INSERT INTO tblMain (Name, City, Paid) VALUES ('Борис', 'Тверь', 1)"_s,
                u"INSERT INTO tblMain (Name, Born) VALUES ('Вера', #1990-03-05#)"_s,
            })
            db.Con().Execute(sql);
    }
    // Takes the rules out of db again, so what uses it next starts without them.
    ~RightsTest() override { db.SetPermissions({}); }

    // The rules are written while nobody is signed in, under the prefix of user 2. LoadPermissions
    // comes last because it needs both the stored rules and the user they belong to.
    void Give(const QString& role, const QString& fields, const QString& records) {
        db.SetNoUser();
        db.StoreSetting(u"2.FieldsPermissions"_s, fields);
        db.StoreSetting(u"2.RecordsPermissions"_s, records);
        db.SetUser({.id = 2, .role = role});
        LoadPermissions();
    }
    // An empty condition means no limit and becomes TRUE, as WHERE needs an expression. Sorting by
    // the selected column gives a fixed order, so the result can be compared as one string such as
    // "Анна Вера".
    QString Selected(const QString& field, const QString& table, const QString& where) {
        return JoinQueryFieldValues(u"SELECT %1 FROM %2 WHERE %3 ORDER BY 1"_s.arg(
                                        field, table, where.isEmpty() ? u"TRUE"_s : where),
                                    field, {.separator = u" "_s});
    }
    // CanEditRecord judges the current row, so the rows are walked one by one. They are sorted by
    // name to match the order that Selected gives.
    QString EditableNames(const QString& table) {
        Recordset rows;
        OpenRecordset(rows, u"SELECT * FROM %1 ORDER BY Name"_s.arg(table));
        QStringList names;
        for (; !rows.Eof(); rows.MoveNext())
            if (CanEditRecord(&rows, table))
                names += rows.Fields(u"Name"_s).Value().toString();
        return names.join(u' ');
    }
};

}  // namespace

TEST_F(RightsTest, OfAColumnFollowTheFieldThatItShowsOrWrites) {
    // A field rule is table, field and permission; rules are separated by a carriage return or a
    // tilde. Of two rules for the same field the first counts, so RO before NO gives RO. Names are
    // matched without regard to case. A rule for a view can't loosen one for its table: RW on
    // qdfMain with NO on tblMain gives NO.
    const struct {
        const char* rules;
        const char* table;
        // A joined column such as CityCalc is changed by choosing another patient, which writes
        // MainID. So RO on tblMain.City doesn't matter there, while RO on MainID does. NO on
        // MainID only makes CityCalc read-only, since the city itself isn't hidden. TwiceCalc is
        // calculated from Price and does not take over its NO.
        const char* field;
        // Empty means that nothing limits the field. For an ordinary user the account fields are
        // limited without a rule of his own: RW on UserRole still gives RO, and a view that shows
        // the password under another name gives NO.
        const char* permission;
    } cases[] = {
        {"tblMain|City|RO\rtblMain|City|NO", "tblMain", "city", "RO"},
        {"tblMain|City|RO\rqdfMain|City|", "qdfMain", "City", "RO"},
        {"qdfMain|Born|RW", "qdfMain", "Born", "RW"},
        {"qdfMain|Born|RW\rtblMain|Born|NO", "qdfMain", "Born", "NO"},
        {"qdfMain|Born|NO", "tblMain", "Born", "NO"},
        {"tblMain|Born|RO~tblMain|City|NO", "tblMain", "City", "NO"},
        // Aliases, joins and unions.
        {"tblVisits|Price|RO", "qdfOuter", "Fee", "RO"},
        {"tblMain|City|NO", "qdfOuter", "Town", "NO"},
        {"qdfVisits|CityCalc|NO", "qdfOuter", "Town", "NO"},
        {"qdfMain|NameCalc|NO", "qdfVisits", "LengthCalc", "NO"},
        {"tblMain|City|NO", "qdfAll", "Name", "NO"},
        {"tblVisits|Price|NO", "qdfVisits", "TwiceCalc", ""},
        // Choosing in a joined column writes the foreign key.
        {"tblMain|City|RO", "qdfVisits", "CityCalc", ""},
        {"tblVisits|MainID|RO", "qdfOuter", "Town", "RO"},
        {"tblVisits|MainID|NO", "qdfVisits", "CityCalc", "RO"},
        {"tblMain|ID|RO", "qdfVisits", "Price", ""},
        // Accounts.
        {"tblUsers|UserRole|RW", "tblUsers", "UserRole", "RO"},
        {"", "qdfUsers", "Word", "NO"},
        {"", "qdfByName", "UserName", "RO"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::Message() << each.table << '.' << each.field << ": " << each.rules);
        const QString table = QString::fromUtf8(each.table);
        const QString field = QString::fromUtf8(each.field);
        const QString permission = QString::fromUtf8(each.permission);
        Give(u"Врач"_s, QString::fromUtf8(each.rules), {});
        EXPECT_EQ(GetFieldPermission(table, field), permission);
        // RW and no rule both allow changes; RO and NO both forbid them.
        EXPECT_EQ(MayChangeField(table, field), permission != u"RO" && permission != u"NO");
        // The same rules given to an administrator have no effect.
        Give(CDb::administratorRole.toString(), QString::fromUtf8(each.rules), {});
        EXPECT_EQ(GetFieldPermission(table, field), QString());
    }
}

// The patient whom a colleague's long save kept unreadable would stay locked until a restart.
TEST_F(RightsTest, AreUnknownAndNotMissingWhileOthersLockTheDatabase) {
    // The rules are loaded before the lock is taken. What is tested is the asking, not the
    // loading.
    Give(CDb::userRole.toString(), u"tblMain|City|NO"_s, u"tblMain|City|=|Ржев|NO"_s);
    Connection colleague;
    colleague.Open(path);
    // Makes the lock show at once as an error instead of after a wait.
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    // Four different ways to ask. Each has to read the database for its answer, so each must meet
    // the lock.
    const std::function<void()> questions[] = {
        [] { MayAdd(u"qdfMain"_s); },
        [] { MayChange(u"qdfMain"_s, 2); },
        [] { IsFieldHidden(u"qdfMain"_s, u"City"_s); },
        [] { GetRecordsPermissionWhere(u"qdfMain"_s); },
    };
    colleague.File().Run("BEGIN EXCLUSIVE");
    for (const auto& ask : questions) {
        try {
            ask();
            // Reached only if the question got an answer in spite of the lock, which is the
            // failure looked for.
            ADD_FAILURE();
        } catch (const DbError& error) {
            EXPECT_EQ(error.kind(), DbError::Kind::Locked);
        }
    }
    // MayOffer takes the lock error for a yes: a command stays on offer when its right is unknown.
    // After the rollback the real answer, no, comes through.
    EXPECT_TRUE(MayOffer([] { return MayAdd(u"tblUsers"_s); }));
    colleague.File().Run("ROLLBACK");
    EXPECT_FALSE(MayOffer([] { return MayAdd(u"tblUsers"_s); }));
    // The failed attempt under the lock must not be remembered as an answer, so the hidden field
    // is recognised again.
    EXPECT_TRUE(IsFieldHidden(u"qdfMain"_s, u"City"_s));
}

TEST_F(RightsTest, OfRolesDecideWhoWritesWhichTable) {
    const QString administrator = CDb::administratorRole.toString();
    const QString user = u"Врач"_s;
    // No rules are given here, so the role and the kind of table decide alone. An ordinary user
    // may change his own account, ID 2, but no other. The history is for administrators; the
    // settings, a table that is gone and an empty name are refused in the rows that ask for them.
    const struct {
        QString role;
        QString table;
        bool addsAndDeletes;
        QString changeableKeys;
    } cases[] = {
        {user, u"qdfMain"_s, true, u"1 2 3"_s},
        {CDb::guestRole.toString(), u"qdfMain"_s, false, {}},
        {user, u"qdfUsers"_s, false, u"2"_s},
        {administrator, u"qdfUsers"_s, true, u"1 2 3"_s},
        {user, u"tblUpdatesHistory"_s, false, {}},
        {administrator, u"tblUpdatesHistory"_s, true, u"1"_s},
        {user, u"tblSettings"_s, false, {}},
        {user, u"tblGone"_s, false, {}},
        {administrator, {}, false, {}},
    };
    // Gives the history one record, so that the administrator has a key 1 to change.
    db.Con().Execute(u"INSERT INTO tblUpdatesHistory (TableName) VALUES ('tblMain')"_s);
    for (const auto& each : cases) {
        SCOPED_TRACE((each.role + u' ' + each.table).toStdString());
        Give(each.role, {}, {});
        EXPECT_EQ(MayAdd(each.table), each.addsAndDeletes);
        EXPECT_EQ(MayDelete(each.table), each.addsAndDeletes);
        QStringList keys;
        // Key 4 doesn't exist in these tables and is missing from the expected lists, so a right
        // to change also requires the record.
        for (int key = 1; key <= 4; ++key)
            if (MayChange(each.table, key))
                keys += QString::number(key);
        EXPECT_EQ(keys.join(u' '), each.changeableKeys);
    }
}

TEST_F(RightsTest, OfRecordsDecideAlikeInSqlAndForTheCurrentRow) {
    const char* all = "Анна Борис Вера";
    // A record rule is table, field, comparison, value and permission. NO hides the matching
    // records, RO shows them but forbids editing. With City = ржев and RO, only Анна matches, in
    // spite of the small letter: all three are shown, and Борис and Вера stay editable.
    const struct {
        const char* what;
        // Semicolons separate alternative values, but a tilde or bar inside a value must not end
        // the rule. A date may be followed by a further condition: 05.03.1990 fits Анна and Вера,
        // and "AND City = 'Ржев'" leaves only Анна read-only.
        const char* rules;
        const char* table;
        // Вера's missing city counts as an empty text, so "<> Ржев" hides her along with Борис. A
        // rule that can't be read hides everything if it says NO: an impossible date, one bad
        // alternative, a missing field, or a grouped view whose rows lead back to no record.
        const char* shown;
        // An unreadable RO rule leaves the records visible but none editable. Where the comparison
        // works, Null is not less than a date: "Born < NOW - 30" locks Анна and Вера, while Борис,
        // without a birth date, stays editable. "NameCalc > [ID]" compares with another field of
        // the same record and matches all three.
        const char* editable;
    } cases[] = {
        {"read only", "tblMain|City|=|ржев|RO", "qdfMain", all, "Борис Вера"},
        {"Null is an empty text", "tblMain|City|=|Ржев|NO", "qdfMain", "Борис Вера", "Борис Вера"},
        {"which differs from others", "tblMain|City|<>|Ржев|NO", "qdfMain", "Анна", "Анна"},
        {"also from what a query gives", "tblMain|City|=|SELECT 'Ржев'|NO", "qdfMain", "Борис Вера",
         "Борис Вера"},
        {"alternatives", "tblMain|Name|=|Анна;Борис|NO", "tblMain", "Вера", "Вера"},
        {"a view and its table", "tblMain|Name|=|Анна|NO\rqdfMain|Name|=|Борис|NO", "qdfMain",
         "Вера", "Вера"},
        {"a table and its view", "tblMain|Name|=|Анна|NO\rqdfMain|NameCalc|=|5|NO", "tblMain",
         "Вера", "Вера"},
        {"the table of the view", "qdfMain|NameCalc|=|5|NO", "tblMain", "Анна Вера", "Анна Вера"},
        {"a view without the field", "tblMain|Paid|=|True|NO", "qdfNames", "Анна Вера",
         "Анна Вера"},
        {"other fields behind a date", "tblMain|Born|=|05.03.1990 AND City = 'Ржев'|RO", "qdfMain",
         all, "Борис Вера"},
        {"a computed moment", "tblMain|Born|<|NOW - 30|RO", "qdfMain", all, "Борис"},
        {"a query", "tblMain|ID|=|SELECT MAX(ID) FROM tblMain|NO", "qdfNames", "Анна Борис",
         "Анна Борис"},
        {"another field", "qdfMain|NameCalc|>|[ID]|RO", "qdfMain", all, ""},
        {"a tilde in the value", "tblMain|Name|=|А~Я;Анна|NO", "tblMain", "Борис Вера",
         "Борис Вера"},
        {"a bar in the value", "tblMain|Name|=|А|Я;Анна|NO", "tblMain", "Борис Вера", "Борис Вера"},
        {"another table's rule", "tblOld|Name|=|Анна|NO", "qdfMain", all, all},
        // Rules that can't be read.
        {"a view without a key", "tblMain|Paid|=|Да|NO", "qdfCount", "", ""},
        {"a query that fails", "tblMain|ID|=|SELECT Gone FROM tblMain|RO", "tblMain", all, ""},
        {"a field that is gone", "tblMain|Phone|=|1|NO", "qdfMain", "", ""},
        {"no such day", "tblMain|Born|<|31.02.2000|NO", "qdfMain", "", ""},
        {"one alternative", "tblMain|ID|=|1;два|NO", "qdfMain", "", ""},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        const QString table = QString::fromUtf8(each.table);
        const QString shown = QString::fromUtf8(each.shown);
        const QString editable = QString::fromUtf8(each.editable);
        Give(u"Врач"_s, {}, QString::fromUtf8(each.rules));
        EXPECT_EQ(Selected(u"Name"_s, table, GetRecordsPermissionWhere(table)), shown);
        // A problem is reported exactly where nothing is shown, so an empty list is explained. The
        // failing RO query, which only blocks editing, reports none.
        EXPECT_EQ(GetRecordRulesProblem(table).isEmpty(), !shown.isEmpty());
        EXPECT_FALSE(GetRecordRulesProblem(table).contains(u"\"\"")) << "names no field";
        EXPECT_EQ(Selected(u"Name"_s, table, ChangeableRecordsWhere(table)), editable);
        // The SQL condition and the check of the current row are separate ways to the same answer.
        // If they differed, a form would offer edits that saving refuses, or the reverse.
        EXPECT_EQ(EditableNames(table), editable);
    }
}

TEST_F(RightsTest, HideTheHistoryOfHiddenFieldsAndRecords) {
    // The values are table, field, new value and record key. The rules hide "а" by its field City,
    // "б" because record 1 is Анна, and "г" because Fee shows Price; "д" is a password and hidden
    // without a rule. "в" and "е" remain: the key 1 of "е" is that of a visit, not of Анна.
    for (const char* values :
         {"'tblMain', 'City', 'а', 2", "'tblMain', 'Name', 'б', 1", "'tblMain', 'Name', 'в', 2",
          "'tblVisits', 'Price', 'г', 1", "'tblUsers', 'UserPassword', 'д', 1",
          "'tblVisits', 'Notes', 'е', 1"})
        db.Con().Execute(
            u"INSERT INTO tblUpdatesHistory (TableName, FieldName, NewValue, "
            u"KeyFieldID) VALUES (%1)"_s.arg(QString::fromUtf8(values)));
    // The view leaves out the table, field and key columns by which history is judged, so the
    // condition has to find them through ID.
    db.Con().Execute(u"CREATE VIEW qdfLog AS SELECT ID, NewValue FROM tblUpdatesHistory"_s);
    Give(u"Врач"_s, u"qdfMain|City|NO\rqdfVisits|Fee|NO"_s, u"qdfMain|Name|=|Анна|NO"_s);
    for (const QString& table : {u"tblUpdatesHistory"_s, u"qdfLog"_s})
        EXPECT_EQ(Selected(u"NewValue"_s, table, GetRecordsPermissionWhere(table)), u"в е");
}

TEST_F(RightsTest, AskTheStoredRecordAndNotWhatIsTyped) {
    Give(u"Врач"_s, {}, u"tblMain|City|=|Ржев|RO"_s);
    Recordset rows;
    OpenRecordset(rows, u"SELECT * FROM qdfMain"_s);
    // Typed but not saved. The stored city is still Ржев, so the record stays locked; otherwise
    // typing another city would get round the rule.
    rows.Fields(u"City"_s).SetValue(u"Тверь"_s);
    EXPECT_FALSE(CanEditRecord(&rows, u"qdfMain"_s));
    // Drops the typed value, so the new record starts without a pending change.
    rows.CancelUpdate();
    rows.AddNew();
    rows.Fields(u"City"_s).SetValue(u"Ржев"_s);
    // A new record has no stored values to match a rule, so the typed Ржев doesn't lock it while
    // it is being entered.
    EXPECT_TRUE(CanEditRecord(&rows, u"qdfMain"_s));
}
