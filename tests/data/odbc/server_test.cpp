#include "data/catalogue.h"
#include "data/connection.h"
#include "data/odbc/link/serverlink.h"
#include "data/patience.h"
#include "data/recordset.h"
#include "postgres/postgresdatabase.h"
#include "postgres/postgrestexts.h"
#include "util/values/date.h"
#include "util/values/value.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Kind = DbError::Kind;

namespace {

template <class Work>
DbError ErrorOf(const Work& work) {
    try {
        work();
    } catch (const DbError& error) {
        return error;
    }
    return {Kind::Reentrance, u"no error"_s};
}

/// The real backend on PostgreSQL: two doctors, and three visits whose view joins them twice.
struct OnServer : testing::Test {
    OnServer() {
        database.Open(connection);
        for (const QString& sql : {
                 u"CREATE TABLE tblDoctors (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"Name TEXT(20) WITH COMP NOT NULL DEFAULT \"\", Secret TEXT(20))"_s,
                 u"CREATE UNIQUE INDEX ByName ON tblDoctors (Name) WITH IGNORE NULL"_s,
                 u"CREATE TABLE tblVisits (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"DoctorID INTEGER, NurseID INTEGER, Seen DATETIME, Price CURRENCY, "
                 u"Paid YESNO NOT NULL DEFAULT 0, Notes LONGTEXT, Scan LONGBINARY)"_s,
                 u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, d.Name AS Doctor, n.Name AS Nurse, "
                 u"n.ID AS NurseKey, Price * 2 AS Twice FROM (tblVisits LEFT JOIN tblDoctors d ON "
                 u"DoctorID = d.ID) LEFT JOIN tblDoctors n ON NurseID = n.ID"_s,
                 u"INSERT INTO tblDoctors (Name) VALUES ('Орлов')"_s,
                 u"INSERT INTO tblDoctors (Name) VALUES ('Ёлкина')"_s,
                 u"INSERT INTO tblVisits (DoctorID, NurseID, Price) VALUES (1, 2, 30)"_s,
                 u"INSERT INTO tblVisits (DoctorID, Price, Paid) VALUES (1, 10, True)"_s,
                 u"INSERT INTO tblVisits (DoctorID, Price) VALUES (2, 20)"_s,
             })
            connection.Execute(sql);
    }

    QVariant Value(const QString& sql) { return connection.QueryValue(sql); }
    void Open(const QString& sql) {
        rows.Open(sql, connection, Recordset::Keyset, Recordset::Optimistic);
    }
    QString Listed(const QString& field) {
        QStringList values;
        for (rows.MoveFirst(); !rows.Eof(); rows.MoveNext())
            values += Values::ToText(rows.Fields(field).Value());
        return values.join(u' ');
    }

    PostgresDatabase database;
    Connection connection;
    Recordset rows;
};

TEST_F(OnServer, AMillionRowsOpenPageAndChange) {
    connection.Execute(u"CREATE TABLE tblBig (ID AutoIncrement PRIMARY KEY, Code INTEGER)"_s);
    connection.ExecuteAsWritten(
        uR"(INSERT INTO "tblBig" ("Code") SELECT 2 * n FROM generate_series(1, 1000000) AS n)"_s);
    Open(u"SELECT * FROM TBLBIG"_s);
    EXPECT_EQ(rows.RecordCount(), 1'000'000);
    rows.Find(u"[Code]=1975308"_s);
    EXPECT_EQ(rows.AbsolutePosition(), 987654);

    rows.Fields(u"Code"_s).SetValue(7);
    rows.Update();
    EXPECT_EQ(Value(u"SELECT ID FROM tblBig WHERE Code = 7"_s), 987654);
    rows.AddNew();
    rows.Update();
    EXPECT_EQ(rows.Fields(u"ID"_s).Value(), 1'000'001);
    EXPECT_EQ(Value(u"SELECT @@IDENTITY"_s), 1'000'001);
    rows.MoveFirst();
    rows.Delete();
    EXPECT_EQ(Value(u"SELECT Min(ID) FROM tblBig"_s), 2);
}

TEST_F(OnServer, ValuesComeBackEqual) {
    QByteArray scan(3'000'000, Qt::Uninitialized);
    for (qsizetype i = 0; i < scan.size(); ++i)
        scan[i] = char(i * 7 % 251);
    const std::pair<QString, QVariant> values[] = {
        {u"Notes"_s, u"Жалоб нет; 'R & D' -- ? {fn} \\\r\n😀 "_s.repeated(200)},
        {u"Scan"_s, scan},
        {u"Seen"_s, Values::MakeDate(2024, 3, 31, 2, 30, 59)},
        {u"Price"_s, 1234.5678},
        {u"Paid"_s, true},
        {u"NurseID"_s, Values::Null()},
    };
    Open(u"SELECT * FROM qdfVisits"_s);
    for (const auto& [field, value] : values)
        rows.Fields(field).SetValue(value);
    rows.Update();
    for (const auto cursor : {Recordset::Keyset, Recordset::Static}) {
        for (const auto* list : {u"*", u"Notes, Scan, Seen, Price, Paid, NurseID"}) {
            rows.Open(u"SELECT %1 FROM qdfVisits WHERE ID = 1"_s.arg(list), connection, cursor);
            for (const auto& [field, value] : values)
                EXPECT_TRUE(rows.Fields(field).Value() == value) << field.toStdString();
        }
    }
}

TEST_F(OnServer, AFieldIsWrittenOnlyByTheKeyOfItsOwnJoin) {
    Open(u"SELECT * FROM qdfVisits ORDER BY Twice DESC"_s);
    EXPECT_EQ(Listed(u"ID"_s), u"1 3 2"_s);
    rows.MoveFirst();
    // The view shows the key of the nurse's row, but not that of the doctor's in the same table.
    for (const QString& field : {u"Doctor"_s, u"Twice"_s})
        EXPECT_EQ(ErrorOf([&] { rows.Fields(field).SetValue(1); }).kind(), Kind::ReadOnly);
    rows.Fields(u"Nurse"_s).SetValue(u"Соснина"_s);
    rows.Fields(u"Price"_s).SetValue(4);
    rows.Update();
    EXPECT_EQ(rows.Fields(u"Twice"_s).Value(), 8);
    Open(u"SELECT Name FROM tblDoctors ORDER BY ID"_s);
    EXPECT_EQ(Listed(u"Name"_s), u"Орлов Соснина"_s);
}

TEST_F(OnServer, RowsHaveKeysOnlyWhenTheFirstCounterTellsThemApart) {
    const QString joined =
        u"SELECT d.*, v.Price FROM tblDoctors d INNER JOIN tblVisits v ON v.DoctorID = d.ID "_s;
    const std::tuple<QString, bool, QString> cases[] = {
        {u"SELECT TOP 2 ID AS K, Price FROM tblVisits ORDER BY Price;"_s, true, u"10 20"_s},
        {u"SELECT ID, Price FROM tblVisits ORDER BY 2"_s, true, u"10 20 30"_s},
        {u"SELECT Price FROM tblVisits ORDER BY ID"_s, false, u"30 10 20"_s},
        {u"SELECT DISTINCT ID, Price FROM tblVisits ORDER BY ID"_s, false, u"30 10 20"_s},
        {u"SELECT Max(ID) AS ID, Sum(Price) AS Price FROM tblVisits"_s, false, u"60"_s},
        {joined + u"ORDER BY Price"_s, false, u"10 20 30"_s},
        {joined + u"WHERE Price < 25"_s, true, u"10 20"_s},
        {joined + u"WHERE Price > 15"_s, true, u"30 20"_s},
        {u"SELECT v.*, d.* FROM tblVisits v, tblDoctors d WHERE DoctorID = d.ID"_s, true,
         u"30 10 20"_s},
    };
    for (const auto& [sql, hasKeys, prices] : cases) {
        SCOPED_TRACE(sql.toStdString());
        Open(sql);
        EXPECT_EQ(rows.Updatable(), hasKeys);
        EXPECT_EQ(Listed(u"Price"_s), prices);
    }
    EXPECT_EQ(rows.Fields(8).Name(), u"d.ID"_s);
}

TEST_F(OnServer, ARowThatLeavesItsViewStaysUntilItIsDeleted) {
    connection.Execute(u"CREATE VIEW qdfOpen AS SELECT * FROM tblVisits WHERE NOT Paid"_s);
    Open(u"SELECT * FROM qdfOpen"_s);
    rows.Fields(u"Paid"_s).SetValue(true);
    rows.Update();
    EXPECT_EQ(rows.Fields(u"Price"_s).Value(), 30);

    Connection other;
    database.Open(other);
    EXPECT_EQ(other.Execute(u"DELETE FROM tblVisits WHERE Paid"_s), 2);
    rows.Fields(u"Price"_s).SetValue(1);
    EXPECT_EQ(ErrorOf([&] { rows.Update(); }).kind(), Kind::RowGone);
}

TEST_F(OnServer, FindFilterAndSortReadPagesNotSingleRows) {
    connection.ExecuteAsWritten(
        uR"(INSERT INTO "tblVisits" ("Price") SELECT 3000 - n FROM generate_series(1, 2000) AS n;
            CREATE SEQUENCE statements;
            CREATE VIEW counted AS SELECT * FROM "tblVisits" WHERE (SELECT nextval('statements')) > 0;
            COMMENT ON VIEW counted IS 'CREATE VIEW v AS SELECT * FROM tblVisits')"_s);
    const auto statementsOf = [&](const auto& work) {
        Open(u"SELECT * FROM counted"_s);
        const int before = Value(u"SELECT last_value FROM statements"_s).toInt();
        work();
        return Value(u"SELECT last_value FROM statements"_s).toInt() - before;
    };
    EXPECT_EQ(statementsOf([&] { rows.ValueAt(101, 0), rows.ValueAt(200, 0); }), 1);
    EXPECT_LE(statementsOf([&] { rows.Find(u"NurseID = 9"_s); }), 1);
    EXPECT_LE(statementsOf([&] { rows.Find(u"Price = 1001"_s); }), 5);
    EXPECT_EQ(rows.Fields(u"ID"_s).Value(), 2002);
    EXPECT_LE(statementsOf([&] { rows.SetSort(u"Price DESC"_s); }), 5);
    rows.SetFilter(u"Price < 1001"_s);
    EXPECT_EQ(Listed(u"Price"_s), u"1000 30 20 10"_s);
}

TEST_F(OnServer, AnInnerRollbackOrAFailedStatementKeepsTheOuterWork) {
    Transaction outer(connection);
    connection.Execute(u"INSERT INTO tblDoctors (Name) VALUES ('Первый')"_s);
    {
        const Transaction inner(connection);
        connection.Execute(u"DELETE FROM tblDoctors"_s);
        connection.Execute(u"ALTER TABLE tblDoctors ADD COLUMN Room INTEGER"_s);
        EXPECT_EQ(connection.Describe(u"SELECT * FROM tblDoctors"_s).columns.size(), 4u);
    }
    EXPECT_EQ(connection.Describe(u"SELECT * FROM tblDoctors"_s).columns.size(), 3u);
    EXPECT_THROW(connection.Execute(u"INSERT INTO tblDoctors (Name) VALUES ('ОРЛОВ')"_s), DbError);
    EXPECT_EQ(connection.Identity(), 0);
    connection.Execute(u"INSERT INTO tblDoctors (ID, Name) VALUES (40, 'Второй')"_s);
    EXPECT_EQ(connection.Identity(), 40);
    outer.Commit();

    Connection other;
    database.Open(other);
    EXPECT_EQ(other.QueryValue(u"SELECT Count(*) FROM tblDoctors"_s), 4);
}

TEST_F(OnServer, AStoppedStatementEndsAndUndoesItsWholeTransaction) {
    struct Impatience : Patience {
        Impatience() { Install(this); }
        bool IsOver(std::chrono::milliseconds) override { return true; }
        void StatementEnded() override {}
    } impatience;
    const auto insert = [&] {
        connection.Execute(u"INSERT INTO tblDoctors (Name) VALUES ('Соколова')"_s);
    };
    {
        Transaction transaction(connection);
        insert();
        EXPECT_EQ(ErrorOf([&] { connection.ExecuteAsWritten(u"SELECT pg_sleep(60)"_s); }).kind(),
                  Kind::Stopped);
        EXPECT_EQ(ErrorOf(insert).kind(), Kind::Other);
    }
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblDoctors"_s), 2);
}

TEST_F(OnServer, NobodyStopsARestore) {
    struct Impatience : Patience {
        Impatience() { Install(this); }
        bool IsOver(std::chrono::milliseconds) override { return true; }
        bool IsLost(std::chrono::milliseconds) override { return true; }
        void StatementEnded() override {}
    };
    ServerTexts texts = PostgresTexts();
    texts.restore = u"CREATE TABLE restored"_s;
    Connection other;
    other.OpenServer(database.ConnectionString(), PostgresDatabase::Password(), texts);
    const Impatience impatience;
    EXPECT_NO_THROW(
        other.ExecuteAsWritten(u"CREATE TABLE restored AS SELECT 1 FROM pg_sleep(0.3)"_s));
}

TEST_F(OnServer, ARepaintDuringALongStatementDoesNotReachTheDriver) {
    connection.ExecuteAsWritten(
        uR"(INSERT INTO "tblVisits" ("Price") SELECT n FROM generate_series(1, 2000) AS n)"_s);
    Open(u"SELECT * FROM tblVisits"_s);
    struct Repaint : Patience {
        explicit Repaint(Recordset& rows) : shown(rows) { Install(this); }
        bool IsOver(std::chrono::milliseconds) override {
            told = ErrorOf([&] { shown.ValueAt(1500, 0); }).Text();
            return false;
        }
        void StatementEnded() override {}
        Recordset& shown;
        QString told;
    } repaint(rows);
    connection.ExecuteAsWritten(u"SELECT pg_sleep(0.3)"_s);
    EXPECT_EQ(repaint.told, u"База данных ещё выполняет другую команду.");
    EXPECT_EQ(rows.ValueAt(1500, 0), 1500);
}

TEST_F(OnServer, OnlyOneUserAtATimeHasATransaction) {
    Connection other;
    database.Open(other);
    other.ExecuteAsWritten(u"SET lock_timeout = 50"_s);
    {
        const Transaction mine(connection);
        Transaction(connection).Commit();
        EXPECT_EQ(ErrorOf([&] { other.Begin(); }).kind(), Kind::Locked);
        EXPECT_FALSE(other.InTransaction());
        // What he does next must not stay in the transaction that was refused.
        other.Execute(u"DELETE FROM tblVisits WHERE ID = 1"_s);
        EXPECT_EQ(Value(u"SELECT Count(*) FROM tblVisits"_s), 2);
    }
    Transaction(other).Commit();
    EXPECT_NO_THROW(Transaction(connection).Commit());
}

TEST_F(OnServer, TheServersOwnAnswersGoBeforeTheDrivers) {
    ServerTexts texts = PostgresTexts();
    texts.changedRows = u"SELECT 7"_s;
    texts.begin = u"BEGIN; SELECT 0"_s;
    texts.isSingleWrite = [](const QString& sql) { return !sql.contains(u"13"); };
    Connection other;
    other.OpenServer(database.ConnectionString(), PostgresDatabase::Password(), texts);
    EXPECT_EQ(ErrorOf([&] { other.Begin(); }).kind(), Kind::Locked);
    EXPECT_EQ(other.Execute(u"DELETE FROM tblVisits WHERE ID = 1"_s), 7);
    for (const QString& sql :
         {u"UPDATE tblVisits SET Price = 13"_s, u"INSERT INTO tblVisits (Price) VALUES (13)"_s})
        EXPECT_EQ(ErrorOf([&] { other.Execute(sql); }).kind(), Kind::Syntax);
    EXPECT_EQ(Value(u"SELECT Sum(Price) FROM tblVisits"_s), 30);
}

TEST_F(OnServer, ACutConnectionSavesNothingAndKeepsTheTypedRow) {
    {
        Transaction transaction(connection);
        connection.Execute(u"DELETE FROM tblVisits WHERE ID = 2"_s);
        database.CutConnections();
        const auto write = [&] { connection.Execute(u"DELETE FROM tblVisits WHERE ID = 3"_s); };
        EXPECT_TRUE(ErrorOf(write).Text().startsWith(u"Связь с сервером потеряна."));
        EXPECT_THROW(write(), DbError);
        EXPECT_THROW(transaction.Commit(), DbError);
    }
    EXPECT_EQ(Value(u"SELECT Count(*) FROM tblVisits"_s), 3);

    Open(u"SELECT * FROM tblVisits"_s);
    rows.Fields(u"Notes"_s).SetValue(u"Набрано"_s);
    database.CutConnections();
    EXPECT_THROW(rows.Update(), DbError);
    EXPECT_EQ(Value(u"SELECT Count(Notes) FROM tblVisits"_s), 0);
    rows.Update();
    EXPECT_EQ(Value(u"SELECT Notes FROM tblVisits WHERE ID = 1"_s), u"Набрано"_s);
}

TEST_F(OnServer, ALineThatBrokeAtRestFailsNobody) {
    ServerLink link({database.Server(), database.Name(), database.User(), database.Password()},
                    PostgresTexts(), std::chrono::milliseconds(0));
    database.CutConnections();
    EXPECT_EQ(link.Run(u"SELECT 1"_s).FirstValue(), 1);
    EXPECT_EQ(link.Outages(), 0);

    link.Begin();
    database.CutConnections();
    EXPECT_THROW(link.Run(u"SELECT 1"_s), DbError) << "a transaction can't move to a new line";
}

TEST_F(OnServer, ACrashedServerIsToldAndFoundAgain) {
    database.CrashServer();
    EXPECT_TRUE(
        ErrorOf([&] { Value(u"SELECT 1"_s); }).Text().startsWith(u"Связь с сервером потеряна."));
    EXPECT_EQ(Value(u"SELECT 1"_s), 1);
}

TEST_F(OnServer, ATransactionThatTheServerEndedCannotGoOn) {
    {
        Transaction transaction(connection);
        connection.Execute(u"DELETE FROM tblVisits WHERE ID = 2"_s);
        EXPECT_THROW(connection.ExecuteAsWritten(u"ROLLBACK; SELECT 1 / 0"_s), DbError);
        EXPECT_THROW(connection.Execute(u"DELETE FROM tblVisits WHERE ID = 3"_s), DbError);
        EXPECT_THROW(transaction.Commit(), DbError);
    }
    EXPECT_EQ(Value(u"SELECT Count(*) FROM tblVisits"_s), 3);
}

TEST_F(OnServer, ErrorsHaveTheirKinds) {
    const std::pair<QString, Kind> cases[] = {
        {u"SELECT * FROM tblNone"_s, Kind::NoTable},
        {u"UPDATE tblDoctors SET None = 1"_s, Kind::NoField},
        {u"UPDATE tblDoctors SET Name = 'x'"_s, Kind::Duplicate},
        {u"UPDATE tblDoctors SET Name = Null"_s, Kind::Required},
        {u"UPDATE tblDoctors SET Secret = 'длиннее, чем двадцать знаков'"_s, Kind::TooLong},
        {u"UPDATE tblVisits SET Price = 'x'"_s, Kind::Mismatch},
        {u"DELETE FROM tblVisits; DELETE FROM tblDoctors"_s, Kind::Syntax},
    };
    for (const auto& [sql, kind] : cases)
        EXPECT_EQ(ErrorOf([&] { connection.Execute(sql); }).kind(), kind) << sql.toStdString();
    EXPECT_THROW(connection.Describe(u"DELETE FROM tblVisits"_s), DbError);
    EXPECT_EQ(Value(u"SELECT Count(*) FROM tblVisits"_s), 3);
}

TEST_F(OnServer, AFailedLoginTellsWhyAndNotThePassword) {
    const auto textOf = [&](const ServerTexts& texts) {
        return ErrorOf(
                   [&] { connection.OpenServer(database.ConnectionString(), u"Тайна7"_s, texts); })
            .Text();
    };
    const QString refusal = textOf(PostgresTexts());
    EXPECT_TRUE(refusal.contains(u"отказал во входе")) << refusal.toStdString();
    EXPECT_FALSE(refusal.contains(u"Тайна7"));
    EXPECT_EQ(connection.GetState(), Connection::Closed);

    ServerTexts withoutDriver = PostgresTexts();
    withoutDriver.driverString = [](const ServerLogin&) { return u"Driver={None};"_s; };
    EXPECT_TRUE(textOf(withoutDriver).contains(u"не установлен драйвер"));
}

TEST_F(OnServer, TheCatalogueTellsWhatAnyUserMade) {
    const Catalogue catalogue(connection);
    const auto columns = catalogue.Columns(u"TBLDOCTORS"_s);
    EXPECT_TRUE(columns[0].counter);
    EXPECT_EQ(std::tuple(columns[1].size, columns[1].nullable, columns[1].unique),
              std::tuple(20, false, true));
    EXPECT_EQ(columns[1].defaultValue, u"\"\""_s);
    EXPECT_EQ(catalogue.Columns(u"tblVisits"_s)[5].defaultValue, u"0"_s);
    const auto indexes = catalogue.Indexes(u"tblDoctors"_s);
    ASSERT_EQ(indexes.size(), 2u);
    EXPECT_TRUE(indexes[0].primary);
    EXPECT_EQ(indexes[1].name, u"ByName"_s);

    const QueryDescription view = connection.Describe(u"SELECT * FROM qdfVisits"_s);
    EXPECT_EQ(view.tables, (QStringList{u"tblVisits"_s, u"tblDoctors"_s}));
    std::vector<int> types;
    for (const Jet::ResultColumn& column : view.columns)
        types.push_back(column.type);
    EXPECT_EQ(types, (std::vector{3, 3, 3, 7, 6, 11, 203, 205, 202, 202, 3, 6}));

    Connection other;
    database.Open(other);
    other.Execute(u"CREATE VIEW qdfNew AS SELECT Name FROM tblDoctors"_s);
    EXPECT_EQ(catalogue.ViewText(u"qdfnew"_s), u"SELECT Name FROM tblDoctors"_s);
    EXPECT_EQ(catalogue.Views().size(), 2u);
}

TEST_F(OnServer, ColumnsReadMissesNoWayToAField) {
    connection.Execute(u"CREATE VIEW qdfAll AS SELECT ID, Secret AS Other FROM tblDoctors"_s);
    connection.ExecuteAsWritten(uR"(CREATE VIEW opaque AS SELECT "Secret" FROM "tblDoctors")"_s);
    const std::pair<QString, bool> cases[] = {
        {u"SELECT * FROM qdfVisits"_s, false},
        {u"SELECT Count(*) FROM tblDoctors"_s, false},
        {u"SELECT Other FROM qdfAll"_s, true},
        {u"SELECT * FROM opaque"_s, true},
        {u"SELECT tblVisits.* FROM tblDoctors AS tblVisits"_s, true},
        {u"SELECT ID FROM tblDoctors ORDER BY [SECRET]"_s, true},
        {u"SELECT ID FROM tblVisits WHERE EXISTS (SELECT 1 FROM qdfAll WHERE Other > '')"_s, true},
        {u"SELECT Notes FROM tblVisits UNION SELECT Secret FROM tblDoctors"_s, true},
    };
    for (const auto& [sql, readsSecret] : cases) {
        const StoredColumn secret{u"tblDoctors"_s, u"Secret"_s};
        EXPECT_EQ(std::ranges::count(connection.ColumnsRead(sql), secret), int(readsSecret))
            << sql.toStdString();
    }
}

TEST_F(OnServer, ASnapshotKeepsItsRowsWhenTheyAreDeleted) {
    rows.Open(u"SELECT Doctor FROM qdfVisits ORDER BY ID"_s, connection, Recordset::Static);
    connection.Execute(u"DELETE FROM tblDoctors"_s);
    EXPECT_EQ(Listed(u"Doctor"_s), u"Орлов Орлов Ёлкина"_s);
}

}  // namespace
