/*
 * Checks on a real server that permission rules set on a table still hold when its data is read
 * through views. The fixture signs in one restricted user; the tests then ask the rights functions
 * which columns are hidden, or count the rows left once the permission condition is added. What
 * changes is the thing between user and table: a view in the server's own dialect, a star expanded
 * earlier, a cut connection, a disabled account.
 */
#include "db/serverpractice.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// A user who may see neither the cities nor the patients from Клин.
struct RightsOnServer : testing::Test, ServerPractice {
    RightsOnServer() {
        db.SetUser({.id = 2, .role = CDb::userRole.toString()});
        db.SetPermissions(
            PermissionRules::FromText(u"tblMain|City|NO"_s, u"tblMain|Name|=|Петров|NO"_s));
    }

    /// Makes a view as the server's own tools would, in a dialect that our parser does not read.
    void CreateForeignView(const QString& name, const QString& select) {
        // The select is also stored between single quotes as the view's comment, so it must not
        // contain a single quote itself.
        db.Con().ExecuteAsWritten(
            u"CREATE VIEW \"%1\" AS %2; COMMENT ON VIEW \"%1\" IS 'CREATE VIEW v AS %3'"_s.arg(
                name, select, QString(select).replace(u"\"tblMain\""_s, u"tblMain"_s)));
    }
    int VisibleRows(const QString& table) {
        const QString rules = GetRecordsPermissionWhere(table);
        // Without rules there must be no WHERE at all, since a bare one is a syntax error.
        const QString where = rules.isEmpty() ? QString() : u" WHERE "_s + rules;
        return db.Con().QueryValue(u"SELECT COUNT(*) FROM "_s + table + where).toInt();
    }

    CDb& db = CDb::Instance();
};

}  // namespace

TEST_F(RightsOnServer, HoldInViewsThatOnlyTheServerCanRead) {
    CreateForeignView(u"Names"_s, uR"(SELECT "Name", "ID"::text AS "Card" FROM "tblMain")"_s);
    EXPECT_EQ(GetHiddenFields(u"Names"_s), QStringList());
    EXPECT_EQ(GetBaseTable(u"Names"_s), u"tblMain"_s);

    CreateForeignView(u"Towns"_s, uR"(SELECT "City"::text AS "Town" FROM "tblMain")"_s);
    EXPECT_EQ(GetHiddenFields(u"Towns"_s), QStringList(u"Town"_s));
    EXPECT_EQ(GetHiddenQueryColumns(u"SELECT Town AS Place FROM Towns"_s), QStringList(u"Place"_s));
    // This view has no Name column to compare, so it must show no rows rather than all of them.
    EXPECT_EQ(VisibleRows(u"Towns"_s), 0) << "the rule can't be tested there";

    CreateForeignView(u"Veiled"_s,
                      uR"(WITH p AS (SELECT "Name" FROM "tblMain") SELECT * FROM p)"_s);
    EXPECT_EQ(VisibleRows(u"Veiled"_s), 0);
}

TEST_F(RightsOnServer, FollowTheColumnsThatAStarHasKept) {
    db.Con().Execute(
        u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, Price * 2 AS TwiceCalc, "
        u"(SELECT TOP 1 City FROM tblMain) AS CityCalc FROM tblVisits"_s);
    // The view's star was expanded at its creation, so the table now has a column that the view
    // lacks.
    db.Con().ExecuteAsWritten(uR"(ALTER TABLE "tblVisits" ADD "Room" int)"_s);
    EXPECT_EQ(GetHiddenFields(u"qdfVisits"_s), QStringList(u"CityCalc"_s));
    EXPECT_EQ(VisibleRows(u"qdfMain"_s), 2);
}

TEST_F(RightsOnServer, AreNotLiftedByABrokenLine) {
    // Each question is the first to notice the break; the call after it signs in anew.
    const auto breakLine = [&] {
        // Opens a connection again if the last break left none, so there is one to cut.
        db.Con().ExecuteAsWritten(u"SELECT 1"_s);
        database.CutConnections();
    };
    breakLine();
    EXPECT_EQ(VisibleRows(u"qdfMain"_s), 0);
    breakLine();
    EXPECT_THROW(GetHiddenFields(u"qdfMain"_s), DbError);
    breakLine();
    EXPECT_TRUE(IsFieldHidden(u"qdfMain"_s, u"City"_s));
    EXPECT_EQ(GetHiddenFields(u"qdfMain"_s), QStringList(u"City"_s));
}

TEST_F(RightsOnServer, ADisabledAccountStaysDisabled) {
    // Proves that the empty password works before, so the later refusal can come from Dead alone.
    ASSERT_TRUE(CheckPassword(2, {}));
    db.Con().Execute(u"UPDATE tblUsers SET Dead = 1 WHERE ID = 2"_s);
    EXPECT_EQ(GetAccounts().size(), 1u);
    EXPECT_FALSE(CheckPassword(2, {}));
}
