#include "grid/boxes/mybox.h"
#include "grid/editing/records.h"
#include "grid/table/subtables/subtablespane.h"
#include "record/form/frmdetails.h"
#include "ui/controls/value.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QApplication>
#include <QClipboard>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

/// What people type into a visit, and what the file then holds. Nothing: the text is refused, and
/// stands where it was typed.
const struct {
    QString field, typed;
    std::optional<QString> stored;
} cases[] = {
    {u"Price"_s, u"1 500"_s, u"1500"_s},
    {u"Price"_s, u"12 345,60"_s, u"12345,6"_s},
    {u"Price"_s, u"1 500,00р."_s, u"1500"_s},
    {u"Price"_s, u"1\u00A0234,50 руб."_s, u"1234,5"_s},
    {u"Price"_s, u"1.500,25"_s, u"1500,25"_s},
    {u"Price"_s, u"1500.25"_s, u"1500,25"_s},
    {u"Price"_s, u"1.500"_s, {}},
    {u"Price"_s, u"12,5.0"_s, {}},
    {u"Price"_s, u"2 тыс"_s, {}},
    {u"Share"_s, u"35%"_s, u"0,35"_s},
    {u"Share"_s, u"0,35"_s, u"0,35"_s},
    {u"Days"_s, u"1 000"_s, u"1000"_s},
    {u"Days"_s, u"3,7"_s, {}},
    {u"Born"_s, u"05,12,2026"_s, u"05.12.2026"_s},
    {u"Born"_s, u"5.12.26"_s, u"05.12.2026"_s},
    {u"Born"_s, u"05122026"_s, u"05.12.2026"_s},
    {u"Born"_s, u"1.1.29"_s, {}},
    {u"Born"_s, u"31.02.2026"_s, {}},
    {u"Born"_s, u"5 числа 12.2026"_s, {}},
    {u"Seen"_s, u"05,12,2026 9:15"_s, u"05.12.2026 09:15:00"_s},
    {u"Seen"_s, u"15:30"_s, u"27.12.2026 15:30:00"_s},
    {u"Seen"_s, u"5 мая 2026 г."_s, u"05.05.2026 10:00:00"_s},
    {u"Seen"_s, u"28.12.2026 0:00"_s, u"28.12.2026"_s},
    {u"Seen"_s, u"05.13.2026"_s, {}},
    {u"Phone"_s, u"9161234567"_s, u"+7 (916) 123-45-67"_s},
    {u"Phone"_s, u"89161234567"_s, u"+7 (916) 123-45-67"_s},
    {u"Phone"_s, u"8 (916) 765-43-21"_s, u"+7 (916) 765-43-21"_s},
    {u"Phone"_s, u"891612345678"_s, {}},
    {u"Town"_s, u"ТУЛА"_s, u"Тула"_s},
    {u"Town"_s, u"Белый"_s, u"Белый"_s},
    {u"Street"_s, u" Мира "_s, u"Мира"_s},
    {u"Street"_s, u"Вторая Краснослободская"_s, {}},
};

struct TypedValues : Records {
    TypedValues() {
        for (const QString& column :
             {u"Share DOUBLE"_s, u"Days INTEGER"_s, u"Born DATETIME"_s, u"Seen DATETIME"_s,
              u"Phone TEXT(20)"_s, u"Town TEXT(50)"_s, u"Street TEXT(20)"_s})
            db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN "_s + column);
        const std::pair<QString, QString> settings[] = {
            {u"Price.Format"_s, u"Денежный"_s},
            {u"Share.Format"_s, u"Процентный"_s},
            {u"Born.Format"_s, u"dd.MM.yyyy"_s},
            {u"Born.EditMask"_s, u"##.##.####"_s},
            {u"Seen.Format"_s, u"dd.MM.yyyy HH:mm"_s},
            {u"Phone.EditMask"_s, u"+7 (###) ###-##-##"_s},
            {u"Town.Lookups"_s, u"Тверь\rТула"_s},
            {u"EditProperties"_s, u"ShowApplyButton|1"_s}};
        for (const auto& [name, value] : settings)
            Set(u"tblVisits."_s + name, value);
        Reset();
        grid.resize(1400, 600);
    }
    ~TypedValues() override { delete form; }

    void Reset() {
        db.Con().Execute(
            u"UPDATE tblVisits SET Price = 30, Share = 0.5, Days = 7, Born = Null, Phone = Null, "
            u"Seen = #2026-12-27 10:00:00#, Town = Null, Street = Null"_s);
    }
    static bool ShowsProblem(const QWidget& window) {
        const auto* tip = window.findChild<QLabel*>(u"lblProblem"_s);
        return tip && tip->isVisible();
    }
    QString Stored(const QString& field) {
        return Values::ToText(Value(u"SELECT %1 FROM tblVisits WHERE ID = 1"_s.arg(field)));
    }

    /// Enters the cases one after the other. `enter` returns the text that was refused, if any.
    void TryAll(
        const std::function<std::optional<QString>(const QString&, const QString&)>& enter) {
        for (const auto& each : cases) {
            SCOPED_TRACE((each.field + u": "_s + each.typed).toStdString());
            Reset();
            const QString before = Stored(each.field);
            const std::optional<QString> kept = enter(each.field, each.typed);
            EXPECT_EQ(Stored(each.field), each.stored.value_or(before));
            EXPECT_EQ(kept, each.stored ? std::nullopt : std::optional(each.typed));
        }
        EXPECT_EQ(told.boxes + told.errors, QStringList());
    }
    /// Enters a text by the keys into the first row and leaves the row.
    std::optional<QString> IntoCell(GridControl& rows, const QString& field, const QString& keys) {
        rows.Refresh();
        rows.RefetchRow();
        user.Click(CellOf(rows, 1, field));
        user.Click(CellOf(rows, 0, field));
        // Tab closes a list that has opened by itself.
        user.Keys(keys + u" Tab Down"_s);
        QCoreApplication::processEvents();
        if (!rows.EditActive())
            return {};
        const QString kept = rows.EditText();
        EXPECT_TRUE(ShowsProblem(*rows.window())) << rows.ErrorText().toStdString();
        EXPECT_EQ(std::exchange(told.boxes, {}), QStringList(rows.ErrorText())) << "he went down";
        user.Keys(u"Esc Esc"_s);
        EXPECT_FALSE(rows.EditActive());
        return kept;
    }
    std::optional<QString> IntoBox(const QString& field, const QString& text,
                                   frmDetails::Mode mode = frmDetails::Mode::Edit) {
        delete form;
        grid.Refresh();
        form = new frmDetails({grid, grid.MainGrid()}, mode);
        form->Open();
        QCoreApplication::processEvents();
        QWidget& box = *form->findChild<MyBox*>(u"mbx"_s + field)->MainControl();
        user.Click(box);
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(text);
        user.Click(*form->findChild<QWidget*>(u"cmdOK"_s));
        QCoreApplication::processEvents();
        if (!form || !form->IsLoaded())
            return {};
        EXPECT_TRUE(ShowsProblem(*form));
        return Values::ToText(GetControlText(&box));
    }

    const Values::ClockForTests clock{Values::MakeDate(2026, 12, 27, 12)};
    QPointer<frmDetails> form;
};

}  // namespace

TEST_F(TypedValues, AreStoredFromACell) {
    Open(u"tblVisits"_s);
    TryAll([this](const QString& field, const QString& text) {
        return IntoCell(grid.MainGrid(), field, u'\'' + text + u'\'');
    });
}

TEST_F(TypedValues, AreStoredFromASubTable) {
    Open(u"qdfMain"_s);
    TryAll([this](const QString& field, const QString& text) {
        return IntoCell(*grid.GetCurrentSubGrid(), field, u'\'' + text + u'\'');
    });
}

TEST_F(TypedValues, AreStoredFromABoxOfTheForm) {
    Open(u"tblVisits"_s);
    TryAll([this](const QString& field, const QString& text) { return IntoBox(field, text); });
}

TEST_F(TypedValues, AreStoredFromThePasteboard) {
    Open(u"tblVisits"_s);
    TryAll([this](const QString& field, const QString& text) {
        QApplication::clipboard()->setText(text);
        return IntoCell(grid.MainGrid(), field, u"Ctrl+V"_s);
    });
    // A copied cell of a worksheet ends its line.
    QApplication::clipboard()->setText(u"ул. Мира,\r\nдом 5\r\n"_s);
    EXPECT_EQ(IntoCell(grid.MainGrid(), u"Street"_s, u"Ctrl+V"_s), std::nullopt);
    EXPECT_EQ(Stored(u"Street"_s), u"ул. Мира, дом 5");
    // What a cell shows is what another one takes.
    for (const QString& field : {u"Price"_s, u"Share"_s}) {
        db.Con().Execute(u"UPDATE tblVisits SET %1 = 1234.56 WHERE ID = 2"_s.arg(field));
        grid.Refresh();
        user.Click(CellOf(grid.MainGrid(), 1, field));
        user.Keys(u"Esc Ctrl+C"_s);
        EXPECT_EQ(IntoCell(grid.MainGrid(), field, u"Ctrl+V"_s), std::nullopt);
        EXPECT_EQ(Stored(field), u"1234,56");
    }
}

// Else a new visit is booked for the moment of typing.
TEST_F(TypedValues, ADayTypedAloneTakesNoTimeFromADefault) {
    Set(u"tblVisits.Seen.DefaultValue"_s, u"Текущая дата и время"_s);
    Open(u"tblVisits"_s);
    GridControl& rows = grid.MainGrid();
    const auto newest = [this] {
        return Values::ToText(Value(u"SELECT TOP 1 Seen FROM tblVisits ORDER BY ID DESC"_s));
    };
    ASSERT_TRUE(rows.GoToNewLine());
    rows.SetCol(rows.FindColumn(u"Seen"_s)->ColIndex());
    rows.setFocus();
    user.Keys(u"'30.12.2026' Enter '15:30' Enter '29.12.2026' Tab Up"_s);
    EXPECT_EQ(newest(), u"29.12.2026 15:30:00") << "a typed time stays";
    ASSERT_TRUE(rows.GoToNewLine());
    rows.SetCol(rows.FindColumn(u"Seen"_s)->ColIndex());
    user.Keys(u"'30.12.2026' Tab Up"_s);
    EXPECT_EQ(newest(), u"30.12.2026");
    EXPECT_EQ(IntoBox(u"Seen"_s, u"31.12.2026"_s, frmDetails::Mode::Add), std::nullopt);
    EXPECT_EQ(newest(), u"31.12.2026");
}
