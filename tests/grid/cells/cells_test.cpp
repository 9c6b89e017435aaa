/*
 * Checks the helpers around a grid's cells: reopening its records, showing columns by rules,
 * filling value lists, telling tips and finding the first cell to edit. CellsTest stores four
 * patients, binds CellHost so that data errors reach HandleGridDataError, and opens them ordered
 * by ID. Tests move through the grid's recordset and change cells with Type, then compare what the
 * grid, the database or the message log holds. Many expected values rest on the order Анна, Борис,
 * Вера, Глеб with IDs 1 to 4.
 */
#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/statements.h"
#include "grid/cells/celltips.h"
#include "grid/cells/dataerrors.h"
#include "grid/cells/recordcopy.h"
#include "grid/cells/reopening.h"
#include "grid/cells/valuelists.h"
#include "grid/cells/visibilityrules.h"
#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

/// Answers a grid as its hosts do.
struct CellHost : GridEvents {
    void Error(GridControl& grid, const DbError& error, bool& shown) override {
        HandleGridDataError(grid, error, shown);
    }
};

/// Four patients in a bare grid.
struct CellsTest : Practice {
    CellsTest() {
        db.SetNoUser();
        for (const QString& values : {u"'Анна', 'Ржев', 1"_s, u"'Борис', 'Тверь', 0"_s,
                                      u"'Вера', 'Ржев', 0"_s, u"'Глеб', '', 0"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City, Paid) VALUES (%1)"_s.arg(values));
        grid.SetTable({.name = u"qdfMain"_s});
        grid.SetEvents(&cells);
        grid.resize(600, 300);
        grid.show();
        EXPECT_TRUE(ReopenRecordset(grid, u"SELECT * FROM qdfMain ORDER BY ID"_s));
    }
    ~CellsTest() override {
        // The grid is let go of its host before either of them is destroyed.
        grid.SetEvents(nullptr);
        db.SetPermissions({});
    }

    GridColumn& Column(const QString& field) { return *grid.FindColumn(field); }
    QString Current(const QString& field) { return Column(field).Text(); }
    /// False when the cell stays open.
    bool Type(const QString& field, const QString& text) {
        // Only the cell is edited and closed here; the row is still unwritten, so a value that the
        // database refuses can pass this step.
        grid.SetCol(Column(field).ColIndex());
        grid.SetEditActive(true);
        grid.SetEditText(text);
        return grid.SetEditActive(false);
    }
    QString VisibleFields() const {
        return GetColumnListText(
            grid, {.property = u"DataField"_s, .delim = u" "_s, .onlyVisible = true});
    }

    MessageLog told;
    CellHost cells;
    GridControl grid;
};

QString ItemsOf(const GridColumn& column) {
    QStringList items;
    // Writes an entry as its value, a colon and its display text, so an entry without a display
    // text ends in the colon.
    for (int i = 0; i < column.Items().Count(); ++i)
        items += column.Items()[i].value.toString() + u':' + column.Items()[i].displayValue;
    return items.join(u' ');
}

}  // namespace

TEST_F(CellsTest, ReopeningKeepsTheRecord) {
    grid.DataSource()->SetAbsolutePosition(3);
    grid.SetCol(2);
    // In descending order Вера stands second and Борис third, so the record is found again by its
    // identity and not by its position.
    EXPECT_TRUE(ReopenRecordset(grid, u"SELECT * FROM qdfMain ORDER BY Name DESC"_s, true));
    EXPECT_EQ(Current(u"Name"_s), u"Вера");
    EXPECT_EQ(grid.Col(), 2);
    // An unknown field in the order does not stop the reopening, and without the last argument the
    // grid starts at the first record.
    EXPECT_TRUE(ReopenRecordset(grid, u"SELECT * FROM qdfMain ORDER BY Gone"_s));
    EXPECT_EQ(Current(u"Name"_s), u"Анна");

    // An unknown field among the selected ones does stop it, and the grid is left without a
    // recordset.
    EXPECT_FALSE(ReopenRecordset(grid, u"SELECT Gone FROM qdfMain"_s));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::NoField);
    EXPECT_FALSE(grid.DataSource());
}

TEST_F(CellsTest, RequeryingKeepsTheRecordOrItsPlace) {
    grid.DataSource()->SetAbsolutePosition(3);
    grid.SetCol(2);
    // Deleting record 1 moves Вера from the third place to the second; her new city shows that she
    // was both found and read again.
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = 'Старица' WHERE ID = 3"_s);
    EXPECT_TRUE(RequeryGrid(grid));
    EXPECT_EQ(Current(u"City"_s), u"Старица");
    EXPECT_EQ(grid.Col(), 2);
    EXPECT_TRUE(told.statuses.isEmpty());

    // Now the current record itself is gone. Борис and Глеб remain, and the grid stays at the
    // second place, which is Глеб.
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 3"_s);
    EXPECT_TRUE(RequeryGrid(grid, u"Обновление..."_s));
    EXPECT_EQ(Current(u"Name"_s), u"Глеб");
    // The closing Готово appears only when a message was given to begin with; the call above left
    // no status at all.
    EXPECT_EQ(told.statuses, QStringList({u"Обновление..."_s, u"Готово"_s}));
}

TEST_F(CellsTest, ARefusedRowStopsTheReopening) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    // The cell closes without complaint, as the clash with record 2 shows only when the row is
    // written.
    EXPECT_TRUE(Type(u"Name"_s, u"Борис"_s));
    const auto rows = grid.DataSource();
    EXPECT_FALSE(ReopenRecordset(grid, u"SELECT * FROM tblMain"_s));
    EXPECT_FALSE(RequeryGrid(grid));
    // The old recordset stays, and with it the typed name, so the user can mend it.
    EXPECT_EQ(grid.DataSource(), rows);
    EXPECT_EQ(Current(u"Name"_s), u"Борис");
    EXPECT_EQ(told.errors.size(), 2);

    Type(u"Name"_s, u"Белла"_s);
    // With a name that fits, requerying writes the row first.
    EXPECT_TRUE(RequeryGrid(grid));
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Белла"_s);
}

TEST_F(CellsTest, RulesShowFieldsByTheRecord) {
    // Rules are divided by carriage returns, and their parts by bars: a field, a comparison, a
    // value and the fields to show. The names may be separated by commas or spaces.
    const VisibilityRules rules = VisibilityRulesFromText(
        u"City|=|Ржев|ID, Name\rPaid|=|Да|ID Name Born\rName|=|Глеб|\r|||"_s);
    ASSERT_EQ(rules.size(), 4);
    // Hidden by hand, so that a rule can be seen to show it and the usual look to hide it again.
    Column(u"Born"_s).SetVisible(false);
    const QString usual = VisibleFields();
    // Record 1 meets the rules on City and Paid and shows the fields of both; record 3 meets only
    // the first. Record 2 meets none, and the rule for record 4 names no fields, so both return to
    // the usual columns.
    const struct {
        int record;
        QString shown;
    } steps[] = {
        {1, u"ID Born Name"_s}, {3, u"ID Name"_s}, {2, usual}, {1, u"ID Born Name"_s}, {4, usual}};
    for (const auto& step : steps) {
        grid.DataSource()->SetAbsolutePosition(step.record);
        EXPECT_TRUE(ApplyConditionalVisibility(grid, rules));
        // The same record again changes nothing, which is what false means.
        EXPECT_FALSE(ApplyConditionalVisibility(grid, rules));
        EXPECT_EQ(VisibleFields(), step.shown) << step.record;
    }
    EXPECT_FALSE(ApplyConditionalVisibility(grid, {}));
}

TEST_F(CellsTest, ListsOfferWhatTheyAreFilledFrom) {
    GridColumn& column = Column(u"City"_s);
    // The value is trimmed but the text behind the bar keeps its space. An entry without a value
    // is dropped, even if it has a text.
    FillColumnValueItemsWithDisplay(column, {u" 1 | Да"_s, u"Нет"_s, u"|x"_s, {}});
    EXPECT_EQ(ItemsOf(column), u"1: Да Нет:");

    const auto rows = GetRecordset(u"SELECT City, Name FROM tblMain ORDER BY ID"_s);
    FillColumnValueItemsFromRecordset(column, rows.get(), {.field = u"Name"_s, .addEmpty = true});
    EXPECT_EQ(ItemsOf(column), u": Анна: Борис: Вера: Глеб:");
    // Глеб has no city, so the records already bring an empty entry and no second one is added;
    // the repeated Ржев stays.
    FillColumnValueItemsFromRecordset(column, rows.get(), {.sorted = true, .addEmpty = true});
    EXPECT_EQ(ItemsOf(column), u": Ржев: Ржев: Тверь:") << "the empty one is there already";
    // Filling a list leaves the recordset on its first record, where the next reader expects it.
    EXPECT_EQ(rows->AbsolutePosition(), 1);

    // No rows still give the empty entry, while a query that fails leaves the list without any.
    FillColumnValueItemsFromSql(column, u"SELECT Name FROM tblMain WHERE ID = 0"_s, true);
    EXPECT_EQ(ItemsOf(column), u":");
    FillColumnValueItemsFromSql(column, u"SELECT Gone FROM tblMain"_s, true);
    EXPECT_EQ(ItemsOf(column), QString());
}

TEST_F(CellsTest, ListsOfFieldsHideWhatTheUserMayNotSee) {
    db.StoreSetting(u"tblMain.Name.Caption"_s, u"Имя"_s);
    db.StoreSetting(u"tblMain.Caption"_s, u"Пациенты"_s);
    GridColumn& column = Column(u"City"_s);
    // With translate the table may be given by its caption instead of its name.
    FillColumnWithFieldCaptions(column, u"Пациенты"_s, {.translate = true, .withId = true});
    EXPECT_EQ(ItemsOf(column), u"ID:ID Born:Born Name:Имя City:City Paid:Paid NameCalc:Имя");

    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"Paid"_s, Permission::Hidden}}});
    // Paid is hidden from this user, so its caption must not be offered.
    FillColumnWithFieldCaptions(column, u"tblMain"_s);
    EXPECT_EQ(ItemsOf(column), u"Born: Имя: City:");
    FillColumnWithFieldCaptions(column, u"tblMain"_s, {.captions = false, .onlyDates = true});
    EXPECT_EQ(ItemsOf(column), u"Born:");

    struct Clipboard : FakeHost {
        void CopyToClipboard(const QString& text) override { copied = text; }
        QString copied;
    } clipboard;
    CopyRecordToClipboard(grid);
    // The local host ends with this test, so the fixture's own one is put back before that.
    Host::Install(&host);
    // An empty Born keeps its pair of tags, while the hidden Paid is left out altogether.
    EXPECT_EQ(clipboard.copied,
              u"<ID>1</ID>\r\n<Born></Born>\r\n<Name>Анна</Name>\r\n<City>Ржев</City>\r\n"
              "<NameCalc>4</NameCalc>");
}

TEST_F(CellsTest, TipsTellWhatAFieldIsFor) {
    SetTagValue(&Column(u"City"_s), u"Description"_s, u"Где живёт"_s);
    Column(u"City"_s).SetConfidential(true);
    SetTagValue(&Column(u"NameCalc"_s), u"Formula"_s, u"LEN([Name])"_s);
    SetTagValue(&Column(u"Paid"_s), u"GroupOperation"_s, u"Формула: 1"_s);
    Column(u"Paid"_s).SetCaption(u"Оплачено"_s);
    using Place = GridControl::Place;
    const struct {
        QString field;
        Place place;
        QString tip;
    } cases[] = {
        {u"City"_s, Place::Header, u"Где живёт (конфиденциальное)"_s},
        {u"ID"_s, Place::Header, u"Уникальный неизменяемый код записи"_s},
        {u"NameCalc"_s, Place::Header, u"NameCalc - вычисляемое поле с формулой LEN([Name])"_s},
        {u"Paid"_s, Place::Header, u"Внутреннее имя поля: Paid"_s},
        {u"Name"_s, Place::Header, u"own"_s},
        {u"Paid"_s, Place::Footer, u"По формуле\nown"_s},
        {u"City"_s, Place::Data, u"own"_s},
    };
    for (const auto& each : cases) {
        // The starting text shows what a helper does with a tip that is already there: it replaces
        // it, puts a line before it, or leaves it alone.
        QString text = u"own"_s;
        SetGridCellTip(Column(each.field), each.place, text);
        EXPECT_EQ(text, each.tip) << each.field.toStdString();
    }
    // An ordinary user is not told the internal name of a field, so the tip stays empty.
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    QString text;
    SetGridCellTip(Column(u"Paid"_s), Place::Header, text);
    EXPECT_EQ(text, QString());
}

TEST_F(CellsTest, ANewRowBeginsWhereTheUserTypes) {
    GridColumn& name = Column(u"Name"_s);
    name.SetOrder(0);
    // A column that is not filled by hand is passed over, like a locked one.
    Column(u"ID"_s).SetNotByHand(true);
    EXPECT_EQ(GetFirstEditableColumnIndex(grid), name.ColIndex());
    name.SetLocked(true);
    EXPECT_EQ(GetFirstEditableColumnIndex(grid), Column(u"Born"_s).ColIndex());
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetLocked(true);
    // With every column locked the answer falls back to Name instead of reporting none.
    EXPECT_EQ(GetFirstEditableColumnIndex(grid), name.ColIndex());
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetVisible(column->DataField() == u"Paid");
    Column(u"Paid"_s).Items().SetPresentation(ValueItems::CheckBox);
    Column(u"Paid"_s).SetLocked(false);
    // The one visible column is a tick box, where nothing can be typed, so there is no place to
    // begin even though it is unlocked.
    EXPECT_EQ(GetFirstEditableColumnIndex(grid), -1);

    // By order, Name comes first since it was moved; the added property follows the bar as 1 or 0.
    EXPECT_EQ(GetColumnListText(grid, {.property = u"DataField"_s,
                                       .delim = u" "_s,
                                       .byOrder = true,
                                       .addProperty = u"Visible"_s}),
              u"Name|0 ID|0 Born|0 City|0 Paid|1 NameCalc|0");
}
