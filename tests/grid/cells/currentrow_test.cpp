/*
 * Checks functions that read, caption and clear the current or marked records of a grid. The
 * fixture writes two records, shown as columns Name, City, Paid and ID, and each test moves the
 * recordset before it asks.
 */
#include "grid/cells/currentrow.h"

#include "db/practice.h"
#include "db/statements.h"
#include "ui/grid/gridcontrol.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

struct CurrentRow : Practice {
    CurrentRow() {
        for (const QString& values : {u"'', 'Ржев', 1"_s, u"'Анна', 'Старица', 0"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City, Paid) VALUES (%1)"_s.arg(values));
        grid.SetTable({.name = u"tblMain"_s});
        Open(u"SELECT Name, City, Paid, ID FROM tblMain"_s);
    }
    void Open(const QString& sql) {
        auto rows = std::make_shared<Recordset>();
        // gtest's fatal assertions return from the function, which a constructor does not allow,
        // hence this separate void function.
        ASSERT_TRUE(OpenRecordset(*rows, sql));
        grid.SetDataSource(rows);
    }

    GridControl grid;
};

}  // namespace

TEST_F(CurrentRow, GivesTheChosenValue) {
    grid.DataSource()->MoveLast();
    grid.SetCol(1);
    // City is the current column. It wins only when its type is asked for; an unknown or missing
    // name falls back to Name, the first column. Paid is 0 in this record, so the 2 can only be
    // the ID.
    const struct {
        ChosenField field;
        QString value;
    } cases[] = {
        {{.name = u"City"_s}, u"Старица"_s},
        {{.name = u"Gone"_s}, u"Анна"_s},
        {{}, u"Анна"_s},
        {{.forType = Ado::Integer}, u"2"_s},
        {{.forType = Ado::VarWChar}, u"Старица"_s},
    };
    for (const auto& [field, value] : cases)
        EXPECT_EQ(GetChosenValues(grid, field, {}), value) << value.toStdString();

    QList<QVariant> marked{grid.Bookmark()};
    grid.DataSource()->MoveFirst();
    marked.prepend(grid.Bookmark());
    grid.SetSelBookmarks(marked);
    EXPECT_EQ(GetChosenValues(grid, {u"ID"_s}, u"; "_s), u"1; 2");
    EXPECT_EQ(GetChosenValues(grid, {u"Name"_s}, u"; "_s), u"Анна") << "the first name is empty";
    // Without a separator one value comes back, that of the last marked record, although the first
    // is current.
    EXPECT_EQ(GetChosenValues(grid, {u"ID"_s}, {}), u"2") << "no key is 12";
}

TEST_F(CurrentRow, StandsBehindACaptionOnce) {
    const QString caption = AppendRecordIdText(u"Пациенты "_s, grid);
    EXPECT_EQ(caption, u"Пациенты (ID=1)");
    EXPECT_EQ(AppendRecordIdText(caption, grid), caption);
    grid.SetDataSource(nullptr);
    EXPECT_EQ(AppendRecordIdText(u"Пациенты"_s, grid), u"Пациенты");
}

TEST_F(CurrentRow, KeepsWhatTellsItApartWhenItIsCleared) {
    // The index is made after the recordset was opened, so uniqueness cannot come from what was
    // read then.
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    grid.DataSource()->MoveLast();
    grid.FindColumn(u"City"_s)->SetLocked(true);
    grid.FindColumn(u"Paid"_s)->Items().SetPresentation(ValueItems::CheckBox);
    ClearEditableCells(grid);
    EXPECT_EQ(grid.FindColumn(u"Name"_s)->Text(), u"Анна");
    EXPECT_EQ(grid.FindColumn(u"City"_s)->Text(), u"Старица");
    grid.FindColumn(u"City"_s)->SetLocked(false);
    ClearEditableCells(grid);
    EXPECT_EQ(grid.FindColumn(u"City"_s)->Text(), u"");
    EXPECT_TRUE(grid.Update());
}
