#include "db/messagelog.h"
#include "db/practice.h"
#include "grid/cells/currentrow.h"
#include "grid/table/mygrid.h"
#include "grid/tree/treepane.h"
#include "ui/controls/treebox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/grid/griddropdown.h"
#include "ui/user.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTableView>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

/// Visits, whose doctors are chosen by their names.
struct ShownVisits : Practice {
    ShownVisits() {
        for (const QString& sql : {
                 u"CREATE TABLE tblDoctors (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"DoctorName TEXT(50) WITH COMP, Room TEXT(10) WITH COMP, Price CURRENCY, "
                 u"MainID INTEGER)"_s,
                 u"INSERT INTO tblDoctors (DoctorName, Room, Price) VALUES ('Мельник', '7', 500)"_s,
                 u"INSERT INTO tblDoctors (DoctorName, Room, Price) VALUES ('Лаптева', '8', 700)"_s,
                 u"INSERT INTO tblDoctors (DoctorName, Room) VALUES ('Быкова', '1')"_s,
                 u"INSERT INTO tblDoctors (DoctorName, Room) VALUES ('Быкова', '2')"_s,
                 u"UPDATE tblDoctors SET MainID = ID"_s,
                 u"ALTER TABLE tblVisits ADD COLUMN DoctorID INTEGER"_s,
                 u"INSERT INTO tblVisits (MainID, DoctorID, Price) VALUES (1, 1, 500)"_s,
                 u"INSERT INTO tblVisits (MainID, DoctorID, Price) VALUES (1, 1, 450)"_s,
                 u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblDoctors.DoctorName AS "
                 u"DoctorNameCalc, tblDoctors.Room AS RoomCalc FROM tblVisits LEFT JOIN "
                 u"tblDoctors ON tblVisits.DoctorID = tblDoctors.ID"_s,
             })
            db.Con().Execute(sql);
        db.StoreSetting(u"qdfVisits.DoctorNameCalc.OtherTableFieldInput"_s, u"1"_s);
        doctors = Doctors();
        grid.SetDbTable(u"qdfVisits"_s);
        grid.resize(900, 300);
        grid.show();
        grid.OpenGrid();
        EXPECT_FALSE(Column(u"DoctorID"_s).Visible()) << "its name is chosen instead";
        Column(u"DoctorID"_s).SetVisible(true);
    }

    QString Doctors() {
        QString all;
        Recordset rows;
        rows.Open(u"SELECT * FROM tblDoctors"_s, db.Con());
        for (; !rows.Eof(); rows.MoveNext())
            all += rows.Fields(u"DoctorName"_s).Value().toString() + u' ' +
                   rows.Fields(u"Room"_s).Value().toString() + u"; "_s;
        return all;
    }
    GridColumn& Column(const QString& field) { return *rows.FindColumn(field); }
    bool Type(const QString& field, const QString& text) {
        rows.SetCol(Column(field).ColIndex());
        if (!rows.SetEditActive(true))
            return false;
        rows.SetEditText(text);
        return rows.SetEditActive(false);
    }

    /// Keys go to whatever has the keyboard, as they do on a desktop.
    void Press(const QString& text, std::initializer_list<Qt::Key> keys = {}) {
        if (!rows.isAncestorOf(QApplication::focusWidget()) && !QApplication::activePopupWidget()) {
            grid.activateWindow();
            QCoreApplication::processEvents();
            rows.setFocus();
        }
        user.Type(text);
        for (const Qt::Key key : keys)
            user.Press(key);
    }
    /// Statements that reach the file.
    int Queries(const std::function<void()>& work) {
        int count = 0;
        sqlite3* file = db.Con().File().Handle();
        const auto add = [](unsigned, void* counted, void*, void*) {
            return ++*static_cast<int*>(counted), 0;
        };
        sqlite3_trace_v2(file, SQLITE_TRACE_STMT, add, &count);
        work();
        sqlite3_trace_v2(file, 0, nullptr, nullptr);
        return count;
    }

    MessageLog told;
    MyGrid grid;
    GridControl& rows = grid.MainGrid();
    QString doctors;
};

}  // namespace

// Else a visit to another doctor would rename the doctor for everybody.
TEST_F(ShownVisits, ChoosingAnotherRecordNeverChangesIt) {
    const struct {
        const char* name;
        std::function<void()> change;
        QVariant doctor;
    } cases[] = {
        {"typed", [&] { EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"лаптева"_s)); }, 2},
        {"unknown", [&] { EXPECT_FALSE(Type(u"DoctorNameCalc"_s, u"Никто"_s)); }, 2},
        {"namesakes", [&] { EXPECT_FALSE(Type(u"DoctorNameCalc"_s, u"Быкова"_s)); }, 2},
        {"by code", [&] { Column(u"DoctorNameCalc"_s).SetText(u"Никто"_s); }, 2},
        {"not to be typed", [&] { Column(u"RoomCalc"_s).SetText(u"99"_s); }, 2},
        {"key", [&] { EXPECT_TRUE(Type(u"DoctorID"_s, u"1"_s)); }, 1},
        {"emptied", [&] { EXPECT_TRUE(Type(u"DoctorNameCalc"_s, {})); }, QVariant()},
        {"key again", [&] { EXPECT_TRUE(Type(u"DoctorID"_s, u"1"_s)); }, 1},
        {"row emptied", [&] { ClearEditableCells(rows); }, QVariant()},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        each.change();
        rows.DiscardRow();
        each.change();
        if (rows.EditActive())
            rows.DiscardRow();
        EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
        EXPECT_TRUE(grid.CommitPending());
        EXPECT_EQ(Doctors(), doctors);
        EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s).toInt(),
                  each.doctor.toInt());
    }
    EXPECT_EQ(told.boxes.size(), 0);
}

// Else a surname and Tab book the visit for the first of eleven namesakes.
TEST_F(ShownVisits, ATypedNameIsOneRecordOrNoAnswer) {
    for (const QString& name : {u"Семенов"_s, u"Семёнов"_s})
        db.Con().Execute(u"INSERT INTO tblDoctors (DoctorName) VALUES ('%1')"_s.arg(name));
    const struct {
        QString keys;
        int doctor;
        bool isOpen;
    } cases[] = {
        {u"'ла' Tab"_s, 2, false},
        {u"'ла' Delete Tab"_s, 2, false},
        {u"'лаптева' Enter"_s, 2, false},
        {u"'б' Tab"_s, 1, true},
        {u"'б' Enter Enter"_s, 1, true},
        {u"'быкова' Tab"_s, 1, true},
        {u"'быкова' Tab Down Enter"_s, 3, false},
        {u"'б' Down Down Tab"_s, 4, false},
        {u"'бы' Esc Tab"_s, 1, true},
        {u"'никто' Tab"_s, 1, true},
        {u"'никто' Down Enter"_s, 1, true},
        {u"'ла' Down Enter"_s, 2, false},
        {u"'лаптева ' Tab"_s, 2, false},
        {u"'семенов' Tab"_s, 1, true},
        {u"'семёнов' Tab"_s, 6, false},
        {u"F4 Enter"_s, 1, false},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.keys.toStdString());
        db.Con().Execute(u"UPDATE tblVisits SET DoctorID = 1"_s);
        grid.Refresh();
        user.Click(CellOf(rows, 0, u"Price"_s));
        user.Click(CellOf(rows, 0, u"DoctorNameCalc"_s));
        user.Keys(each.keys);
        EXPECT_EQ(rows.EditActive(), each.isOpen);
        if (each.isOpen)
            user.Keys(u"Esc Esc Esc"_s);
        EXPECT_TRUE(grid.CommitPending());
        EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), each.doctor);
    }
}

TEST_F(ShownVisits, TheMarkedOneOfTwoNamesakesIsTakenByAClickToo) {
    user.Click(CellOf(rows, 0, u"DoctorNameCalc"_s));
    user.Keys(u"'быкова' Down Down"_s);
    user.Click(CellOf(rows, 1, u"Price"_s));
    EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), 4);
}

TEST_F(ShownVisits, ANameFromAWorksheetIsFoundWithItsLineEnd) {
    QApplication::clipboard()->setText(u"Лаптева\r\n"_s);
    user.Click(CellOf(rows, 0, u"DoctorNameCalc"_s));
    user.Keys(u"Ctrl+V Tab"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), 2);
}

// Else the cell goes on showing a full name that nobody chose.
TEST_F(ShownVisits, AProposedEndingGoesWithTheKeyboard) {
    QLineEdit other;
    other.show();
    user.Click(CellOf(rows, 0, u"DoctorNameCalc"_s));
    user.Keys(u"'бы' Esc"_s);
    EXPECT_EQ(rows.EditText(), u"быкова"_s);
    user.Click(other);
    EXPECT_EQ(rows.EditText(), u"бы"_s);
    rows.DiscardRow();
}

TEST_F(ShownVisits, AListLeadsToTheRecordThatIsMeant) {
    db.Con().Execute(u"INSERT INTO tblDoctors (DoctorName) VALUES ('Быков')"_s);
    const struct {
        QString keys;
        int doctor;
        const char* fault;
    } cases[] = {
        {u"F4 Down Enter"_s, 2, "the list began at his namesake above him"},
        {u"'бы' Tab End Tab"_s, 5, "the whole name was refused as a beginning"},
    };
    for (const auto& each : cases) {
        db.Con().Execute(u"UPDATE tblVisits SET DoctorID = 4"_s);
        grid.Refresh();
        user.Click(CellOf(rows, 0, u"Price"_s));
        user.Click(CellOf(rows, 0, u"DoctorNameCalc"_s));
        user.Keys(each.keys);
        EXPECT_TRUE(grid.CommitPending());
        EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), each.doctor)
            << each.fault;
    }
}

// However often he tries to leave, the ending that the list proposes is not what he typed.
TEST_F(ShownVisits, ARefusedBeginningStaysRefused) {
    db.StoreSetting(u"tblVisits.Notes.Lookups"_s, u"Приём кардиолога\rПриём терапевта"_s);
    for (const auto& [field, typed] :
         {std::pair(u"DoctorNameCalc"_s, u"бы"_s), std::pair(u"Notes"_s, u"прием"_s)}) {
        db.Con().Execute(u"UPDATE tblVisits SET DoctorID = 1, Notes = 'Боль'"_s);
        grid.OpenGrid();
        user.Click(CellOf(rows, 0, u"Price"_s));
        user.Click(CellOf(rows, 0, field));
        user.Type(typed);
        for (int i = 0; i < 3; ++i)
            user.Click(CellOf(rows, 1, u"Price"_s));
        EXPECT_EQ(rows.EditText(), typed);
        user.Keys(u"End End Tab Tab"_s);
        EXPECT_TRUE(rows.EditActive());
        user.Keys(u"Esc Esc Esc"_s);
        EXPECT_TRUE(grid.CommitPending());
        EXPECT_EQ(Value(u"SELECT DoctorID & Notes FROM tblVisits WHERE ID = 1"_s), u"1Боль"_s);
    }
}

TEST_F(ShownVisits, DeleteClearsALinkOnlyWhenTheRowIsLeft) {
    const struct {
        bool required;
        QString keys;
        int doctor;
    } cases[] = {{true, u"Delete Down"_s, 1},
                 {false, u"Delete Esc Down"_s, 1},
                 {false, u"Delete Down"_s, 0}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.keys.toStdString());
        Column(u"DoctorID"_s).SetRequired(each.required);
        told.statuses.clear();
        user.Click(CellOf(rows, 0, u"DoctorNameCalc"_s));
        user.Keys(each.keys);
        EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s).toInt(), each.doctor);
        EXPECT_EQ(told.statuses.join(u'|').contains(u"DoctorNameCalc"), each.required);
    }
}

TEST_F(ShownVisits, AMissingKeyIsFilledWhereItsNameIsChosen) {
    Column(u"DoctorID"_s).SetRequired(true);
    Type(u"DoctorNameCalc"_s, {});
    rows.SetCol(Column(u"Price"_s).ColIndex());
    EXPECT_FALSE(grid.CommitPending());
    EXPECT_EQ(rows.Col(), Column(u"DoctorNameCalc"_s).ColIndex());
    rows.DiscardRow();
}

TEST_F(ShownVisits, AnEmptyRequiredColumnStaysHiddenFromWhoMayNotSeeIt) {
    db.Con().Execute(u"UPDATE tblVisits SET Notes = NULL"_s);
    db.StoreSetting(u"tblVisits.Notes.Required"_s, u"1"_s);
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    db.SetPermissions(PermissionRules::FromText(u"tblVisits|Notes|NO"_s, {}));
    grid.OpenGrid();
    EXPECT_TRUE(Type(u"Price"_s, u"5"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_FALSE(Column(u"Notes"_s).Visible());
    db.SetPermissions({});
}

TEST_F(ShownVisits, TheListMasksAConfidentialFieldUnderAnyName) {
    db.StoreSetting(u"tblDoctors.Room.Confidential"_s, u"1"_s);
    db.StoreSetting(u"tblVisits.Notes.LookupsTable"_s,
                    u"FORMULA: SELECT DoctorName, Room AS Place FROM tblDoctors"_s);
    grid.OpenGrid();
    rows.SetCol(Column(u"Notes"_s).ColIndex());
    Press(u"л"_s);
    const QAbstractItemModel& list =
        *Column(u"Notes"_s).DropDown()->List().findChild<QTableView*>()->model();
    EXPECT_EQ(list.index(0, 1).data().toString(), u"*****");
    rows.DiscardRow();
}

TEST_F(ShownVisits, AConfidentialFieldIsMaskedWhenJoinedAndMakesNoTree) {
    db.StoreSetting(u"tblDoctors.Room.Confidential"_s, u"1"_s);
    grid.OpenGrid();
    EXPECT_EQ(Column(u"RoomCalc"_s).Text(), u"*****");

    TreePane& tree = *grid.findChild<TreePane*>();
    for (const auto& [field, branches] : {std::pair(u"Price"_s, 2), std::pair(u"RoomCalc"_s, 0)}) {
        tree.SetLevels(TreeLevelsToText({{.field = field}}));
        tree.Refresh();
        EXPECT_EQ(tree.Tree().topLevelItem(0)->childCount(), branches);
    }
}

TEST_F(ShownVisits, AChoiceShowsAndBringsWhatBelongsToItBeforeTheRowIsWritten) {
    rows.SetCol(Column(u"DoctorNameCalc"_s).ColIndex());
    Press(u"л"_s, {Qt::Key_Tab});
    EXPECT_EQ(Column(u"DoctorNameCalc"_s).Text(), u"Лаптева"_s);
    EXPECT_EQ(Column(u"RoomCalc"_s).Text(), u"8"_s);
    EXPECT_EQ(Column(u"Price"_s).Value(), 700) << "it was the former doctor's";
    EXPECT_EQ(Column(u"MainID"_s).Value(), 1) << "the patient stays who he is";
    EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), 1);

    // Of two doctors of one name the line tells which.
    rows.SetCol(Column(u"DoctorNameCalc"_s).ColIndex());
    Press(u"б"_s, {Qt::Key_Down, Qt::Key_Down, Qt::Key_Tab});
    EXPECT_EQ(Column(u"RoomCalc"_s).Text(), u"2"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), 4);

    grid.MoveLast();
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"Лаптева"_s));
    EXPECT_EQ(Column(u"Price"_s).Value(), 450) << "it was typed";
    rows.SetCol(Column(u"DoctorNameCalc"_s).ColIndex());
    Press({}, {Qt::Key_Delete});
    EXPECT_EQ(Column(u"DoctorNameCalc"_s).Text(), QString());
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_TRUE(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 2"_s).isNull());
    EXPECT_EQ(told.boxes.size(), 0);
}

// Else the visit of a corrected patient stays with the first one's doctor.
TEST_F(ShownVisits, WhatAChoiceBroughtAlongFollowsTheNextOne) {
    const auto brought = [&] {
        return Column(u"MainID"_s).Text() + u'|' + Column(u"Price"_s).Text();
    };
    ASSERT_TRUE(rows.GoToNewLine());
    for (const auto& [doctor, values] :
         {std::pair(u"Мельник"_s, u"1|500"_s), std::pair(u"Лаптева"_s, u"2|700"_s),
          std::pair(QString(), u"|"_s), std::pair(u"Мельник"_s, u"1|500"_s)}) {
        EXPECT_TRUE(Type(u"DoctorNameCalc"_s, doctor));
        EXPECT_EQ(brought(), values);
    }
    EXPECT_TRUE(Type(u"MainID"_s, u"3"_s) && Type(u"Price"_s, u"450"_s));
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"Лаптева"_s));
    EXPECT_EQ(brought(), u"3|450") << "the user's own";
    EXPECT_TRUE(grid.CommitPending());

    db.Con().Execute(u"UPDATE tblVisits SET MainID = NULL, Price = NULL WHERE ID = 1"_s);
    grid.Refresh();
    grid.MoveFirst();
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"Лаптева"_s));
    EXPECT_EQ(brought(), u"|") << "an old visit is corrected, not filled in";
    rows.DiscardRow();

    db.Con().Execute(u"UPDATE tblVisits SET Price = 500 WHERE ID = 1"_s);
    grid.Refresh();
    grid.MoveFirst();
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, {}));
    EXPECT_EQ(brought(), u"|500") << "it may be paid already";
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"Лаптева"_s));
    EXPECT_EQ(brought(), u"|700");
    rows.DiscardRow();
}

TEST_F(ShownVisits, ANewRowOfBlankLinesIsNotSaved) {
    ASSERT_TRUE(rows.GoToNewLine());
    EXPECT_TRUE(Type(u"Notes"_s, u"\n"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 2);
}

TEST_F(ShownVisits, ARepeatedNumberIsToldByCaptionsAndItsOwner) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Once ON tblVisits (Price)"_s);
    db.Con().Execute(u"UPDATE tblVisits SET Notes = 'Боль'"_s);
    db.StoreSetting(u"tblVisits.Price.Caption"_s, u"Цена"_s);
    grid.OpenGrid();
    EXPECT_TRUE(Type(u"Price"_s, u"450"_s));
    EXPECT_FALSE(grid.CommitPending());
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].startsWith(u"Значение 450 поля \"Цена\" уже есть в таблице"))
        << told.boxes[0].toStdString();
    rows.DiscardRow();
}

TEST_F(ShownVisits, AFormulaDefaultFollowsTheRecordUnlessTheUserSaysNo) {
    db.StoreSetting(u"qdfVisits.MainID.DefaultValue"_s, u"FORMULA: [DoctorID] * 10"_s);
    grid.OpenGrid();
    const auto answer = [](QMessageBox::StandardButton button) {
        return [button] {
            auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
            ASSERT_TRUE(box);
            EXPECT_TRUE(box->text().contains(u"(1) на 10?"_s)) << box->text().toStdString();
            User::Clicks(*box->button(button));
        };
    };
    const struct {
        QMessageBox::StandardButton button;
        bool written;
        int value;
    } cases[] = {
        {QMessageBox::Cancel, false, 1}, {QMessageBox::No, true, 1}, {QMessageBox::Yes, true, 10}};
    for (const auto& each : cases) {
        EXPECT_TRUE(Type(u"Price"_s, QString::number(600 + int(each.button) % 97)));
        bool written = false;
        RunProgram({[&] { written = grid.CommitPending(); }, &User::Rest, answer(each.button)});
        EXPECT_EQ(written, each.written);
        EXPECT_EQ(Value(u"SELECT MainID FROM tblVisits WHERE ID = 1"_s), each.value);
    }

    db.Con().Execute(u"UPDATE tblVisits SET MainID = 1"_s);
    grid.OpenGrid();
    EXPECT_TRUE(Type(u"Price"_s, u"1"_s));
    const auto closeBehindIt = [&] {
        User::Rest();
        grid.CloseGrid();
        answer(QMessageBox::Yes)();
    };
    RunProgram({[&] { grid.CommitPending(); }, closeBehindIt});
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits WHERE Price = 1"_s), 0);
}

TEST_F(ShownVisits, AFormulaAsksByNameAndEnterKeepsTheChoice) {
    db.StoreSetting(u"qdfVisits.DoctorID.DefaultValue"_s, u"FORMULA: [MainID] + 0"_s);
    grid.OpenGrid();
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"Лаптева"_s));
    RunProgram({[&] { EXPECT_TRUE(grid.CommitPending()); },
                [&] {
                    auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
                    ASSERT_TRUE(box);
                    EXPECT_TRUE(box->text().contains(u"(Лаптева) на Мельник?"_s))
                        << box->text().toStdString();
                    user.Press(Qt::Key_Return);
                }});
    EXPECT_EQ(Value(u"SELECT DoctorID FROM tblVisits WHERE ID = 1"_s), 2);
}

TEST_F(ShownVisits, EnterTakesANewSumButKeepsARecordThatHasOnlyANumber) {
    const struct {
        QString typed, follows;
        int value;
    } cases[] = {{u"DoctorID"_s, u"Price"_s, 20}, {u"Price"_s, u"MainID"_s, 1}};
    for (const auto& each : cases) {
        const QString setting = u"qdfVisits.%1.DefaultValue"_s.arg(each.follows);
        db.StoreSetting(setting, u"FORMULA: [%1] * 10"_s.arg(each.typed));
        grid.OpenGrid();
        EXPECT_TRUE(Type(each.typed, u"2"_s));
        // A second Enter at once would be dropped.
        RunProgram({&User::Rest, [&] { EXPECT_TRUE(grid.CommitPending()); },
                    [&] {
                        ASSERT_TRUE(qobject_cast<QMessageBox*>(QApplication::activeModalWidget()));
                        user.Press(Qt::Key_Return);
                    }});
        EXPECT_EQ(Value(u"SELECT %1 FROM tblVisits WHERE ID = 1"_s.arg(each.follows)), each.value);
        db.StoreSetting(setting, {});
    }
}

TEST_F(ShownVisits, AsksTheDatabaseOnlyForAListThatIsLookedInto) {
    // What is asked once is asked now.
    EXPECT_TRUE(Type(u"Price"_s, u"500"_s));
    const int withoutList = Queries([&] { rows.SetEditActive(true); });
    rows.SetEditActive(false);
    EXPECT_EQ(Queries([&] { rows.SetCol(Column(u"DoctorNameCalc"_s).ColIndex()); }), 0);
    EXPECT_EQ(Queries([&] { rows.SetEditActive(true); }), withoutList);
    EXPECT_GT(Queries([&] { Press(u"л"_s); }), 0);
    EXPECT_EQ(Queries([&] { Press(u"а"_s); }), 0);
    rows.DiscardRow();
}

TEST_F(ShownVisits, FindsByTypingWhatALongListLeavesOut) {
    for (int i = 0; i < 9; ++i)
        db.Con().Execute(
            u"INSERT INTO tblDoctors (DoctorName) SELECT 'Врач' & ID FROM tblDoctors"_s);
    db.Con().Execute(u"INSERT INTO tblDoctors (DoctorName) VALUES ('Яшина')"_s);
    rows.SetCol(Column(u"DoctorNameCalc"_s).ColIndex());
    Press(u"я"_s, {Qt::Key_Tab});
    EXPECT_EQ(Column(u"DoctorNameCalc"_s).Text(), u"Яшина"_s);
    EXPECT_TRUE(Type(u"DoctorNameCalc"_s, u"Врач900"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT DoctorName FROM tblDoctors WHERE ID = (SELECT DoctorID FROM tblVisits "
                    "WHERE ID = 1)"_s),
              u"Врач900"_s);
}

TEST_F(ShownVisits, AListIsSortedAndLaidOutByItsUser) {
    db.SetPermissions({.records = {{u"tblDoctors"_s, u"DoctorName"_s, u"="_s, u"Лаптева"_s,
                                    Permission::Hidden}}});
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    GridColumn& name = Column(u"DoctorNameCalc"_s);
    rows.SetCol(name.ColIndex());
    const auto shown = [&] {
        rows.DiscardRow();
        Press({}, {Qt::Key_F4});
        GridControl& list = name.DropDown()->List();
        QStringList rooms;
        for (qint64 row = 1; row <= list.DataSource()->RecordCount(); ++row)
            rooms += list.DataSource()->ValueAt(row, 2).toString();
        return rooms.join(u' ');
    };
    EXPECT_EQ(shown(), u"1 2 7") << "by name, without whom the user may not see";
    GridControl& list = name.DropDown()->List();
    for (const QString& sorted : {u"1 2 7"_s, u"7 2 1"_s}) {
        list.Events().HeadClick(*list.FindColumn(u"Room"_s));
        EXPECT_EQ(shown(), sorted);
    }
    EXPECT_EQ(Stored(u"7.GridDropDown.tblDoctors.Sort"_s), u"Room DESC");
    EXPECT_EQ(list.FindColumn(u"Room"_s)->SortImageName(), u"imgSignDESC");

    list.FindColumn(u"Room"_s)->SetOrder(0);
    list.FindColumn(u"Room"_s)->SetWidth(3000);
    bool cancel = false;
    list.Events().ColResize(*list.FindColumn(u"Room"_s), cancel);
    db.StoreSetting(u"7.GridDropDown.tblDoctors.Sort"_s, u"Gone"_s);
    grid.OpenGrid();
    rows.SetCol(Column(u"DoctorNameCalc"_s).ColIndex());
    Press(u"м"_s, {Qt::Key_Tab});
    EXPECT_EQ(Column(u"DoctorNameCalc"_s).Text(), u"Мельник"_s);
    EXPECT_EQ(Column(u"DoctorNameCalc"_s).DropDown()->List().FindColumn(u"Room"_s)->Width(), 3000);
    EXPECT_EQ(Stored(u"7.GridDropDown.tblDoctors.Sort"_s), u"");
    rows.DiscardRow();
    db.SetPermissions({});
}

namespace {

/// Patients with lists for their fields.
struct ListedPatients : ShownVisits {
    ListedPatients() {
        for (const auto& [name, value] : {
                 std::pair(u"tblMain.City.LookupsTable"_s, u"tblCities"_s),
                 std::pair(u"tblMain.City.AddIntoList"_s, u"1"_s),
                 std::pair(u"tblMain.Name.Lookups"_s, u"Анна\rВера\rЕва"_s),
                 std::pair(u"tblMain.Name.AddIntoList"_s, u"1"_s),
                 std::pair(u"tblMain.Name.MultipleCheck"_s, u"1"_s),
                 std::pair(u"tblMain.City.Unique"_s, u"2"_s),
             })
            db.StoreSetting(name, value);
        for (const QString& sql :
             {u"CREATE TABLE tblCities (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
              u"CityName TEXT(50) WITH COMP)"_s,
              u"INSERT INTO tblCities (CityName) VALUES ('Ржев')"_s,
              u"INSERT INTO tblMain (Name, City) VALUES ('Ева, Ия', 'Ржев')"_s})
            db.Con().Execute(sql);
        grid.SetDbTable(u"qdfMain"_s);
        grid.OpenGrid();
    }
};

}  // namespace

TEST_F(ListedPatients, ListsGrowByWhatIsTyped) {
    for (const QString& city : {u"Тверь"_s, u"ржев"_s, u"Тверь"_s}) {
        EXPECT_TRUE(Type(u"City"_s, city));
        EXPECT_TRUE(grid.CommitPending());
    }
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblCities"_s), 2);
    db.StoreSetting(u"tblMain.City.MultipleCheck"_s, u"1"_s);
    grid.OpenGrid();
    EXPECT_TRUE(Type(u"City"_s, u"Торжок, Бежецк"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblCities WHERE CityName IN ('Торжок', 'Бежецк')"_s), 2);

    // Another user has added to it since the table was opened.
    db.StoreLookups(u"tblMain"_s, u"Name"_s, u"Анна\rВера\rЕва\rДарья"_s);
    EXPECT_TRUE(Type(u"Name"_s, u"Вера, Нина, Зоя"_s));
    EXPECT_TRUE(grid.CommitPending());
    const QString grown = u"Анна\rВера\rЕва\rДарья\rНина\rЗоя"_s;
    EXPECT_EQ(Stored(u"tblMain.Name.Lookups"_s), grown);
    EXPECT_EQ(grid.Settings().Value(u"tblMain.Name.Lookups"_s), grown);
}

TEST_F(ListedPatients, KeepWhatWasTypedInPlaceOfAProposal) {
    db.Con().Execute(u"INSERT INTO tblCities (CityName) VALUES ('Ростов')"_s);
    db.Con().Execute(u"INSERT INTO tblCities (CityName) VALUES ('Ростов Великий')"_s);
    db.Con().Execute(u"INSERT INTO tblCities (CityName) VALUES ('Орёл')"_s);
    const struct {
        QString keys, city;
        bool isOpen = false;
    } cases[] = {
        {u"'рж' Tab"_s, u"Ржев"_s},        {u"'р' Tab"_s, u"Клин"_s, true},
        {u"'р' Delete Tab"_s, u"р"_s},     {u"'рос' Tab Delete Enter"_s, u"рос"_s},
        {u"'Ростов' Tab"_s, u"Ростов"_s},  {u"'РОСТОВ В' Tab"_s, u"Ростов Великий"_s},
        {u"'Рос' End Tab"_s, u"Ростов"_s}, {u"'Тверь' Tab"_s, u"Тверь"_s},
        {u"'орел' Tab"_s, u"Орёл"_s},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.keys.toStdString());
        db.Con().Execute(u"UPDATE tblMain SET City = 'Клин'"_s);
        db.Con().Execute(u"DELETE FROM tblCities WHERE CityName IN ('р', 'рос')"_s);
        grid.Refresh();
        user.Click(CellOf(rows, 0, u"ID"_s));
        user.Click(CellOf(rows, 0, u"City"_s));
        user.Keys(each.keys);
        EXPECT_EQ(rows.EditActive(), each.isOpen);
        if (each.isOpen)
            user.Keys(u"Esc Esc Esc"_s);
        EXPECT_TRUE(grid.CommitPending());
        EXPECT_EQ(Value(u"SELECT City FROM tblMain"_s), each.city);
    }
}

// Else the next name is typed behind the town.
TEST_F(ListedPatients, AClickBesideTheListGoesWhereItWasAimed) {
    db.StoreSetting(u"tblMain.Name.Lookups"_s, {});
    db.StoreSetting(u"tblMain.Name.MultipleCheck"_s, {});
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Клин')"_s);
    grid.OpenGrid();
    const Spot name = CellOf(rows, 1, u"Name"_s);
    user.Click(CellOf(rows, 0, u"City"_s));
    user.Type(u"рж"_s);
    ASSERT_NE(QApplication::activePopupWidget(), nullptr);
    user.Click(name);
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    user.Keys(u"'Ия' Up"_s);
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Ржев"_s);
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE ID = 2"_s), u"Ия"_s);
}

TEST_F(ListedPatients, TicksKeepWhatTheListLacks) {
    rows.SetCol(Column(u"Name"_s).ColIndex());
    Press({}, {Qt::Key_F4});
    Press({}, {Qt::Key_Space, Qt::Key_Return});
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain"_s), u"Анна, Ева, Ия"_s);

    const Spot beside = CellOf(rows, 0, u"ID"_s);
    Press({}, {Qt::Key_F4});
    ASSERT_NE(QApplication::activePopupWidget(), nullptr);
    user.Click(beside);
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    EXPECT_EQ(rows.Col(), Column(u"ID"_s).ColIndex());
}

TEST_F(ListedPatients, WarnsOfRepeatedValues) {
    db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('Тверь')"_s);
    EXPECT_TRUE(Type(u"City"_s, u"Торжок"_s));
    EXPECT_EQ(told.boxes.size(), 0);
    EXPECT_TRUE(Type(u"City"_s, u"Тверь"_s));
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes.first().contains(u": ID 2.")) << told.boxes.first().toStdString();
}
