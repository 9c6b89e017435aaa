/*
 * Checks a Recordset that is filled by hand and has no connection, with GoogleTest. The fixture
 * describes four typed columns and opens the list, and Add appends rows through AddNew, SetValue
 * and Update. Results are read back in two ways: Names goes over the positions and so shows which
 * rows are visible and in what order, while Name shows the current row. Several tests run a table
 * of cases against one list, and in some of them a case starts where the one before it stopped.
 */
#include "data/recordset.h"
#include "recordset_rows.h"
#include "util/values/date.h"

#include <gtest/gtest.h>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

using Kind = DbError::Kind;

/// A list of names and numbers: "Ржев 1, Тверь 2".
struct RecordsetList : testing::Test {
    RecordsetList() {
        // The size 3 does not limit what is stored: the first test keeps a name of 12 characters
        // in this column.
        list.AppendField(u"Name"_s, Ado::VarChar, 3);
        list.AppendField(u"Number"_s, Ado::Integer);
        list.AppendField(u"Day"_s, Ado::Date);
        list.AppendField(u"Paid"_s, Ado::Boolean);
        list.Open();
    }

    // Arguments left out are stored as Null. Update leaves the new row current, and the tests rely
    // on that when they read Fields right after Add.
    void Add(const QVariant& name, const QVariant& number = Values::Null(),
             const QVariant& day = Values::Null(), const QVariant& paid = Values::Null()) {
        list.AddNew();
        int field = 0;
        // The values follow the order in which the constructor appended the fields, so a new
        // column has to be added in both places.
        for (const QVariant& value : {name, number, day, paid})
            list.Fields(field++).SetValue(value);
        list.Update();
    }
    /// The names from the first row to the last.
    QString Names() {
        QString names;
        // Positions count from 1, fields from 0. ValueAt leaves the current row where it is, so
        // Names can be called in the middle of a test.
        for (qint64 i = 1; i <= list.RecordCount(); ++i)
            names += list.ValueAt(i, 0).toString();
        return names;
    }
    // An empty result can mean an empty name, a Null or no current row, because an invalid
    // QVariant also turns into an empty string.
    QString Name() { return list.Fields(0).Value().toString(); }

    Recordset list;
};

}  // namespace

TEST_F(RecordsetList, ValuesTakeTheTypeOfTheirField) {
    // The given types differ from those of the columns on purpose: the text "12" becomes the
    // number 12, the day comes before the month in "05.03.2025", and 1 becomes true.
    Add(u"длиннее трёх"_s, u"12"_s, u"05.03.2025"_s, 1);
    EXPECT_EQ(list.Fields(0).Value(), u"длиннее трёх"_s);
    EXPECT_EQ(list.Fields(1).Value(), 12);
    EXPECT_EQ(list.Fields(2).Value(), Values::MakeDate(2025, 3, 5));
    EXPECT_EQ(list.Fields(3).Value(), true);

    // The value is converted before an edit begins. A refused one therefore leaves both the old 12
    // and the mode NoEdit.
    EXPECT_EQ(Failure([&] { list.Fields(1).SetValue(u"слово"_s); }), Kind::Mismatch);
    EXPECT_EQ(list.Fields(1).Value(), 12);
    EXPECT_EQ(list.EditMode(), Recordset::NoEdit);
    // Null needs no conversion and fits a Boolean column too; it stays apart from false.
    list.Fields(3).SetValue(Values::Null());
    EXPECT_TRUE(Values::IsNull(list.Fields(3).Value()));
}

TEST_F(RecordsetList, FieldsAreFoundInAnyLetterCase) {
    EXPECT_EQ(list.Fields(u"nUMBER"_s).Name(), u"Number"_s);
    EXPECT_EQ(list.FieldIndex(u"Nothing"_s), -1);
    EXPECT_EQ(Failure([&] { list.Fields(u"Nothing"_s); }), Kind::NoField);
    // With the list closed, the refusal below must come from the name: NAME and Name count as the
    // same field.
    list.Close();
    EXPECT_TRUE(Failure([&] { list.AppendField(u"NAME"_s, Ado::VarChar); }));
    // Reading a field of a closed list gives an invalid value and does not fail.
    EXPECT_FALSE(list.Fields(0).Value().isValid());
}

TEST_F(RecordsetList, MovesStopBeforeTheFirstAndBehindTheLastRow) {
    // An empty list is at both ends at once, and moving in it is allowed.
    EXPECT_TRUE(list.Bof() && list.Eof());
    list.MoveNext();
    list.MoveLast();
    for (const QChar name : u"abc"_s)
        Add(QString(name));

    struct Case {
        std::function<void()> move;
        qint64 position;
    };
    // The order matters, since the moves run one after another, beginning at the third row.
    // Move(2) goes from 1 to 3 and Move(-1) back to 2; Move(7) would reach 9 but stops at
    // AfterLast, from where one step back is row 3. Setting Unknown changes nothing, so the
    // position stays 2.
    const Case cases[] = {
        {[&] { list.MoveFirst(); }, 1},
        {[&] { list.MovePrevious(); }, Recordset::BeforeFirst},
        {[&] { list.MovePrevious(); }, Recordset::BeforeFirst},
        {[&] { list.MoveNext(); }, 1},
        {[&] { list.Move(2); }, 3},
        {[&] { list.Move(-1); }, 2},
        {[&] { list.Move(7); }, Recordset::AfterLast},
        {[&] { list.MoveNext(); }, Recordset::AfterLast},
        {[&] { list.MovePrevious(); }, 3},
        {[&] { list.SetAbsolutePosition(2); }, 2},
        {[&] { list.SetAbsolutePosition(Recordset::Unknown); }, 2},
        {[&] { list.SetAbsolutePosition(Recordset::AfterLast); }, Recordset::AfterLast},
        {[&] { list.SetAbsolutePosition(Recordset::BeforeFirst); }, Recordset::BeforeFirst},
    };
    for (const Case& each : cases) {
        each.move();
        // The number printed on failure is the index of the case in the table.
        EXPECT_EQ(list.AbsolutePosition(), each.position) << &each - cases;
        EXPECT_EQ(list.Bof(), each.position == Recordset::BeforeFirst);
        EXPECT_EQ(list.Eof(), each.position == Recordset::AfterLast);
        // The constants for both ends are not positive, so a position above 0 means that there is
        // a row to read.
        EXPECT_EQ(list.Fields(0).Value().isValid(), each.position > 0);
    }
}

// Delete leaves the list in a gap between the neighbours of the deleted row, and the next move
// counts from that gap. With b deleted from abcd, a move by 1 reaches c, by 2 reaches d and by -1
// reaches a.
TEST_F(RecordsetList, ADeletedRowLeavesItsPlaceToTheNextMove) {
    struct Case {
        std::vector<int> deleted;
        int move;
        QString left;
        QString current;  ///< nothing behind either end
    };
    // Positions in "deleted" refer to the rows still left. {2, 2} deletes b and then c, which has
    // moved up to position 2, so a and d remain.
    const Case cases[] = {{{2}, 1, u"acd"_s, u"c"_s},    {{2}, -1, u"acd"_s, u"a"_s},
                          {{1}, 1, u"bcd"_s, u"b"_s},    {{1}, -1, u"bcd"_s, {}},
                          {{4}, 1, u"abc"_s, {}},        {{4}, -1, u"abc"_s, u"c"_s},
                          {{2}, 2, u"acd"_s, u"d"_s},    {{2, 2}, 1, u"ad"_s, u"d"_s},
                          {{2, 2}, -1, u"ad"_s, u"a"_s}, {{1, 1, 1}, 1, u"d"_s, u"d"_s}};
    // The names are added in alphabetical order, so the same results must come out with and
    // without a sort.
    for (const QString& sort : {QString(), u"Name"_s}) {
        for (const Case& each : cases) {
            // Closing and opening drops the rows but keeps the fields, which gives each case a
            // fresh abcd.
            list.Close();
            list.Open();
            for (const QChar name : u"abcd"_s)
                Add(QString(name));
            list.SetSort(sort);
            for (const int position : each.deleted) {
                list.SetAbsolutePosition(position);
                list.Delete();
                EXPECT_FALSE(list.Fields(0).Value().isValid());
                EXPECT_TRUE(Failure([&] { list.Fields(0).SetValue(u"x"_s); }));
                // The gap is not an end, even when the first or the last row was deleted.
                EXPECT_FALSE(list.Bof() || list.Eof());
            }
            list.Move(each.move);
            EXPECT_EQ(Names(), each.left);
            EXPECT_EQ(Name(), each.current) << &each - cases;
        }
    }
}

TEST_F(RecordsetList, EmptiedByDeletingAndMovingToTheFirstRow) {
    for (const QChar name : u"abc"_s)
        Add(QString(name));
    list.MoveFirst();
    int deleted = 0;
    // MoveFirst has to take the list out of the gap onto the next row, or onto both ends when no
    // row is left. Otherwise the loop would stop too early or too late.
    for (; list.RecordCount() != 0 && !list.Eof() && !list.Bof(); ++deleted) {
        list.Delete();
        list.MoveFirst();
    }
    EXPECT_EQ(deleted, 3);
    EXPECT_TRUE(list.Bof() && list.Eof());
}

TEST_F(RecordsetList, FindAndFilterCompareAsSqlDoes) {
    Add(u"Ржев"_s, 1, u"05.03.2025"_s, true);
    Add(u"тверь"_s, 2, u"06.03.2025 10:30"_s, false);
    Add(u"O'Нил"_s, 10, Values::Null(), true);
    // The row without Day and Paid shows how Null compares: "Paid <> 1" must not find it.
    Add(u""_s, -3);
    // Letter case is ignored, in Cyrillic too, and a doubled quote stands for one. LIKE compares
    // numbers as text, so '1%' finds 1 and 10. Both 1 and -1 mean true. AND binds before OR: the
    // condition without brackets finds Ржев and тверь, the one with brackets only тверь.
    const std::pair<QString, QString> cases[] = {
        {u"Name = 'РЖЕВ'"_s, u"Ржев"_s},
        {u"[name]='O''нил'"_s, u"O'Нил"_s},
        {u"Name > ''"_s, u"РжевтверьO'Нил"_s},
        {u"Name LIKE '%р%'"_s, u"Ржевтверь"_s},
        {u"Number = 2"_s, u"тверь"_s},
        {u"Number='10'"_s, u"O'Нил"_s},
        {u"Number > 1"_s, u"тверьO'Нил"_s},
        {u"Number <= -3"_s, u""_s},
        {u"Number LIKE '1%'"_s, u"РжевO'Нил"_s},
        {u"Day = #2025-03-05#"_s, u"Ржев"_s},
        {u"Day = '2025-03-05'"_s, u"Ржев"_s},
        {u"Day >= #2025-03-06 10:30#"_s, u"тверь"_s},
        {u"Paid = -1"_s, u"РжевO'Нил"_s},
        {u"Paid = 1"_s, u"РжевO'Нил"_s},
        {u"Paid = True"_s, u"РжевO'Нил"_s},
        {u"Paid = 0"_s, u"тверь"_s},
        {u"Paid <> 1"_s, u"тверь"_s},
        {u"Number = 'слово'"_s, {}},
        {u"Number = NULL"_s, {}},
        {u"Number = 1 OR Name = 'тверь' AND Paid = 0"_s, u"Ржевтверь"_s},
        {u"(Number = 1 OR Number = 2) AND Paid = 0"_s, u"тверь"_s},
    };
    for (const auto& [condition, names] : cases) {
        list.SetFilter(condition);
        EXPECT_EQ(Names(), names) << condition.toStdString();
        EXPECT_EQ(list.Filter(), condition);
        // Setting a filter makes its first match current, which is the row that Find has to reach
        // without the filter.
        const QString first = Name();
        // The filter "0" hides nothing, though it is kept as text: the count at the end is still
        // 4. Setting it also returns to the first row, from where Find starts.
        list.SetFilter(u"0"_s);
        list.Find(condition);
        EXPECT_EQ(Name(), first) << condition.toStdString();
    }
    EXPECT_EQ(list.Filter(), u"0"_s);
    EXPECT_EQ(Failure([&] { list.Find(u"Nothing = 1"_s); }), Kind::NoField);
    // A field name alone is no condition. The refused filter does not replace the one in force.
    EXPECT_EQ(Failure([&] { list.SetFilter(u"Number"_s); }), Kind::Syntax);
    EXPECT_EQ(list.RecordCount(), 4);
}

TEST_F(RecordsetList, FindGoesBothWaysAndCountsTheRowWhereItStarts) {
    for (const QChar name : u"abab"_s)
        Add(QString(name));
    using Direction = Recordset::Direction;
    using From = Recordset::From;
    struct Case {
        qint64 start;
        Direction direction;
        From from;
        qint64 found;
    };
    // The rows are a, b, a, b. Forward from 3 finds 4, but From::First ignores the start and finds
    // 2. A search without a match ends behind the side it was heading for.
    const Case cases[] = {
        {2, Direction::Forward, From::Current, 2},
        {3, Direction::Forward, From::Current, 4},
        {3, Direction::Forward, From::First, 2},
        {3, Direction::Backward, From::Current, 2},
        {1, Direction::Backward, From::Current, Recordset::BeforeFirst},
        {Recordset::AfterLast, Direction::Forward, From::Current, Recordset::AfterLast},
        {Recordset::AfterLast, Direction::Backward, From::Current, 4},
        {Recordset::BeforeFirst, Direction::Forward, From::Current, 2},
    };
    for (const Case& each : cases) {
        list.SetAbsolutePosition(each.start);
        list.Find(u"Name = 'b'"_s, each.direction, each.from);
        EXPECT_EQ(list.AbsolutePosition(), each.found) << &each - cases;
    }
}

TEST_F(RecordsetList, SortsByLetterAndKeepsEqualRowsInTheirOrder) {
    // Equal numbers for Жук and Ёлка show whether a sort keeps the order in which they were added.
    for (const auto& [name, number] : {std::pair{u"Жук"_s, 1}, {u"ель"_s, 2}, {u"Ёлка"_s, 1}})
        Add(name, number);
    // A Null name adds nothing to the joined strings, but the sorts have to cope with it.
    Add(Values::Null(), 3);
    // Ё ranks between Е and Ж whatever the letter case: ель, Ёлка, Жук. By character code it would
    // be Ёлка, Жук, ель. "Number" alone leaves Жук before Ёлка, as they were added.
    const std::pair<QString, QString> cases[] = {
        {u"Name ASC"_s, u"ельЁлкаЖук"_s},
        {u"[Name] DESC"_s, u"ЖукЁлкаель"_s},
        {u"Number"_s, u"ЖукЁлкаель"_s},
        {u"Number, Name DESC"_s, u"ЖукЁлкаель"_s},
        {u"Number DESC, Name ASC"_s, u"ельЁлкаЖук"_s},
        {QString(), u"ЖукельЁлка"_s},
    };
    for (const auto& [sort, names] : cases) {
        list.SetSort(sort);
        EXPECT_EQ(Names(), names) << sort.toStdString();
        EXPECT_EQ(list.Sort(), sort);
        // A new sort makes the first row current, whichever row was current before.
        EXPECT_EQ(list.AbsolutePosition(), 1);
    }
    EXPECT_EQ(Failure([&] { list.SetSort(u"Nothing"_s); }), Kind::NoField);
}

TEST_F(RecordsetList, ClonesShareRowsButNotTheCurrentOne) {
    for (const QChar name : u"abc"_s)
        Add(QString(name));
    const auto clone = list.Clone();
    clone->SetSort(u"Name DESC"_s);
    EXPECT_EQ(clone->Fields(0).Value(), u"c"_s);
    // Sorting and moving the clone leaves the position of the list alone.
    EXPECT_EQ(list.AbsolutePosition(), 3);

    const QVariant bookmark = list.Bookmark();
    list.Fields(0).SetValue(u"x"_s);
    // A change not yet saved belongs to the recordset that made it; the clone sees it after
    // Update.
    EXPECT_EQ(clone->Fields(0).Value(), u"c"_s);
    list.Update();
    EXPECT_EQ(clone->Fields(0).Value(), u"x"_s);

    list.MoveFirst();
    list.Delete();
    // A new clone begins at its first row and does not take over the gap that Delete left in the
    // list.
    EXPECT_EQ(list.Clone()->Fields(0).Value(), u"b"_s);
    list.SetFilter({});
    EXPECT_EQ(list.Fields(0).Value(), u"b"_s);
    Add(u"d"_s);
    // Of a, b and x the first was deleted, and d was added: three rows, seen by the clone as well.
    EXPECT_EQ(clone->RecordCount(), 3);
    // The rows live on while a clone holds them, and a bookmark taken from the list is valid in
    // the clone.
    list.Close();
    clone->SetBookmark(bookmark);
    EXPECT_EQ(clone->Fields(0).Value(), u"x"_s);
    clone->SetFilter(u"Name = 'd'"_s);
    // A row hidden by the filter counts as gone for a bookmark, although it still exists.
    EXPECT_EQ(Failure([&] { clone->SetBookmark(bookmark); }), Kind::RowGone);
}

TEST_F(RecordsetList, AnEditIsKeptApartUntilItIsSavedOrDropped) {
    Add(u"a"_s, 1);
    list.Fields(0).SetValue(u"b"_s);
    list.Fields(0).SetValue(u"c"_s);
    EXPECT_EQ(list.EditMode(), Recordset::EditInProgress);
    // The original is the last saved value, not the one before the latest SetValue, so it is "a"
    // and not "b".
    EXPECT_EQ(list.Fields(0).OriginalValue(), u"a"_s);
    // ValueAt shows the pending value of the row being edited.
    EXPECT_EQ(list.ValueAt(1, 0), u"c"_s);
    list.CancelUpdate();
    EXPECT_EQ(Name(), u"a"_s);

    list.Fields(0).SetValue(u"b"_s);
    // Moving away saves a pending edit, even when the move ends behind the last row.
    list.MoveNext();
    EXPECT_TRUE(list.Eof());
    EXPECT_EQ(Names(), u"b"_s);

    list.AddNew();
    EXPECT_EQ(list.EditMode(), Recordset::NewRow);
    EXPECT_FALSE(list.Bof() || list.Eof());
    EXPECT_TRUE(Values::IsNull(list.Fields(0).Value()));
    // The new row gets a bookmark only by being saved.
    EXPECT_TRUE(Values::IsNull(list.Bookmark()));
    list.Fields(0).SetValue(u"new"_s);
    EXPECT_TRUE(Values::IsNull(list.Fields(0).OriginalValue()));
    list.CancelUpdate();
    // Cancelling a new row returns to the place where AddNew was called, here behind the last row.
    EXPECT_TRUE(list.Eof());
    EXPECT_EQ(list.RecordCount(), 1);
}

TEST_F(RecordsetList, LongValuesComeAndGoInPieces) {
    Recordset pictures;
    pictures.AppendField(u"Pic"_s, Ado::LongVarBinary);
    pictures.AppendField(u"Note"_s, Ado::LongVarWChar);
    pictures.Open();
    pictures.AddNew();
    // The reference stays usable after Update and then refers to the saved row.
    Field& picture = pictures.Fields(0);
    for (const char* piece : {"old", "er"})
        picture.AppendChunk(QByteArray(piece));
    pictures.Fields(1).AppendChunk(u"при"_s);
    pictures.Fields(1).AppendChunk(u"вет"_s);
    pictures.Update();
    EXPECT_EQ(pictures.Fields(1).Value(), u"привет"_s);
    // The first piece after saving starts a new value: the result has 6 bytes, not the 11 of
    // "older" and "abcdef" together.
    picture.AppendChunk(QByteArray("abcdef"));

    // Null marks the end and also rewinds, so the second round reads the same pieces again.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(picture.ActualSize(), 6);
        EXPECT_EQ(picture.GetChunk(4), QByteArray("abcd"));
        EXPECT_EQ(picture.GetChunk(4), QByteArray("ef"));
        EXPECT_TRUE(Values::IsNull(picture.GetChunk(4)));
    }
    EXPECT_EQ(picture.GetChunk(6), QByteArray("abcdef"));
    EXPECT_EQ(picture.ActualSize(), 6);
    // After the whole value was read in one piece and its size asked for, reading starts over and
    // does not give Null.
    EXPECT_EQ(picture.GetChunk(1), QByteArray("a"));
}
