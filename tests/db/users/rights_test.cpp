#include "db/users/rights.h"

#include "db/practice.h"
#include "db/rows/columnvalues.h"
#include "db/statements.h"

using namespace Qt::StringLiterals;

namespace {

/// Patients and their visits, looked at by a user with rules.
struct RightsTest : Practice {
    RightsTest() {
        for (
            const QString& sql : {
                u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255) WITH COMP"_s,
                u"CREATE VIEW qdfUsers AS SELECT ID, UserPassword AS Word FROM tblUsers"_s,
                u"CREATE VIEW qdfNames AS SELECT ID, Name FROM tblMain"_s,
                u"CREATE VIEW qdfCount AS SELECT Name, COUNT(ID) AS N FROM tblMain GROUP BY Name"_s,
                u"INSERT INTO tblMain (Name, City, Born) VALUES ('Анна', 'Ржев', #1990-03-05#)"_s,
                u"INSERT INTO tblMain (Name, City, Paid) VALUES ('Борис', 'Тверь', 1)"_s,
                u"INSERT INTO tblMain (Name, Born) VALUES ('Вера', #1990-03-05#)"_s,
            })
            db.Con().Execute(sql);
    }
    ~RightsTest() override { db.SetPermissions({}); }

    void Give(const QString& role, const QString& fields, const QString& records) {
        db.SetNoUser();
        db.UpdateDbSetting(u"7.FieldsPermissions"_s, fields);
        db.UpdateDbSetting(u"7.RecordsPermissions"_s, records);
        db.SetUser({.id = 7, .role = role});
        LoadPermissions();
    }
    QString Names(const QString& table) {
        const QString where = GetRecordsPermissionWhere(table);
        return JoinQueryFieldValues(u"SELECT Name FROM %1 WHERE %2 ORDER BY Name"_s.arg(
                                        table, where.isEmpty() ? u"TRUE"_s : where),
                                    u"Name"_s, {.separator = u" "_s});
    }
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

TEST_F(RightsTest, OfAFieldAreThoseOfTheFirstRule) {
    const QString rules =
        u"qdfMain|Born|RW\rtblMain|Born|NO\rtblMain|City|RO\rtblMain|City|NO\rqdfMain|City|"_s;
    const struct {
        QString table;
        QString field;
        QString permission;
    } cases[] = {
        {u"qdfMain"_s, u"Born"_s, u"RW"_s},      {u"tblMain"_s, u"born"_s, u"NO"_s},
        {u"qdfMain"_s, u"City"_s, u"RO"_s},      {u"tblMain"_s, u"Name"_s, {}},
        {u"tblUsers"_s, u"UserRole"_s, u"RO"_s}, {u"tblUsers"_s, u"UserPassword"_s, u"NO"_s},
        {u"qdfUsers"_s, u"Word"_s, u"NO"_s},
    };
    Give(u"Врач"_s, rules, {});
    for (const auto& each : cases)
        EXPECT_EQ(GetFieldPermission(each.table, each.field), each.permission)
            << each.table.toStdString() << '.' << each.field.toStdString();
    EXPECT_FALSE(MayAdd(u"qdfUsers"_s));
    EXPECT_TRUE(MayAdd(u"tblMain"_s));

    Give(CDb::administratorRole.toString(), rules, u"tblMain|Name|=|Анна|NO"_s);
    for (const auto& each : cases)
        EXPECT_EQ(GetFieldPermission(each.table, each.field), QString());
    EXPECT_TRUE(MayAdd(u"tblUsers"_s));
    EXPECT_EQ(Names(u"tblMain"_s), u"Анна Борис Вера");
}

TEST_F(RightsTest, OfRecordsHideAndLockTheSameOnes) {
    const struct {
        const char* what;
        QString rules;
        QString table;
        QString shown;
        QString editable;
    } cases[] = {
        {"read only", u"tblMain|City|=|ржев|RO"_s, u"qdfMain"_s, u"Анна Борис Вера"_s,
         u"Борис Вера"_s},
        {"hidden, and whatever has no value with them", u"tblMain|City|=|Ржев|NO"_s, u"qdfMain"_s,
         u"Борис"_s, u"Борис Вера"_s},
        {"alternatives", u"tblMain|Name|=|Анна;Борис|NO"_s, u"tblMain"_s, u"Вера"_s, u"Вера"_s},
        {"a view's own rule goes first", u"tblMain|Name|=|Анна|NO\rqdfMain|Name|=|Борис|NO"_s,
         u"qdfMain"_s, u"Анна Вера"_s, u"Вера"_s},
        {"a view without the field", u"tblMain|Paid|=|Да|NO"_s, u"qdfNames"_s, u"Анна Вера"_s,
         u"Анна Вера"_s},
        {"a view that can't tell", u"tblMain|Paid|=|Да|NO"_s, u"qdfCount"_s, {}, {}},
        {"other fields behind a date", u"tblMain|Born|=|05.03.1990 AND City = 'Ржев'|NO"_s,
         u"tblMain"_s, u"Борис"_s, u"Борис Вера"_s},
        {"a moment that is reckoned", u"tblMain|Born|<|NOW - 30|RO"_s, u"qdfMain"_s,
         u"Анна Борис Вера"_s, u"Борис"_s},
        {"what the database tells", u"tblMain|ID|=|SELECT MAX(ID) FROM tblMain|RO"_s, u"qdfNames"_s,
         u"Анна Борис Вера"_s, u"Анна Борис"_s},
        {"what it can't tell",
         u"tblMain|ID|=|SELECT Gone FROM tblMain|RO"_s,
         u"tblMain"_s,
         u"Анна Борис Вера"_s,
         {}},
        {"a field that is gone", u"tblMain|Phone|=|1|NO\rtblOld|Name|=|Анна|NO"_s, u"qdfMain"_s,
         u"Анна Борис Вера"_s, u"Анна Борис Вера"_s},
    };
    for (const auto& each : cases) {
        Give(u"Врач"_s, {}, each.rules);
        EXPECT_EQ(Names(each.table), each.shown) << each.what;
        EXPECT_EQ(EditableNames(each.table), each.editable) << each.what;
    }
}

TEST_F(RightsTest, AskTheStoredRecordAndNotWhatIsTyped) {
    Give(u"Врач"_s, {}, u"tblMain|City|=|Ржев|RO"_s);
    Recordset rows;
    OpenRecordset(rows, u"SELECT * FROM qdfMain"_s);
    rows.Fields(u"City"_s).SetValue(u"Тверь"_s);
    EXPECT_FALSE(CanEditRecord(&rows, u"qdfMain"_s));
    rows.CancelUpdate();
    rows.AddNew();
    rows.Fields(u"City"_s).SetValue(u"Ржев"_s);
    EXPECT_TRUE(CanEditRecord(&rows, u"qdfMain"_s));
}
