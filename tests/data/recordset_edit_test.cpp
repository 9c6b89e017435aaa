/*
 * Checks editing through a Recordset: where each field is written, what a saved row shows, what a
 * refused save leaves behind, and who is asked and told. Setting a field starts an edit that stays
 * pending until Update or leaving the row saves it, or CancelUpdate drops it. A guard can hold the
 * recordset on a pending row and takes part in the transaction of the save, while signals carry
 * changes to listeners and clones. The tests compare what the recordset shows with what the
 * connection reads from the tables.
 */
#include "data/catalogue.h"
#include "recordset_database.h"

using namespace Qt::StringLiterals;

namespace {

using Kind = DbError::Kind;

struct RecordsetEdit : RecordsetDatabase {
    void Set(const QString& field, const QVariant& value) {
        recordset.Fields(field).SetValue(value);
    }
    QVariant Get(const QString& field) { return recordset.Fields(field).Value(); }
};

/// A grid that saves its row itself when asked to leave it.
struct Grid : RecordsetGuard {
    explicit Grid(Recordset& shown) : recordset(shown) { recordset.SetGuard(this); }

    // Saves the row before it lets go. The Update in here must not ask the guard again, or the two
    // would call each other without end. When the answer is false, the row stays pending and the
    // move that asked does nothing.
    bool MayLeaveRow() override {
        ++asked;
        if (mayLeave)
            recordset.Update();
        return mayLeave;
    }
    // Called during the save, before its transaction ends, so an error thrown from `onWritten`
    // undoes the row as well.
    void RowWritten() override {
        if (onWritten)
            onWritten();
    }

    Recordset& recordset;
    bool mayLeave = true;
    int asked = 0;
    std::function<void()> onWritten;
};

}  // namespace

TEST_F(RecordsetEdit, EachFieldIsWrittenToItsOwnTable) {
    Open(u"SELECT * FROM People"_s);
    Set(u"Name"_s, u"Алла"_s);
    Set(u"City"_s, u"Ржев 2"_s);
    // Letters is computed by the view and ID is numbered by the database. Refusing them does not
    // disturb the two values already set, which the next Update saves.
    EXPECT_EQ(Failure([&] { Set(u"Letters"_s, 7); }), Kind::ReadOnly);
    EXPECT_EQ(Failure([&] { Set(u"ID"_s, 7); }), Kind::ReadOnly);
    recordset.Update();
    EXPECT_EQ(Rows(recordset), u"1 Алла 1 Ржев 2 4; 2 Борис 2 Тверь 5; 3 Вера   4"_s);

    recordset.MoveLast();
    // Вера has no city, so there is no City row to write to. Setting CityID picks an existing one,
    // and the city count stays at 2.
    EXPECT_FALSE(recordset.Fields(u"City"_s).Writable());
    EXPECT_EQ(Failure([&] { Set(u"City"_s, u"x"_s); }), Kind::ReadOnly);
    Set(u"CityID"_s, 2);
    recordset.Update();
    EXPECT_EQ(Get(u"City"_s), u"Тверь"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM City"_s), 2);
}

TEST_F(RecordsetEdit, ANewRowTellsItsKeyAndDefaultsOnceItIsSaved) {
    Open(u"SELECT * FROM People WHERE ID < 3 ORDER BY Name"_s);
    recordset.AddNew();
    EXPECT_FALSE(recordset.Fields(u"City"_s).Writable());
    EXPECT_TRUE(Values::IsNull(Get(u"ID"_s)));
    // Text that reads as a number is accepted for an INTEGER field, and the saved row then shows
    // the city with ID 1.
    Set(u"CityID"_s, u"1"_s);
    recordset.Update();
    EXPECT_EQ(Get(u"ID"_s), 4);
    EXPECT_EQ(connection.Identity(), 4);
    EXPECT_EQ(Get(u"Name"_s), u"?"_s);
    EXPECT_EQ(Get(u"City"_s), u"Ржев"_s);
    EXPECT_EQ(recordset.Fields(u"Name"_s).OriginalValue(), u"?"_s);
    // The saved row stays third although its ID 4 does not meet ID < 3. Requery applies the
    // condition again and leaves 2 rows.
    EXPECT_EQ(recordset.AbsolutePosition(), 3);
    EXPECT_EQ(recordset.RecordCount(), 3);
    recordset.Find(u"Name = '?'"_s);
    EXPECT_EQ(recordset.AbsolutePosition(), 3);
    recordset.Requery();
    EXPECT_EQ(recordset.RecordCount(), 2);
}

TEST_F(RecordsetEdit, OfTwoEqualRowsOnlyTheEditedOneChanges) {
    // Each call with 1 adds the same row to a table that has no key, so the values alone cannot
    // tell which of the three is being edited.
    for (int i = 0; i < 3; ++i)
        FillLinks(1);
    Open(u"SELECT Link.*, Person.Name FROM Link INNER JOIN Person ON Link.PersonID = Person.ID"_s);
    recordset.MoveNext();
    Set(u"Note"_s, u"m"_s);
    recordset.Update();
    EXPECT_EQ(Rows(recordset), u"1 n Анна; 1 m Анна; 1 n Анна"_s);
    recordset.MoveNext();
    recordset.Delete();
    // Deleting a joined row removes the link and leaves the person.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM Link"_s), 2);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM Person"_s), 3);

    recordset.AddNew();
    Set(u"PersonID"_s, 2);
    recordset.Update();
    // Link has no AutoIncrement field, so its insert yields no key.
    EXPECT_EQ(connection.Identity(), 0);
    EXPECT_EQ(Get(u"Name"_s), u"Борис"_s);
}

TEST_F(RecordsetEdit, RefusedValuesAndSavesChangeNothing) {
    connection.Execute(u"CREATE UNIQUE INDEX OneName ON Person (Name)"_s);
    Open(u"SELECT * FROM Person"_s);
    // Refused as soon as they are set, so no edit begins. Empty text is not taken as null for a
    // number, and the last word has 11 letters where Name holds 10.
    const std::tuple<QString, QVariant, Kind> values[] = {
        {u"CityID"_s, u""_s, Kind::Mismatch},
        {u"Born"_s, u"слово"_s, Kind::Mismatch},
        {u"Name"_s, u"одиннадцать"_s, Kind::TooLong},
    };
    for (const auto& [field, value, kind] : values) {
        EXPECT_EQ(Failure([&] { Set(field, value); }), kind);
        EXPECT_EQ(recordset.EditMode(), Recordset::NoEdit);
    }
    // Names are compared without regard to case, so БОРИС collides with Борис of row 2; null
    // breaks the NOT NULL of Name.
    const std::pair<QVariant, Kind> saves[] = {{u"БОРИС"_s, Kind::Duplicate},
                                               {Values::Null(), Kind::Required}};
    for (const auto& [name, kind] : saves) {
        Set(u"CityID"_s, 2);
        Set(u"Name"_s, name);
        // Leaving the row saves it first. The save fails, so the move does not happen, and CityID,
        // though valid, is not written either: the table still has 1.
        EXPECT_EQ(Failure([&] { recordset.MoveNext(); }), kind);
        EXPECT_EQ(recordset.AbsolutePosition(), 1);
        EXPECT_EQ(recordset.EditMode(), Recordset::EditInProgress);
        EXPECT_EQ(Value(u"SELECT CityID FROM Person WHERE ID = 1"_s), 1);
        recordset.CancelUpdate();
    }
    recordset.AddNew();
    Set(u"Name"_s, u"борис"_s);
    EXPECT_EQ(Failure([&] { recordset.Update(); }), Kind::Duplicate);
    EXPECT_EQ(connection.Identity(), 0);
    // A refused new row stays new, with its values, and can be corrected and saved again.
    EXPECT_EQ(recordset.EditMode(), Recordset::NewRow);

    recordset.CancelUpdate();
    // Paid is NOT NULL like Name, but here null is saved as false instead of being refused.
    Set(u"Paid"_s, Values::Null());
    recordset.Update();
    EXPECT_EQ(Get(u"Paid"_s), false);
}

TEST_F(RecordsetEdit, ARowIsWrittenForTheTypesThatAnotherUserGaveItsFields) {
    Open(u"SELECT * FROM Link"_s);
    // The recordset was opened while Note was still text, so setting 12а succeeds and the mismatch
    // shows at Update, against the type the column has by then.
    Catalogue(other).RetypeColumn(u"Link"_s, u"Note INTEGER"_s);
    recordset.AddNew();
    Set(u"Note"_s, u"12а"_s);
    EXPECT_EQ(Failure([&] { recordset.Update(); }), Kind::Mismatch);
    // Stored as the number 12, which the refused 13б then leaves in place.
    Set(u"Note"_s, u"012"_s);
    recordset.Update();
    Set(u"Note"_s, u"13б"_s);
    EXPECT_EQ(Failure([&] { recordset.Update(); }), Kind::Mismatch);
    EXPECT_EQ(Value(u"SELECT Note FROM Link"_s), 12);
}

TEST_F(RecordsetEdit, TheGuardIsAskedBeforeThePendingRowIsLeft) {
    Open(u"SELECT * FROM Person"_s);
    Grid grid(recordset);
    recordset.MoveNext();
    // Nothing was pending, so the row could be left without asking.
    EXPECT_EQ(grid.asked, 0);

    const std::function<void()> ways[] = {
        [&] { recordset.Update(); },
        [&] { recordset.MoveFirst(); },
        [&] { recordset.SetAbsolutePosition(3); },
        [&] { recordset.Find(u"ID = 3"_s); },
        [&] { recordset.Requery(); },
        [&] { recordset.SetSort(u"Name"_s); },
        [&] { recordset.Close(); },
        [&] { Open(u"SELECT * FROM City"_s); },
    };
    for (const auto& leave : ways) {
        // Opened anew each time, because some of the ways close the recordset or put another table
        // in it.
        Open(u"SELECT * FROM Person"_s);
        recordset.MoveNext();
        Set(u"Name"_s, u"x"_s);
        grid.mayLeave = false;
        leave();
        // The difference of the pointers is the index of the way, to tell which one failed.
        EXPECT_EQ(recordset.AbsolutePosition(), 2) << &leave - ways;
        EXPECT_EQ(recordset.EditMode(), Recordset::EditInProgress);
        EXPECT_EQ(Value(u"SELECT Name FROM Person WHERE ID = 2"_s), u"Борис"_s);
        // AddNew reports the refusal as an error. Were it silently ignored, the caller would go on
        // to fill in the old row.
        EXPECT_TRUE(Failure([&] { recordset.AddNew(); }));

        grid.mayLeave = true;
        leave();
        EXPECT_EQ(recordset.EditMode(), Recordset::NoEdit);
        EXPECT_EQ(Value(u"SELECT Name FROM Person WHERE ID = 2"_s), u"x"_s) << &leave - ways;
        // Restores the name that the next round expects to find.
        connection.Execute(u"UPDATE Person SET Name = 'Борис' WHERE ID = 2"_s);
    }
}

TEST_F(RecordsetEdit, WhatIsWrittenWithTheRowSharesItsTransaction) {
    Open(u"SELECT * FROM Person"_s);
    Grid grid(recordset);
    QStringList told;
    grid.onWritten = [&] {
        const Field& name = recordset.Fields(u"Name"_s);
        // At this point a new row already has its key, while OriginalValue still gives the value
        // from before the save: Анна for the changed row, nothing for the new one.
        told += Values::ToText(Get(u"ID"_s)) + u' ' + Values::ToText(name.OriginalValue()) + u'>' +
                Values::ToText(name.Value());
        connection.Execute(u"INSERT INTO City (City) VALUES ('history')"_s);
        // The save is still under way, so the recordset may be read but not saved, moved or
        // closed.
        EXPECT_EQ(Failure([&] { recordset.Update(); }), Kind::Reentrance);
        EXPECT_EQ(Failure([&] { recordset.MoveNext(); }), Kind::Reentrance);
        EXPECT_EQ(Failure([&] { recordset.Close(); }), Kind::Reentrance);
    };
    Set(u"Name"_s, u"Алла"_s);
    recordset.Update();
    recordset.AddNew();
    Set(u"Name"_s, u"Глеб"_s);
    recordset.Update();
    EXPECT_EQ(told, QStringList({u"1 Анна>Алла"_s, u"4 >Глеб"_s}));
    EXPECT_EQ(connection.Identity(), 4);

    // The error undoes the deletion together with the row: City keeps its 2 first rows and the 2
    // written above, and the edit stays pending with its new value.
    grid.onWritten = [&] {
        connection.Execute(u"DELETE FROM City"_s);
        throw DbError::Required(u"x"_s);
    };
    Set(u"Name"_s, u"x"_s);
    EXPECT_EQ(Failure([&] { recordset.Update(); }), Kind::Required);
    EXPECT_EQ(recordset.EditMode(), Recordset::EditInProgress);
    EXPECT_EQ(Get(u"Name"_s), u"x"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM City"_s), 4);
    EXPECT_EQ(Value(u"SELECT Name FROM Person WHERE ID = 4"_s), u"Глеб"_s);
}

TEST_F(RecordsetEdit, SignalsComeInOrderToEveryClone) {
    Open(u"SELECT * FROM Person"_s);
    const auto clone = recordset.Clone();
    // In this order Анна is third in the clone but first in the original, so the expected
    // positions show that each recordset reports its own.
    clone->SetSort(u"Name DESC"_s);
    QStringList told;
    // Writes each signal as the listener, a sign and a position: "a~2" is row 2 changed in the
    // original, "b+4" a row added to the clone as its fourth.
    const auto listen = [&](Recordset& shown, const QString& who) {
        const auto tell = [&told, who](const QString& what, qint64 position) {
            told += who + what + QString::number(position);
        };
        QObject::connect(&shown, &Recordset::CurrentRowChanged, &shown,
                         [=](qint64 from, qint64 to) { tell(u"row%1>"_s.arg(from), to); });
        QObject::connect(&shown, &Recordset::RowChanged, &shown,
                         [=](qint64 at) { tell(u"~"_s, at); });
        QObject::connect(&shown, &Recordset::RowAdded, &shown,
                         [=](qint64 at) { tell(u"+"_s, at); });
        QObject::connect(&shown, &Recordset::RowDeleted, &shown,
                         [=](qint64 at) { tell(u"-"_s, at); });
        QObject::connect(&shown, &Recordset::AllChanged, &shown, [=] { tell(u"all"_s, 0); });
    };
    listen(recordset, u"a"_s);
    listen(*clone, u"b"_s);
    const auto expect = [&](const QString& signalsTold) {
        EXPECT_EQ(told.join(u' '), signalsTold);
        told.clear();
    };

    recordset.MoveFirst();
    // Already on the first row, so there is no change to tell.
    expect({});
    recordset.MoveNext();
    expect(u"arow1>2"_s);
    Set(u"Name"_s, u"x"_s);
    // A pending value is told to its own recordset; the clone hears of it with the save.
    expect(u"a~2"_s);
    recordset.Update();
    expect(u"a~2 b~2"_s);
    recordset.AddNew();
    // A new row has no place yet, hence -1. Once saved it is announced as added first, and then
    // the current row moves from -1 to 4.
    expect(u"arow2>-1"_s);
    recordset.Update();
    expect(u"a+4 b+4 arow-1>4"_s);
    recordset.SetAbsolutePosition(1);
    told.clear();
    recordset.Delete();
    expect(u"a-1 b-3"_s);
    recordset.MoveNext();
    // Deleting left no current row. The next one has moved up to position 1, and MoveNext goes
    // there.
    expect(u"arow-1>1"_s);
    recordset.Requery();
    expect(u"aall0"_s);
}

TEST_F(RecordsetEdit, HandlersMayDoAnythingWithTheRecordset) {
    const QString people = u"SELECT * FROM Person"_s;
    // Things a handler may do while the recordset is telling of a change, including closing what
    // it stands on. Each is paired with each of the causes below.
    const std::function<void()> deeds[] = {
        [&] { recordset.MoveLast(); },
        [&] { recordset.Requery(); },
        [&] { recordset.Close(); },
        [&] { Open(u"SELECT * FROM City"_s); },
        [&] { recordset.Delete(); },
        [&] {
            recordset.AddNew();
            recordset.Update();
        },
        [&] {
            recordset.MoveFirst();
            Set(people.contains(u"City"_s) ? u"City"_s : u"Name"_s, u"y"_s);
            recordset.Update();
        },
        [&] { connection.Close(); },
    };
    const std::function<void()> causes[] = {
        [&] { recordset.MoveNext(); },
        [&] {
            Set(u"Name"_s, u"x"_s);
            recordset.Update();
        },
        [&] {
            recordset.AddNew();
            Set(u"Name"_s, u"x"_s);
            recordset.Update();
        },
        [&] { recordset.Delete(); },
        [&] { recordset.Find(u"ID = 3"_s); },
        [&] { recordset.SetFilter(u"ID > 1"_s); },
        [&] { recordset.Requery(); },
        [&] { recordset.Close(); },
        [&] { Open(people); },
    };
    for (const auto& cause : causes) {
        for (const auto& deed : deeds) {
            // A deed of the round before may have closed the connection.
            connection.Open(path);
            Open(people);
            const auto clone = recordset.Clone();
            bool inside = false;
            // The recordset outlives the round, so the handlers are tied to this object and are
            // disconnected when it goes.
            QObject context;
            const auto react = [&] {
                // Reacts to the first signal alone, since the deed sends signals of its own and
                // would otherwise start itself again.
                if (!std::exchange(inside, true))
                    Failure(deed);
            };
            QObject::connect(&recordset, &Recordset::CurrentRowChanged, &context, react);
            QObject::connect(&recordset, &Recordset::RowChanged, &context, react);
            QObject::connect(&recordset, &Recordset::RowAdded, &context, react);
            QObject::connect(&recordset, &Recordset::RowDeleted, &context, react);
            QObject::connect(&recordset, &Recordset::AllChanged, &context, react);
            // An error from the cause is acceptable, as the deed may have taken the row or the
            // connection away. What counts is that a signal came and the recordset survived the
            // handler.
            Failure(cause);
            EXPECT_TRUE(inside);
            // Drops an edit that may still be pending, so that the next Open has nothing to save.
            recordset.CancelUpdate();
        }
    }
}
