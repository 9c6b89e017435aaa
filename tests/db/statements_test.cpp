/*
 * Checks the functions that run SQL and open or close recordsets for the rest of the program. They
 * report failure by their result, with the reason kept in CurrentError, so callers need not catch
 * exceptions. The fixture fills tblMain with three cities and installs itself as the message
 * handler, which lets a test count the errors shown. Other tests cover wildcards, editable cursors
 * and typed statements that must be tested without being run.
 */
#include "db/statements.h"

#include "db/currenterror.h"
#include "db/practice.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

struct Statements : Practice, SilentMessages {
    // Three rows with the numbers 1 to 3. Two of the cities begin with Рж, and one contains the
    // other, which the LIKE tests below rely on.
    Statements() {
        Messages::Install(this);
        for (const QString& city : {u"Ржев"_s, u"Тверь"_s, u"Ржевка"_s})
            db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('%1')"_s.arg(city));
    }
    void ShowErrorMessage(const QString&, const std::exception& error,
                          const ErrorReport&) override {
        // Keeps the text instead of showing it, so a test can tell a reported failure from a
        // silent one.
        shown += QString::fromUtf8(error.what());
    }

    QStringList shown;
};

}  // namespace

TEST_F(Statements, TellWhatTheyGaveAndWhyTheyFailed) {
    EXPECT_EQ(ExecuteSql(u"\n select COUNT(*) FROM tblMain"_s).value, 3);
    EXPECT_EQ(ExecuteSql(u"UPDATE tblMain SET Paid = 1 WHERE City LIKE 'Рж%'"_s).rows, 2);
    const SqlResult none = ExecuteSql(u"SELECT City FROM tblMain WHERE ID = 99"_s);
    // A query without rows has succeeded. Only the invalid value tells it from one that found
    // something.
    EXPECT_TRUE(none.succeeded);
    EXPECT_FALSE(none.value.isValid());

    EXPECT_FALSE(ExecuteSql(u"DELETE FROM tblGone"_s));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::NoTable);
    EXPECT_FALSE(ExecuteSql({}));
    // An empty statement fails without a reason of its own, and the NoTable of the statement
    // before it must not linger.
    EXPECT_FALSE(CurrentError::Last());
}

TEST_F(Statements, ThatChangeSettingsAreSeenInMemory) {
    db.StoreSetting(u"5.VisibleTabs"_s, u"a"_s);
    EXPECT_EQ(db.GetDbSetting(u"5.VisibleTabs"_s), u"a");
    // The small letters and brackets must not keep the statement from being recognised as a change
    // to the settings, or the next read would still give the remembered a.
    EXPECT_EQ(ExecuteSql(u"delete from [tblSettings]"_s).rows, 1);
    EXPECT_EQ(db.GetDbSetting(u"5.VisibleTabs"_s), QString());
}

TEST_F(Statements, OpenRowsThatTheCursorAllowsToEdit) {
    // The cursor decides and not the lock: Keyset can be edited even with a read-only lock, while
    // Static cannot even with an optimistic one.
    const struct {
        Recordset::CursorType cursor;
        Recordset::LockType lock;
        bool editable;
    } cases[] = {
        {Recordset::UnspecifiedCursor, Recordset::UnspecifiedLock, true},
        {Recordset::Keyset, Recordset::ReadOnlyLock, true},
        {Recordset::Static, Recordset::Optimistic, false},
        {Recordset::ForwardOnly, Recordset::Optimistic, false},
    };
    Recordset rows;
    for (const auto& each : cases) {
        EXPECT_TRUE(OpenRecordset(rows, u"SELECT * FROM tblMain"_s,
                                  {.cursor = each.cursor, .lock = each.lock}));
        EXPECT_EQ(rows.Updatable(), each.editable) << each.cursor;
    }
    // rows is still open from the loop. A failed opening has to leave it closed, so that nobody
    // goes on with the old rows.
    EXPECT_FALSE(OpenRecordset(rows, u"SELECT * FROM tblMain ORDER BY Gone"_s));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::NoField);
    EXPECT_FALSE(RecordsetIsOpen(&rows));
}

TEST_F(Statements, ClosingRowsSavesAPendingEditOrSaysThatItIsLost) {
    Recordset rows;
    OpenRecordset(rows, u"SELECT * FROM tblMain WHERE ID = 1"_s);
    rows.Fields(u"City"_s).SetValue(u"Торжок"_s);
    // The new city was set but never saved explicitly; closing does it.
    EXPECT_TRUE(CloseRecordset(&rows));
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Торжок"_s);

    OpenRecordset(rows, u"SELECT * FROM tblMain WHERE ID = 1"_s);
    rows.Fields(u"City"_s).SetValue(u"Ржев"_s);
    // The row vanishes under the pending edit, so closing cannot save it. It has to say so and
    // still close the recordset.
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    EXPECT_FALSE(CloseRecordset(&rows));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::RowGone);
    EXPECT_FALSE(RecordsetIsOpen(&rows));
    EXPECT_TRUE(CloseRecordset(nullptr));
}

TEST_F(Statements, OnlyPatternsGetTheWildcardsOfTheDatabase) {
    // The stars and question marks in this name are plain text and must reach the table unchanged,
    // both here and in the comparison with = below.
    db.Con().Execute(u"UPDATE tblMain SET Born = #2024-03-03#, Name = 'a*b?' WHERE ID = 1"_s);
    const auto count = [](const QString& condition) {
        const auto rows = GetRecordset(u"SELECT * FROM tblMain WHERE "_s + condition,
                                       {.cursor = Recordset::Keyset, .clientSide = true});
        return rows->RecordCount();
    };
    EXPECT_EQ(count(u"City LIKE 'Рж*' AND Born > #2024-03-02# AND Name = 'a*b?' ORDER BY City"_s),
              1);
    // The question mark stands for one letter, so Рж?в excludes Ржев. Of the two cities containing
    // ев only Ржевка remains.
    EXPECT_EQ(count(u"City NOT LIKE 'Рж?в' AND City LIKE '%ев%'"_s), 1);

    db.Con().Close();
    EXPECT_EQ(GetRecordset(u"SELECT 1"_s), nullptr);
}

TEST_F(Statements, TestingATypedTextRunsNothing) {
    EXPECT_TRUE(OpenSqlReadOnly(u"SELECT City FROM tblMain;"_s, true));
    EXPECT_TRUE(shown.isEmpty());
    // Each text is refused twice, but only the first call, with true, may report it. The blank
    // text after the loop is refused without a message, so four are counted in all.
    for (const QString& sql : {u"DELETE FROM tblMain"_s, u"SELECT 1; DELETE FROM tblMain"_s,
                               u"SELECT Gone FROM tblMain"_s, u"Ржев"_s}) {
        EXPECT_FALSE(OpenSqlReadOnly(sql, true));
        EXPECT_FALSE(OpenSqlReadOnly(sql));
    }
    EXPECT_FALSE(OpenSqlReadOnly(u"  "_s, true));
    EXPECT_EQ(shown.size(), 4);
    // Neither DELETE was run, not even the one behind a harmless SELECT.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 3);
}
