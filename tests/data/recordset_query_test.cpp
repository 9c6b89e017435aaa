/*
 * Checks Recordsets opened on a database, mostly through two connections to the same file:
 * "connection", which the recordset under test uses, and "other", which plays another user. The
 * first group covers what opening decides, which changes a keyset or a snapshot shows, and how
 * finding, filtering, sorting and bookmarks behave on query results. The second group,
 * RecordsetFreshness, checks IsUpToDate, which tells whether a write may have changed the set or
 * order of the rows. Tests with tables of cases often leave their writes in the database, so the
 * order of those cases matters.
 */
#include "recordset_database.h"
#include "util/values/date.h"

using namespace Qt::StringLiterals;

namespace {

using Kind = DbError::Kind;
using RecordsetQuery = RecordsetDatabase;

}  // namespace

TEST_F(RecordsetQuery, EveryErrorComesAtOpeningAndLeavesItClosed) {
    const std::pair<QString, Kind> cases[] = {
        {u"SELECT * FROM Nothing"_s, Kind::NoTable},
        {u"SELECT Nothing FROM Person"_s, Kind::NoField},
        {u"SELECT * FROM Person ORDER BY Nothing"_s, Kind::NoField},
        {u"SELECT * FROM"_s, Kind::Syntax},
        {u"DELETE FROM Person"_s, Kind::Syntax},
    };
    for (const auto cursor : {Recordset::Keyset, Recordset::Static, Recordset::ForwardOnly}) {
        for (const auto& [sql, kind] : cases) {
            // A working query is opened first, so the failing one must also clear away the rows
            // and fields that were there before.
            Open(u"SELECT * FROM Person"_s, cursor);
            EXPECT_EQ(Failure([&] { Open(sql, cursor); }), kind) << sql.toStdString();
            EXPECT_EQ(recordset.GetState(), Recordset::Closed);
            EXPECT_EQ(recordset.FieldCount(), 0);
        }
    }
    // DELETE was refused as a syntax error before it could run, so the three persons are still
    // there.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM Person"_s), 3);
}

TEST_F(RecordsetQuery, WhatWasAskedForDecidesWhatItIs) {
    struct Case {
        QString sql;
        Recordset::CursorType cursor;
        Recordset::LockType lock;
        Recordset::Location location;
        bool updatable;
        qint64 count;
    };
    const QString all = u"SELECT * FROM Person"_s;
    const auto anyLock = Recordset::UnspecifiedLock;
    const auto server = Recordset::ServerSide;
    // A keyset is updatable unless the lock forbids it or the rows cannot be traced to single
    // table rows, as with COUNT, DISTINCT or no table; TOP does not hinder it. A static or
    // forward-only cursor on the server is not updatable. -1 means that the number of rows is not
    // known, as a forward-only cursor does not count them.
    const Case cases[] = {
        {all, Recordset::UnspecifiedCursor, anyLock, server, true, 3},
        {all, Recordset::Keyset, Recordset::Optimistic, server, true, 3},
        {all, Recordset::Keyset, Recordset::ReadOnlyLock, server, false, 3},
        {all, Recordset::Static, anyLock, server, false, 3},
        {all, Recordset::ForwardOnly, anyLock, server, false, -1},
        {all, Recordset::Keyset, Recordset::BatchOptimistic, Recordset::ClientSide, true, 3},
        {u"SELECT TOP 2 * FROM Person"_s, Recordset::Keyset, anyLock, server, true, 2},
        {u"SELECT COUNT(*) AS N FROM Person"_s, Recordset::Keyset, anyLock, server, false, 1},
        {u"SELECT DISTINCT Paid FROM Person"_s, Recordset::Keyset, anyLock, server, false, 2},
        {u"SELECT 1"_s, Recordset::Keyset, anyLock, server, false, 1},
    };
    for (const Case& each : cases) {
        // The location has to be set before opening, because Open takes no argument for it.
        recordset.SetCursorLocation(each.location);
        recordset.Open(each.sql, connection, each.cursor, each.lock);
        EXPECT_EQ(recordset.Updatable(), each.updatable) << &each - cases;
        EXPECT_EQ(recordset.RecordCount(), each.count) << &each - cases;
        EXPECT_EQ(recordset.AbsolutePosition(), 1);
        EXPECT_EQ(recordset.Source(), each.sql);
        EXPECT_EQ(recordset.ActiveConnection(), &connection);
    }
}

TEST_F(RecordsetQuery, ASnapshotHoldsTheRowsThatThisConnectionThenChanges) {
    // Few rows are read at once, many when they are needed.
    for (const int count : {4, 8192}) {
        // With 8192 rows a part may still be unread when the change comes, and it has to be
        // fetched before the table is altered.
        FillLinks(count);
        for (const QString& change :
             {u"DELETE FROM Link"_s, u"UPDATE Link SET Note = 'x'"_s, u"DROP TABLE Link"_s}) {
            Open(u"SELECT * FROM Link"_s, Recordset::Static);
            // This transaction is not committed, so it is undone at the end of each round and the
            // next change finds the table and its rows again. It begins after opening, so the
            // snapshot itself was read outside it.
            const Transaction undone(connection);
            connection.Execute(change);
            EXPECT_EQ(recordset.RecordCount(), count) << change.toStdString();
            // The last row is the one most likely to be read after the change.
            recordset.MoveLast();
            EXPECT_EQ(recordset.Fields(1).Value(), u"n"_s);
        }
        Open(u"SELECT * FROM Link"_s, Recordset::Static);
        // The same must hold when the change comes from a Recordset on this connection and not
        // from an SQL statement.
        Recordset editor;
        editor.Open(u"SELECT * FROM Link"_s, connection);
        editor.Delete();
        EXPECT_EQ(recordset.RecordCount(), count);
        // Link is emptied so that the next round counts only its own rows.
        connection.Execute(u"DELETE FROM Link"_s);
    }
}

TEST_F(RecordsetQuery, ManyRowsAreFoundFilteredAndSortedAsByTheDatabase) {
    // PersonID runs from 1 to this number, which the expected values below are worked out from.
    const int count = 65536;
    FillLinks(count);
    // Both joins keep one row for each link. In the last one only PersonID 1 has a match, as 1 < 3
    // - 1 holds for person 3 alone; the LEFT JOIN keeps the others with Null.
    for (
        const QString& sql :
        {u"SELECT * FROM Link"_s, u"SELECT * FROM Link ORDER BY PersonID DESC"_s,
         u"SELECT L.PersonID, P.Name FROM Link AS L LEFT JOIN Person AS P ON L.PersonID = P.ID"_s,
         u"SELECT L.PersonID, P.ID FROM Link AS L LEFT JOIN Person AS P ON L.PersonID < P.ID - 1"_s}) {
        Open(sql);
        EXPECT_EQ(recordset.RecordCount(), count);
        recordset.Find(u"PersonID = 50000"_s);
        EXPECT_EQ(recordset.Fields(0).Value(), 50000);
        recordset.SetFilter(u"PersonID > 60000 OR PersonID = 7"_s);
        // 60001 to 65536 are 5536 rows, and PersonID 7 makes it 5537.
        EXPECT_EQ(recordset.RecordCount(), count - 60000 + 1);
        recordset.SetSort(u"PersonID DESC"_s);
        EXPECT_EQ(recordset.ValueAt(1, 0), count);
        EXPECT_EQ(recordset.ValueAt(recordset.RecordCount(), 0), 7);
        recordset.SetFilter({});
        recordset.MoveLast();
        // Dropping the filter keeps the descending sort, so the last row is number 1.
        EXPECT_EQ(recordset.Fields(0).Value(), 1);
    }
}

TEST_F(RecordsetQuery, AKeysetKeepsItsMembersAndShowsWhatOthersWrite) {
    // Анна and Борис are not paid, so the keyset is made of the rows 1 and 2.
    Open(u"SELECT ID, Name FROM Person WHERE Paid = 0"_s);
    other.Execute(u"INSERT INTO Person (Name) VALUES ('Глеб')"_s);
    other.Execute(u"UPDATE Person SET Name = 'Яна', Paid = 1 WHERE ID = 1"_s);
    // Row 1 stays although it no longer meets the WHERE, and shows its new name. Глеб meets it but
    // came too late to be a member.
    EXPECT_EQ(Rows(recordset), u"1 Яна; 2 Борис"_s);
    connection.Execute(u"UPDATE Person SET Name = 'Ян' WHERE ID = 1"_s);
    EXPECT_EQ(Rows(recordset), u"1 Ян; 2 Борис"_s);
    // The filter works on the present values: the name is now Ян, and it was Анна when the keyset
    // was opened.
    recordset.SetFilter(u"Name = 'ян'"_s);
    EXPECT_EQ(recordset.RecordCount(), 1);
    recordset.SetFilter({});
    recordset.Requery();
    // Requery asks anew who belongs to the set: row 1 is paid and leaves, row 4 joins.
    EXPECT_EQ(Rows(recordset), u"2 Борис; 4 Глеб"_s);
}

TEST_F(RecordsetQuery, FieldsStayAsTheyWereToldWhileTheTableChanges) {
    const QString sql = u"SELECT City.*, City AS Town FROM City"_s;
    Recordset keyset;
    keyset.Open(sql, connection);
    // So many links leave the snapshot with rows to read after the table has been altered.
    FillLinks(8192);
    Open(u"SELECT Link.*, Note AS Same FROM Link"_s, Recordset::Static);
    // The star would now give one column more and push Town from index 2 to 3. Values read later
    // must still land in the fields told at opening.
    other.Execute(u"ALTER TABLE City ADD COLUMN New INTEGER"_s);
    other.Execute(u"ALTER TABLE Link ADD COLUMN New INTEGER"_s);
    EXPECT_EQ(Rows(keyset), u"1 Ржев Ржев; 2 Тверь Тверь"_s);
    keyset.SetSort(u"Town DESC"_s);
    EXPECT_EQ(keyset.ValueAt(1, 2), u"Тверь"_s);
    EXPECT_EQ(recordset.ValueAt(1, 2), u"n"_s);
    keyset.Requery();
    // Requery takes the star as it is now: the new column comes on top of the former three.
    EXPECT_EQ(keyset.FieldCount(), 4);
}

TEST_F(RecordsetQuery, ARowDeletedByAnotherUserIsToldAndPassedBy) {
    Open(u"SELECT ID, Name FROM Person"_s);
    other.Execute(u"DELETE FROM Person WHERE ID = 2"_s);
    recordset.MoveNext();
    // Reading a field of the current row tells that the row is gone, while ValueAt gives an
    // invalid value without failing, so a loop over the positions goes on.
    EXPECT_EQ(Failure([&] { recordset.Fields(1).Value(); }), Kind::RowGone);
    EXPECT_EQ(Failure([&] { recordset.Fields(1).SetValue(u"x"_s); }), Kind::RowGone);
    EXPECT_FALSE(recordset.ValueAt(2, 1).isValid());
    // The missing row keeps its place in the set, and one step leads past it to the third.
    recordset.MoveNext();
    EXPECT_EQ(recordset.Fields(1).Value(), u"Вера"_s);

    recordset.Fields(1).SetValue(u"x"_s);
    other.Execute(u"DELETE FROM Person"_s);
    EXPECT_EQ(Failure([&] { recordset.Update(); }), Kind::RowGone);
    // The failed Update keeps the edit, so it has to be dropped with CancelUpdate before going on.
    EXPECT_EQ(recordset.EditMode(), Recordset::EditInProgress);
    recordset.CancelUpdate();
    // Deleting a row that is already gone is no error. The count falls from 3 to 2, because the
    // rows deleted by the other user keep their places until the next Requery.
    recordset.Delete();
    EXPECT_EQ(recordset.RecordCount(), 2);
}

TEST_F(RecordsetQuery, BookmarksOutliveDeletionsSortingAndAsking) {
    // The third query joins 3 persons with 2 cities without a condition, so one person ID occurs
    // twice and the bookmark has to stand for a pair of rows.
    for (const QString& sql : {u"SELECT * FROM Person"_s, u"SELECT * FROM People"_s,
                               u"SELECT P.ID, C.City FROM Person AS P, City AS C"_s}) {
        Open(sql);
        recordset.MoveLast();
        const QVariant last = recordset.Bookmark();
        // BookmarkAt gives the same bookmark for a position as Bookmark does for the row when it
        // is current.
        EXPECT_EQ(recordset.BookmarkAt(recordset.RecordCount()), last);
        const QVariant id = recordset.Fields(0).Value();
        recordset.MoveFirst();
        // Asking again and turning the order round give the row another position, so a bookmark
        // that held just the position would lead elsewhere.
        recordset.Requery();
        recordset.SetSort(u"ID DESC"_s);
        recordset.SetBookmark(last);
        EXPECT_EQ(recordset.Fields(0).Value(), id);
        const auto clone = recordset.Clone();
        clone->SetBookmark(last);
        EXPECT_EQ(clone->Fields(0).Value(), id);
    }
    Open(u"SELECT * FROM Person"_s);
    const QVariant first = recordset.Bookmark();
    recordset.Delete();
    // A row deleted through this recordset cannot be returned to.
    EXPECT_EQ(Failure([&] { recordset.SetBookmark(first); }), Kind::RowGone);
}

/// The same conditions and sorts as on lists in memory, worked out by the database.
TEST_F(RecordsetQuery, FindsFiltersAndSortsInEveryKind) {
    // Two columns are called ID. The plain name means the first, P.ID: "ID > 1" finds Вера, who
    // has no city and so no C.ID. The second is reached as C.ID. Town and Letters are names given
    // in the query, and they work like those of real columns.
    const std::pair<QString, QString> filters[] = {
        {u"ID = 2"_s, u"Борис"_s},
        {u"ID > 1"_s, u"Борис Вера"_s},
        {u"ID = '2'"_s, u"Борис"_s},
        {u"name LIKE '%р%'"_s, u"Борис Вера"_s},
        {u"Born = '1990-03-05'"_s, u"Анна"_s},
        {u"Paid = 1"_s, u"Вера"_s},
        {u"Paid = -1 OR [Town] = 'ржев'"_s, u"Анна Вера"_s},
        {u"Letters = 5"_s, u"Борис"_s},
        {u"C.ID = 2"_s, u"Борис"_s},
        {u"ID = 77"_s, QString()},
    };
    // Null sorts lowest: Вера has no city and comes first by Town, last by [C.ID] DESC. Анна and
    // Вера both have 4 letters, so the second key decides between them.
    const std::pair<QString, QString> sorts[] = {
        {u"Name DESC"_s, u"Вера Борис Анна"_s},
        {u"Letters DESC, Name DESC"_s, u"Борис Вера Анна"_s},
        {u"Town"_s, u"Вера Анна Борис"_s},
        {u"[C.ID] DESC"_s, u"Борис Анна Вера"_s},
        {QString(), u"Анна Борис Вера"_s},
    };
    // Column 1 is the name. The rows are read by position, so the current row does not matter.
    const auto names = [&] {
        QStringList all;
        for (qint64 i = 1; i <= recordset.RecordCount(); ++i)
            all += recordset.ValueAt(i, 1).toString();
        return all.join(u' ');
    };
    for (const auto cursor : {Recordset::Keyset, Recordset::Static}) {
        Open(
            u"SELECT P.ID, P.Name, P.Born, P.Paid, C.City AS Town, LEN(P.Name) AS Letters, C.ID "
            u"FROM Person AS P LEFT JOIN City AS C ON P.CityID = C.ID WHERE P.ID < 10"_s,
            cursor);
        for (const auto& [filter, expected] : filters) {
            recordset.SetFilter(filter);
            EXPECT_EQ(names(), expected) << filter.toStdString() << cursor;
            // Clearing the filter goes back to the first row; without that, Find would start at
            // the match of the case before and could miss an earlier one.
            recordset.SetFilter({});
            recordset.Find(filter);
            // The first expected name is the row to find. For no match it is empty, as is the
            // value behind the last row.
            EXPECT_EQ(recordset.Fields(1).Value().toString(), expected.section(u' ', 0, 0));
        }
        for (const auto& [sort, expected] : sorts) {
            recordset.SetSort(sort);
            EXPECT_EQ(names(), expected) << sort.toStdString() << cursor;
        }
        recordset.SetSort(u"Name DESC"_s);
        // A filter set after a sort has to keep its order.
        recordset.SetFilter(u"ID <> 2"_s);
        EXPECT_EQ(names(), u"Вера Анна"_s);
    }
}

TEST_F(RecordsetQuery, FindsOnlyRowsThatTheJoinHas) {
    // Each link has another note, so the note tells which row of the join was found.
    connection.Execute(u"INSERT INTO Link VALUES (1, 'a')"_s);
    connection.Execute(u"INSERT INTO Link VALUES (2, 'b')"_s);
    Open(u"SELECT Person.*, Link.* FROM Link INNER JOIN Person ON Person.ID = Link.PersonID"_s);
    // Both conditions name columns of Person, while the value checked comes from Link. A hit must
    // therefore be a row of the join, not merely a person.
    for (const QString& comparison : {u"ID = 2"_s, u"Name = 'Борис'"_s}) {
        // From::First keeps the second search from depending on where the first one stopped.
        recordset.Find(comparison, Recordset::Direction::Forward, Recordset::From::First);
        EXPECT_EQ(recordset.Fields(u"Note"_s).Value(), u"b"_s) << comparison.toStdString();
    }
}

TEST_F(RecordsetQuery, PicturesAreReadOnlyWhenAskedFor) {
    const QByteArray picture(100000, 'p');
    Open(u"SELECT * FROM Person"_s);
    // The picture goes into the first row only; the second stays Null and is checked further down.
    recordset.Fields(u"Pic"_s).SetValue(picture);
    recordset.Update();
    for (const auto cursor : {Recordset::Keyset, Recordset::Static}) {
        Open(u"SELECT Name, Pic FROM Person"_s, cursor);
        EXPECT_EQ(recordset.Fields(1).Value(), picture);
        EXPECT_EQ(recordset.Fields(1).ActualSize(), picture.size());
        // One byte less than the whole, so the piece has to end where it was asked to and not at
        // the end of the picture.
        EXPECT_EQ(recordset.Fields(1).GetChunk(99999).toByteArray().size(), 99999);
        recordset.MoveNext();
        EXPECT_TRUE(Values::IsNull(recordset.Fields(1).Value()));
    }
}

TEST_F(RecordsetQuery, ClientSideRowsAreNeverWrittenBack) {
    recordset.SetCursorLocation(Recordset::ClientSide);
    Open(u"SELECT * FROM Person"_s);
    // Disconnecting comes before the connection is closed, so the recordset keeps its rows and
    // stays open.
    recordset.Disconnect();
    EXPECT_EQ(recordset.ActiveConnection(), nullptr);
    connection.Close();
    recordset.Fields(u"Name"_s).SetValue(u"Имя длиннее десяти знаков"_s);
    // The move saves the edit, here into the rows in memory, as no connection is left.
    recordset.MoveNext();
    recordset.Delete();
    EXPECT_EQ(recordset.RecordCount(), 2);
    EXPECT_EQ(recordset.Source(), u"SELECT * FROM Person"_s);
    // Without a connection there is nothing to ask, so Requery leaves the edited rows as they are.
    recordset.Requery();
    EXPECT_EQ(recordset.ValueAt(1, 1), u"Имя длиннее десяти знаков"_s);
    // The count goes through "other" because the first connection is closed; it shows that the new
    // name did not reach the file.
    EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM Person WHERE Name LIKE 'Имя%'"_s), 0);
}

TEST_F(RecordsetQuery, OutlivesItsConnection) {
    for (const auto cursor : {Recordset::Keyset, Recordset::Static}) {
        auto brief = std::make_unique<Connection>();
        brief->Open(path);
        // One recordset is used before the connection closes and the other is not touched, so both
        // states have to survive the loss.
        Recordset read, unread;
        for (Recordset* each : {&read, &unread})
            each->Open(u"SELECT * FROM Person"_s, *brief, cursor);
        read.MoveNext();
        // Closing the connection also closes what was opened on it. From here on the recordsets
        // must not reach for it, neither while it is closed nor after it is destroyed.
        brief->Close();
        EXPECT_EQ(unread.GetState(), Recordset::Closed);
        EXPECT_FALSE(unread.ValueAt(1, 1).isValid());
        brief.reset();
        for (Recordset* each : {&read, &unread}) {
            EXPECT_EQ(each->ActiveConnection(), nullptr);
            // These calls have nothing to work on and must simply do nothing; afterwards the same
            // object can be opened on another connection.
            each->MoveNext();
            each->Requery();
            each->Close();
            each->Open(u"SELECT * FROM Person"_s, connection);
            EXPECT_EQ(each->RecordCount(), 3);
        }
    }
}

using RecordsetFreshness = RecordsetDatabase;

TEST_F(RecordsetFreshness, EndsWithEveryWriteThatCanChangeTheAnswer) {
    const QString tick = u"UPDATE Person SET Paid = NOT Paid WHERE ID = 1"_s;
    const QString rename = u"UPDATE People SET City = City & '!' WHERE ID = 1"_s;
    // What counts is whether a write can change which rows there are, their order or a computed
    // result. A changed Paid matters to ORDER BY Paid, but not to a query that merely shows it.
    // SUM(Letters) depends on the name behind it, COUNT(City) on the CityID that joins the tables.
    // A query with Now() cannot be relied on after a write, and neither can one after a table was
    // dropped.
    const struct {
        QString query;
        QString write;
        bool stays;
    } cases[] = {
        {u"SELECT * FROM Person ORDER BY Name"_s, tick, true},
        {u"SELECT * FROM Person ORDER BY Paid"_s, tick, false},
        {u"SELECT * FROM Person WHERE NOT Paid"_s, tick, false},
        {u"SELECT * FROM City WHERE ID IN (SELECT CityID FROM Person WHERE Paid)"_s, tick, false},
        {u"SELECT SUM(Letters) FROM People"_s, tick, true},
        {u"SELECT SUM(Letters) FROM People"_s, u"UPDATE person SET name = 'Ия'"_s, false},
        {u"SELECT * FROM People"_s, rename, true},
        {u"SELECT * FROM People ORDER BY City"_s, rename, false},
        {u"SELECT COUNT(City) FROM People"_s, u"UPDATE Person SET CityID = 2"_s, false},
        {u"SELECT COUNT(*) FROM People"_s, u"INSERT INTO City (City) VALUES ('Зубцов')"_s, true},
        {u"SELECT COUNT(*) FROM People"_s, u"INSERT INTO Person (Name) VALUES ('Ян')"_s, false},
        {u"SELECT COUNT(*) FROM People"_s, u"DELETE FROM Person WHERE ID = 4"_s, false},
        {u"SELECT * FROM Person WHERE Born < Now()"_s, tick, false},
        {u"SELECT * FROM People"_s, u"DROP TABLE Link"_s, false},
    };
    // The writes are not undone: the person with ID 4 that one case deletes was inserted by the
    // case before it, and Link is dropped last.
    for (const auto& [query, write, stays] : cases) {
        Open(query);
        connection.Execute(write);
        EXPECT_EQ(recordset.IsUpToDate(), stays) << (query + u"; "_s + write).toStdString();
    }
}

TEST_F(RecordsetFreshness, EndsWhenItCannotBeTold) {
    const QString count = u"SELECT COUNT(*) FROM People"_s;
    connection.Begin();
    connection.Execute(u"DELETE FROM Person"_s);
    // The count is taken after the DELETE, so it is right as long as the transaction lasts and
    // wrong once the persons are back.
    Open(count);
    EXPECT_TRUE(recordset.IsUpToDate());
    connection.Rollback();
    EXPECT_FALSE(recordset.IsUpToDate()) << "it was read inside a transaction that was undone";

    Open(count);
    // The trigger is made through the file itself and not through Execute. The changed schema is
    // noticed without FindOthersWrites being called.
    other.File().Run("CREATE TRIGGER purge AFTER UPDATE ON City BEGIN DELETE FROM Person; END");
    EXPECT_FALSE(recordset.IsUpToDate()) << "another user changed the schema";
    Open(count);
    // The statement names City alone, but the trigger deletes from Person, on which the count
    // depends. Looking at the text of the statement would not be enough.
    connection.Execute(u"UPDATE City SET City = 'Торжок'"_s);
    EXPECT_FALSE(recordset.IsUpToDate()) << "a trigger of the file deleted the rows";
}

TEST_F(RecordsetFreshness, EndsWhenOthersHaveWrittenWhatItDependsOn) {
    const QString tick = u"UPDATE Person SET Paid = NOT Paid"_s;
    const QString note = u"INSERT INTO Link VALUES (1, 'n')"_s;
    // Writes Link in any case, but Person only if the nested transaction is committed. The inner
    // block has to end before the note is written, since leaving it without Commit undoes the
    // tick.
    const auto tickAndNote = [&](bool keepsTick) {
        Transaction both(other);
        {
            Transaction nested(other);
            other.Execute(tick);
            if (keepsTick)
                nested.Commit();
        }
        other.Execute(note);
        both.Commit();
    };
    // Ordering by Name does not depend on Paid, so a tick by this connection leaves the recordset
    // fresh. The same tick by "other" ends it, as does a write that went past Execute. Neither may
    // be hidden by a later write, whether it is to another table or from this connection.
    const struct {
        const char* what;
        std::function<void()> write;
        bool stays;
    } cases[] = {
        {"another table", [&] { other.Execute(note); }, true},
        {"the same table", [&] { other.Execute(tick); }, false},
        {"the same table in a nested transaction", [&] { tickAndNote(true); }, false},
        {"the same table, which was undone", [&] { tickAndNote(false); }, true},
        {"another table, after this program wrote the same one",
         [&] {
             // The own write to Person must not be taken for a foreign one when the note of the
             // other user is found.
             connection.Execute(tick);
             other.Execute(note);
         },
         true},
        {"the same table, before this program did",
         [&] {
             // The foreign write comes first, and the own one to the same table must not cover it
             // up.
             other.Execute(tick);
             connection.Execute(tick);
         },
         false},
        {"by the means of other programs", [&] { other.File().Run("UPDATE Person SET Paid = 0"); },
         false},
        {"the same, before somebody writes another table",
         [&] {
             other.File().Run("UPDATE Person SET Paid = 0");
             other.Execute(note);
         },
         false},
        {"a file that has no numbers",
         [&] {
             // Without this table it cannot be told what was written, so the recordset counts as
             // out of date. The last case needs this one before it: it checks that the numbers
             // work again afterwards.
             other.File().Run("DROP TABLE MSysWrites");
             other.Execute(tick);
         },
         false},
        {"another table, when the numbers are there again", [&] { other.Execute(note); }, true},
    };
    for (const auto& [what, write, stays] : cases) {
        // Opening again in each round gives a fresh starting point, so earlier writes do not count
        // against the next case.
        Open(u"SELECT * FROM Person ORDER BY Name"_s);
        write();
        // Looks for the writes of other connections; without it the check below could miss them.
        connection.FindOthersWrites();
        EXPECT_EQ(recordset.IsUpToDate(), stays) << what;
    }
}

TEST_F(RecordsetFreshness, ShowsWhatOthersWroteIntoAJoinedTable) {
    Open(u"SELECT * FROM People ORDER BY Name"_s);
    // The city is read before the change, so a value remembered from this reading would show up in
    // the last check.
    EXPECT_NE(recordset.Fields(u"City"_s).Value(), u"Торжок"_s);
    other.Execute(u"UPDATE City SET City = 'Торжок'"_s);
    connection.FindOthersWrites();
    // Being up to date concerns the rows and their order. A city's new name changes neither when
    // People is sorted by Name, so no Requery is called for.
    EXPECT_TRUE(recordset.IsUpToDate());
    // The row is the same, but its value is read anew and shows what the other user wrote.
    EXPECT_EQ(recordset.Fields(u"City"_s).Value(), u"Торжок"_s);
}
