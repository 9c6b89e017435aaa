/*
 * Checks that each way of writing to the database asks for the user's rights first. Situations
 * lists who is signed in and which record he reaches for; Operations lists the ways to write, each
 * with the expected answer for every situation. The main test runs all pairs, each in a
 * transaction of its own, and compares the contents of the database before and after. An allowed
 * write must change something, while a refused one must throw and change nothing.
 */
#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/recordcopying.h"
#include "db/records/recorddeletion.h"
#include "db/records/recordlinks.h"
#include "db/records/saverecord.h"
#include "db/settings/reportsettings.h"

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// A user and the record that he reaches for: the one with key 1, and in it `field`.
struct Situation {
    const char* name;
    QStringView role;
    PermissionRules rules;
    QString table;
    QString field;
};

std::vector<Situation> Situations() {
    // The rules name tblMain while the situations write through qdfMain, so a view must obey the
    // rules of its table.
    const auto onCity = [](Permission permission) {
        return PermissionRules{.fields = {{u"tblMain"_s, u"City"_s, permission}}};
    };
    const auto onAnna = [](Permission permission) {
        return PermissionRules{
            .records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Анна"_s, permission}}};
    };
    const QString patients = u"qdfMain"_s;
    // The order is that of the letters in Operation::allowed; a new situation needs one more
    // letter in every operation. The last one reaches for account 1, while SignIn signs in user 7.
    return {
        {"no rule", CDb::userRole, {}, patients, u"City"_s},
        {"guest", CDb::guestRole, {}, patients, u"City"_s},
        {"read-only field", CDb::userRole, onCity(Permission::ReadOnly), patients, u"City"_s},
        {"read-only record", CDb::userRole, onAnna(Permission::ReadOnly), patients, u"City"_s},
        {"hidden record", CDb::userRole, onAnna(Permission::Hidden), patients, u"City"_s},
        {"another's account", CDb::userRole, {}, u"tblUsers"_s, u"UserName"_s},
    };
}

/// One way to write. It throws when it is refused.
struct Operation {
    const char* name;
    /// A letter for each situation, in their order: Y when it must work, N when it must be refused,
    /// a dash when the case does not apply.
    std::string_view allowed;
    std::function<void(const Situation&)> run;
};

// Links patient 1 with visits. Visit 1 is linked by the fixture and visit 2 is not, so both adding
// 2 and removing 1 change something.
RecordLinks VisitsOf(const Situation& situation) {
    return {situation.table, u"ID"_s, 1, u"tblVisits"_s, u"ID"_s};
}

std::vector<Operation> Operations() {
    const QVariant text = u"новое"_s;
    // The answers differ with who supplies the value. A read-only field refuses what the user
    // enters but accepts a formula or a default. A new record isn't affected by a rule for Анна,
    // while a copy of her record can be made if she is read-only but not if she is hidden.
    return {
        {"change", "YNNNNN",
         [=](const Situation& s) {
             SaveRecord(s.table, 1, {{s.field, text}});
         }},
        {"change by a formula", "YNYNNN",
         [=](const Situation& s) {
             SaveRecord(s.table, 1, {}, {.automatic = {{s.field, text}}});
         }},
        {"add", "YNNYYN",
         [=](const Situation& s) {
             SaveRecord(s.table, {}, {{s.field, text}});
         }},
        {"add with a default", "YNYYYN", [](const Situation& s) { SaveRecord(s.table, {}, {}); }},
        {"delete", "YNYNNN", [](const Situation& s) { RecordDeletion(s.table, 1).Run(); }},
        {"duplicate", "YNYYNN", [](const Situation& s) { RecordCopying(s.table, 1).Run(); }},
        {"link", "YNYNNN", [](const Situation& s) { VisitsOf(s).Add({2}); }},
        {"unlink", "YNYNNN", [](const Situation& s) { VisitsOf(s).Remove({1}); }},
        {"DoInsert", "YNNYYN",
         [](const Situation& s) {
             // This call reports by its result, and Require turns a failure into the exception
             // that the test waits for. The value is an SQL literal, hence the inner quotes.
             Require(CDb::Instance().DoInsert(s.table, {{s.field, u"'x'"_s}}));
         }},
        {"DeleteRecord", "YNYNNN",
         [](const Situation& s) {
             Require(CDb::Instance().DeleteRecord(s.table, u"1"_s, u"ID"_s).succeeded);
         }},
        {"DeleteAllRecords", "YNYNNN",
         [](const Situation& s) { Require(CDb::Instance().DeleteAllRecords(s.table).succeeded); }},
        // Settings that only administrators store.
        {"own rights", "NNNNNN",
         [](const Situation&) { CDb::Instance().StoreSetting(u"7.FieldsPermissions"_s, u"x"_s); }},
        {"own rights as bookkeeping", "NNNNNN",
         [](const Situation&) {
             // The name is in lower case here, which must not get it past the check.
             CDb::Instance().StoreOwnSetting(u"7.recordspermissions"_s, u"x"_s);
         }},
        {"own rights taken away", "NNNNNN",
         [](const Situation&) {
             Require(CDb::Instance().DeleteDbSetting(u"7.RecordsPermissions"_s));
         }},
        {"own rights from another's", "NNNNNN",
         [](const Situation&) { CDb::Instance().CopyTableSettings(u"8"_s, u"7"_s); }},
        {"a formula without rights", "NNNNNN",
         [](const Situation& s) { CDb::Instance().StoreSetting(s.table + u".Totals"_s, u"x"_s); }},
        {"a stored report", "NNNNNN",
         [](const Situation&) { DeleteReportSettings({u"Report1"_s}); }},
    };
}

struct Gate : Practice {
    Gate() {
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Ржев')"_s);
        for (const int price : {10, 20})
            db.Con().Execute(u"INSERT INTO tblVisits (Price) VALUES (%1)"_s.arg(price));
        RecordLinks{u"tblMain"_s, u"ID"_s, 1, u"tblVisits"_s, u"ID"_s}.Add({1});
        Set(u"tblMain.City.DefaultValue"_s, u"Тверь"_s);
        Set(u"tblUsers.UserName.DefaultValue"_s, u"Новичок"_s);
        // Gives the case that deletes this setting something to lose. It isn't in force by itself,
        // as SignIn sets the rules; under "no rule" record 1 can be changed.
        Set(u"7.RecordsPermissions"_s, u"tblMain|ID|=|1|NO"_s);
        Set(u"Report1"_s, u"Выручка"_s);
    }
    ~Gate() override { db.SetPermissions({}); }

    void SignIn(QStringView role, const PermissionRules& rules = {}) {
        // The id must match the prefix of the settings 7.FieldsPermissions and
        // 7.RecordsPermissions, which make them the user's own.
        db.SetUser({.id = 7, .name = u"Ольга"_s, .role = role.toString()});
        db.SetPermissions(rules);
    }
    /// Returns every value of every table as one text.
    QString Contents() {
        QString contents;
        for (const CatalogueTable& table : db.Cat().Tables()) {
            // Views only repeat what the tables hold. All tables are read, not just the one
            // written to, so side effects of a refused write show as well.
            if (table.type != u"TABLE")
                continue;
            Recordset rows;
            rows.Open(u"SELECT * FROM [%1]"_s.arg(table.name), db.Con(), Recordset::Static);
            for (; !rows.Eof(); rows.MoveNext())
                for (int i = 0; i < rows.FieldCount(); ++i)
                    contents += rows.Fields(i).Value().toString() + u'|';
        }
        return contents;
    }

    MessageLog told;
};

}  // namespace

TEST_F(Gate, IsAskedByEveryWrite) {
    const std::vector<Situation> situations = Situations();
    for (const Operation& operation : Operations()) {
        for (size_t i = 0; i < situations.size(); ++i) {
            // at() throws if an operation has fewer letters than there are situations, so a
            // forgotten answer can't pass unnoticed.
            if (operation.allowed.at(i) == '-')
                continue;
            SCOPED_TRACE(testing::Message() << operation.name << ", " << situations[i].name);
            const bool isAllowed = operation.allowed.at(i) == 'Y';
            SignIn(situations[i].role, situations[i].rules);
            // Rolled back, so that each case starts from the same data.
            const Transaction transaction(db.Con());
            const QString before = Contents();
            try {
                operation.run(situations[i]);
                EXPECT_TRUE(isAllowed);
            } catch (const DbError& error) {
                // An error of another kind fails the test even where a refusal is expected, since
                // the write must be stopped by the rights and not by some other trouble.
                EXPECT_TRUE(!isAllowed && error.kind() == DbError::Kind::Denied) << error.what();
            }
            // Catches both an allowed write that did nothing and a refused one that left something
            // behind.
            EXPECT_EQ(Contents() != before, isAllowed);
        }
    }
}

TEST_F(Gate, LetsNoAccountBeMadeThroughALookup) {
    // The city now takes its list from the accounts and may add new values to it, so saving an
    // unknown city would create a user.
    Set(u"tblMain.City.LookupsTable"_s, u"tblUsers"_s);
    Set(u"tblMain.City.AddIntoList"_s, u"1"_s);
    SignIn(CDb::userRole);
    SaveRecord(u"qdfMain"_s, 1, {{u"City"_s, u"Самозванец"_s}});
    // The city itself is saved, the number of accounts stays at 3, and the user gets one message.
    EXPECT_EQ(Value(u"SELECT City FROM tblMain"_s), u"Самозванец"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblUsers"_s), 3);
    EXPECT_EQ(told.boxes.size(), 1);
}
