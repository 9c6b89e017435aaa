#include "record/form/frmdetails.h"

#include "db/messagelog.h"
#include "db/records/duplicatevalue.h"
#include "grid/boxes/mybox.h"
#include "grid/patients.h"
#include "grid/table/mygrid.h"
#include "grid/toolbar/gridtoolbar.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "util/values/value.h"

#include <QAction>
#include <QApplication>
#include <QLabel>
#include <QMessageBox>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

using enum frmDetails::Mode;

struct RecordForm : Patients {
    RecordForm() : Patients({}) {
        InstallGridWindows(RecordFormWindows());
        Store(u"EditInForm"_s, u"1"_s);
        Store(u"qdfMain.EditProperties"_s, u"ShowApplyButton|1~EditCaption|Карта (1=1)"_s);
    }
    ~RecordForm() override {
        delete form;
        InstallGridWindows({});
    }

    void Store(const QString& name, const QString& value) { db.StoreSetting(name, value); }
    void OpenGrid(const QString& filters = {}) {
        grid.resize(900, 600);
        grid.show();
        grid.OpenGrid(filters);
        QCoreApplication::processEvents();
    }
    void Open(frmDetails::Mode mode, const QString& filters = {}) {
        OpenGrid(filters);
        form = new frmDetails({grid, grid.MainGrid()}, mode);
        form->Open();
        QCoreApplication::processEvents();
    }
    MyBox* Box(const QString& field) const { return form->findChild<MyBox*>(u"mbx"_s + field); }
    void TypeInto(const QString& field, const QString& text) {
        user.Click(*Box(field)->MainControl());
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(text);
    }
    /// Opens the current record again.
    void Reopen() {
        delete form;
        form = new frmDetails({grid, grid.MainGrid()}, Edit);
        form->Open();
        QCoreApplication::processEvents();
    }
    static void AnswerQuestion(QMessageBox::StandardButton button) {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        ASSERT_TRUE(box);
        EXPECT_EQ(box->text(), u"Сохранить изменения?");
        user.Click(*box->button(button));
    }
    /// Adds a visit to the patient on screen and returns whose it is.
    QString AddVisit() {
        RunProgram({[&] { user.Click(*grid.findChild<QWidget*>(u"cmdSubAdd"_s)); },
                    [&] {
                        form = qobject_cast<frmDetails*>(QApplication::activeModalWidget());
                        ASSERT_TRUE(form);
                        EXPECT_FALSE(Box(u"MainID"_s)->IsEditable());
                        EXPECT_EQ(form->focusWidget(), Box(u"Price"_s)->MainControl());
                        TypeInto(u"Price"_s, u"70"_s);
                        Click(u"cmdOK"_s);
                    }});
        return Ask(u"SELECT MainID FROM tblVisits ORDER BY ID DESC"_s);
    }
    void Click(const QString& button) { user.Click(*form->findChild<QWidget*>(button)); }
    bool IsOpen() const { return form && form->IsLoaded(); }
    QString Ask(const QString& sql) { return Values::ToText(db.Con().QueryValue(sql)); }
    QString Patient(int id) {
        return Ask(u"SELECT Name & '|' & City FROM tblMain WHERE ID = %1"_s.arg(id));
    }

    MessageLog told;
    MyGrid grid;
    QPointer<frmDetails> form;
};

}  // namespace

TEST_F(RecordForm, ChangesNothingThatNobodyTouched) {
    db.Con().Execute(
        u"UPDATE tblMain SET Born = #1990-03-05 10:15:00#, Name = Null, City = 'Тверь'"_s);
    Store(u"qdfMain.Born.Format"_s, u"dd.MM.yyyy"_s);
    Store(u"qdfMain.City.Lookups"_s, u"Ржев\rСтарица"_s);
    Store(u"qdfMain.City.MultipleCheck"_s, u"1"_s);
    db.Con().File().Run(
        "CREATE TRIGGER Keep BEFORE UPDATE ON tblMain BEGIN SELECT RAISE(ABORT, 'no'); END");
    Open(Edit);
    user.Keys(u"Tab Tab Tab Tab"_s);
    Click(u"cmdOK"_s);
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(told.errors + told.boxes, QStringList());
}

TEST_F(RecordForm, WritesOneRecordAndKeepsAColleaguesChange) {
    Open(Edit);
    TypeInto(u"Name"_s, u"Ия"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = 'Тверь' WHERE ID = 1"_s);
    grid.MoveLast();
    Click(u"cmdOK"_s);
    EXPECT_EQ(Patient(1) + Patient(3), u"Ия|ТверьБорис|Ржев");
    grid.MoveFirst();
    EXPECT_EQ(grid.MainGrid().FindColumn(u"Name"_s)->Text(), u"Ия");
}

TEST_F(RecordForm, TellsWhatAColleagueEnteredBeforeReplacingIt) {
    Open(Edit);
    TypeInto(u"City"_s, u"Ржев, пенициллины"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = 'йод' WHERE ID = 1"_s);
    Click(u"cmdOK"_s);
    EXPECT_TRUE(IsOpen());
    EXPECT_TRUE(told.boxes.join(u'|').contains(u"йод"));
    EXPECT_EQ(Patient(1), u"Вера|йод");
    TypeInto(u"City"_s, u"йод, пенициллины"_s);
    Click(u"cmdOK"_s);
    EXPECT_EQ(Patient(1), u"Вера|йод, пенициллины");
    // He may also insist on what stood there at first.
    Reopen();
    TypeInto(u"City"_s, u"пыльца"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = 'новокаин' WHERE ID = 1"_s);
    Click(u"cmdOK"_s);
    TypeInto(u"City"_s, u"йод, пенициллины"_s);
    Click(u"cmdOK"_s);
    EXPECT_EQ(Patient(1), u"Вера|йод, пенициллины");
}

// Else one letter replaces a surname, or the telephone number does.
TEST_F(RecordForm, TypingGoesOnInTheCellThatWasDoubleClicked) {
    Store(u"qdfMain.EditProperties"_s,
          u"Group1Caption|Карта~Group2Caption|Дом~Group2Fields|City,Born"_s);
    const struct {
        QString field, lookups, typed, stored;
    } cases[] = {
        {u"City"_s, {}, u" 2"_s, u"Вера|Ржев 2"_s},
        {u"City"_s, u"Ржев\rТверь"_s, u"Тверь"_s, u"Вера|Тверь"_s},
        {u"Name"_s, {}, u"ника"_s, u"Вераника|Тверь"_s},
        {u"ID"_s, {}, u" Ия"_s, u"Вераника Ия|Тверь"_s},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.field.toStdString());
        Store(u"qdfMain.City.Lookups"_s, each.lookups);
        OpenGrid();
        RunProgram({[&] { user.DoubleClick(CellOf(grid.MainGrid(), 0, each.field)); },
                    [&] {
                        form = qobject_cast<frmDetails*>(QApplication::activeModalWidget());
                        ASSERT_TRUE(form);
                        user.Type(each.typed);
                        Click(u"cmdOK"_s);
                    }});
        EXPECT_EQ(Patient(1), each.stored);
    }
}

TEST_F(RecordForm, TheKeyOfAddOpensANewCardAfterAQuestion) {
    const auto openGrid = [&](bool enabled) {
        const ToolbarText buttons{{.key = u"Add"_s, .enabled = enabled, .hotKey = u"F9"_s},
                                  {.key = u"Edit"_s}};
        EXPECT_TRUE(SaveToolbarString(db.UserID(), u"qdfMain"_s, ToolbarToText(buttons), 0));
        OpenGrid();
    };
    const auto card = [&](bool isNew) {
        form = qobject_cast<frmDetails*>(QApplication::activeModalWidget());
        ASSERT_TRUE(form);
        EXPECT_EQ(form->AddNewMode(), isNew);
    };
    const auto open = [&] { user.DoubleClick(CellOf(grid.MainGrid(), 0, u"Name"_s)); };
    const auto pressKey = [&](bool inNew, const QString& typed) {
        card(inNew);
        if (!typed.isEmpty())
            TypeInto(u"Name"_s, typed);
        user.Press(Qt::Key_F9);
    };
    openGrid(true);
    RunProgram({open, [&] { pressKey(false, u"Ия"_s); }, [&] { AnswerQuestion(QMessageBox::Yes); },
                [&] { pressKey(true, {}); }, [&] { pressKey(true, u"Ева"_s); },
                [&] { AnswerQuestion(QMessageBox::Cancel); }, [&] { Click(u"cmdOK"_s); }});
    EXPECT_EQ(Patient(1) + Patient(4) + Patient(5), u"Ия|РжевЕва|");

    openGrid(false);
    RunProgram({open, [&] { pressKey(false, {}); },
                [&] {
                    card(false);
                    Click(u"cmdCancel"_s);
                }});
    EXPECT_TRUE(told.statuses.join(u'|').contains(u"нельзя"));
}

TEST_F(RecordForm, GetsWhatWasTypedBeforeItWasThere) {
    OpenGrid();
    RunProgram({[&] { user.Click(CellOf(grid.MainGrid(), 0, u"Name"_s)); },
                [&] {
                    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_I, Qt::Key_A})
                        User::Types(*grid.window(), key);
                },
                [&] {
                    form = qobject_cast<frmDetails*>(QApplication::activeModalWidget());
                    ASSERT_TRUE(form);
                    Click(u"cmdOK"_s);
                }});
    EXPECT_EQ(Patient(1), u"Вераia|Ржев"_s);
}

TEST_F(RecordForm, ChangesANewRecordThatAFilterHides) {
    Open(Add, u"|-1|И||City|=|Ржев|"_s);
    Click(u"cmdApply"_s);
    EXPECT_TRUE(form->AddNewMode()) << "there was nothing to write";
    TypeInto(u"Name"_s, u"Ия"_s);
    Click(u"cmdApply"_s);
    TypeInto(u"City"_s, u"Тверь"_s);
    Click(u"cmdApply"_s);
    EXPECT_EQ(Patient(4) + Patient(1), u"Ия|ТверьВера|Ржев");
    EXPECT_EQ(Ask(u"SELECT COUNT(*) FROM tblMain"_s), u"4");
}

TEST_F(RecordForm, TakesARunningNumberAnewThatAColleagueHasUsed) {
    Store(u"tblVisits.MainID.DefaultValue"_s, u"Максимальное плюс один"_s);
    grid.SetDbTable(u"tblVisits"_s);
    Open(Add);
    EXPECT_EQ(Box(u"MainID"_s)->Value().toInt(), 3);
    db.Con().Execute(u"CREATE UNIQUE INDEX Number ON tblVisits (ID, MainID)"_s);
    db.Con().Execute(u"INSERT INTO tblVisits (MainID) VALUES (3)"_s);
    Click(u"cmdOK"_s);
    EXPECT_EQ(Ask(u"SELECT MAX(MainID) FROM tblVisits"_s), u"4");
    EXPECT_TRUE(told.statuses.join(u' ').contains(u"MainID: 4 (вместо 3)"));
}

// The patient's key has no box of its own here.
TEST_F(RecordForm, AsksByNameBeforeAFormulaUndoesAChoiceAndEnterKeepsIt) {
    db.Con().Execute(
        u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblMain.Name AS MainNameCalc "
        u"FROM tblVisits LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s);
    db.Con().Execute(u"UPDATE tblVisits SET Price = MainID"_s);
    Store(u"qdfVisits.MainNameCalc.OtherTableFieldInput"_s, u"1"_s);
    Store(u"qdfVisits.MainNameCalc.Caption"_s, u"Пациент"_s);
    Store(u"qdfVisits.MainID.DefaultValue"_s,
          u"FORMULA: SELECT MAX(ID) FROM tblMain WHERE ID = <Price>"_s);
    Store(u"qdfVisits.EditProperties"_s, u"Group1Caption|Визит~Group1Fields|MainNameCalc Price"_s);
    grid.SetDbTable(u"qdfVisits"_s);
    Open(Edit);
    TypeInto(u"MainNameCalc"_s, u"Борис"_s);
    RunProgram({[&] { Click(u"cmdOK"_s); },
                [&] {
                    auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
                    ASSERT_TRUE(box);
                    EXPECT_TRUE(box->text().contains(u"\"Пациент\" (Борис) на Вера?"_s))
                        << box->text().toStdString();
                    user.Press(Qt::Key_Return);
                }});
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(Ask(u"SELECT MainID FROM tblVisits WHERE ID = 1"_s), u"3");
}

TEST_F(RecordForm, OffersAStoredNumberThatFollowsFromOtherBoxes) {
    Store(u"tblVisits.Price.DefaultValue"_s, u"FORMULA: [MainID] * 100"_s);
    grid.SetDbTable(u"tblVisits"_s);
    Open(Edit);
    TypeInto(u"MainID"_s, u"2"_s);
    RunProgram({[&] { Click(u"cmdOK"_s); },
                [&] {
                    ASSERT_TRUE(qobject_cast<QMessageBox*>(QApplication::activeModalWidget()));
                    user.Press(Qt::Key_Return);
                }});
    EXPECT_EQ(Ask(u"SELECT Price FROM tblVisits WHERE ID = 1"_s), u"200");
}

TEST_F(RecordForm, KeepsWhatWasTypedWhenTheRecordIsGone) {
    Open(Edit);
    TypeInto(u"Name"_s, u"Ия"_s);
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    Click(u"cmdOK"_s);
    ASSERT_TRUE(IsOpen());
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(Box(u"Name"_s)->Value(), u"Ия"_s);
}

TEST_F(RecordForm, RefusesADateThatDoesNotExist) {
    Open(Add);
    TypeInto(u"Born"_s, u"31.02.1990"_s);
    Click(u"cmdOK"_s);
    ASSERT_TRUE(IsOpen());
    EXPECT_TRUE(form->findChild<QLabel*>(u"lblProblem"_s)->text().contains(u"31.02.1990"));
    EXPECT_EQ(Box(u"Born"_s)->Value(), u"31.02.1990"_s);
    EXPECT_EQ(Ask(u"SELECT COUNT(*) FROM tblMain"_s), u"3");
    // What was typed ahead for the next record.
    RunProgram({[&] {
                    User::Clicks(*form->findChild<QWidget*>(u"cmdOK"_s));
                    User::Types(*form, Qt::Key_7);
                },
                [&] { EXPECT_EQ(Values::ToText(Box(u"Born"_s)->Value()), u"31.02.1990"); }});
}

TEST_F(RecordForm, AsksForRequiredBoxesUnlessARuleHidesThem) {
    Store(u"qdfMain.EditProperties"_s,
          u"Group1Caption|Карта~Group2Caption|Адрес~Group2Fields|City"_s);
    Store(u"qdfMain.City.Required"_s, u"1"_s);
    Store(u"qdfMain.ConditionalVisibility"_s, u"Paid|=|Да|Name"_s);
    Open(Add);
    TypeInto(u"Name"_s, u"Ия"_s);
    EXPECT_FALSE(form->Save());
    EXPECT_EQ(told.boxes, QStringList(u"Заполните обязательное поле 'City' !"_s));
    EXPECT_TRUE(Box(u"City"_s)->isVisible());

    Box(u"Paid"_s)->SetValue(true);
    EXPECT_TRUE(Box(u"City"_s)->isHidden());
    EXPECT_TRUE(form->Save());
    EXPECT_EQ(Ask(u"SELECT Name FROM tblMain WHERE Paid"_s), u"Ия");
}

TEST_F(RecordForm, ShowsNoHiddenFieldAndSavesNothingForAGuest) {
    Store(u"qdfMain.EditProperties"_s, u"ShowHiddenFields|1"_s);
    db.SetUser({.id = 7, .role = u"Гость"_s});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}});
    Open(Edit);
    EXPECT_EQ(Box(u"City"_s), nullptr);
    EXPECT_FALSE(Box(u"Name"_s)->IsEditable());
    Box(u"Name"_s)->SetValue(u"Ия"_s);
    EXPECT_FALSE(form->Save());
    EXPECT_EQ(Patient(1), u"Вера|Ржев");
}

TEST_F(RecordForm, SavesTheLastPickAndForgetsItOnAMove) {
    Store(u"qdfMain.EditProperties"_s, u"Group1Caption|Карта~Group1Fields|Name"_s);
    Open(Edit);
    form->SetForeignKey(u"City"_s, u"Тверь"_s);
    form->SetForeignKey(u"City"_s, u"Торжок"_s);
    EXPECT_TRUE(form->Save());
    form->SetForeignKey(u"City"_s, u"Тверь"_s);
    RunProgram({[&] { form->findChild<QAction*>(u"MoveNext"_s)->trigger(); },
                [&] { AnswerQuestion(QMessageBox::No); }});
    TypeInto(u"Name"_s, u"Ия"_s);
    EXPECT_TRUE(form->Save());
    EXPECT_EQ(Patient(1) + Patient(2), u"Вера|ТоржокИя|Старица");
}

TEST_F(RecordForm, SkipsNobodyWhenASaveMovesItsRecordInTheList) {
    Store(u"1.qdfMain.GridSort"_s, u"Name"_s);
    Open(Edit);
    TypeInto(u"Name"_s, u"Яна"_s);
    RunProgram({[&] { form->findChild<QAction*>(u"MoveNext"_s)->trigger(); },
                [&] { AnswerQuestion(QMessageBox::Yes); }});
    EXPECT_EQ(Patient(2), u"Яна|Старица");
    EXPECT_EQ(Values::ToText(Box(u"Name"_s)->Value()), u"Борис");
}

TEST_F(RecordForm, StaysWithItsPatientWhenTheNextCannotBeRead) {
    Open(Edit);
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    Connection colleague;
    colleague.Open(path);
    colleague.File().Run("BEGIN EXCLUSIVE");
    form->findChild<QAction*>(u"MoveNext"_s)->trigger();
    EXPECT_EQ(Values::ToText(Box(u"Name"_s)->Value()), u"Вера");
    EXPECT_EQ(Values::ToText(grid.MainGrid().FindColumn(u"ID"_s)->Value()), u"1");
}

// Behind the old price of 30, the new one would be 3070.
TEST_F(RecordForm, TypingInTheNextRecordReplacesItsNumberDateOrNameButNotItsText) {
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Day DATETIME"_s);
    db.Con().Execute(u"UPDATE tblVisits SET Notes = 'осмотр', Day = #2024-05-06#"_s);
    db.Con().Execute(
        u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblMain.Name AS MainNameCalc "
        u"FROM tblVisits LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s);
    Store(u"qdfVisits.MainNameCalc.OtherTableFieldInput"_s, u"1"_s);
    Store(u"qdfVisits.EditProperties"_s,
          u"Group1Caption|Визит~Group2Caption|Ещё~Group2Fields|Day,Notes"_s);
    grid.SetDbTable(u"qdfVisits"_s);
    OpenGrid();
    for (const auto& [field, typed] : {std::pair(u"Price"_s, u"70"_s),
                                       {u"MainNameCalc"_s, u"Борис"_s},
                                       {u"Day"_s, u"1.2.2025"_s},
                                       {u"Notes"_s, u" 2"_s}}) {
        grid.MoveFirst();
        form = new frmDetails({grid, grid.MainGrid(), field}, Edit);
        form->Open();
        form->findChild<QAction*>(u"MoveNext"_s)->trigger();
        user.Type(typed);
        Click(u"cmdOK"_s);
    }
    EXPECT_EQ(Ask(u"SELECT Price & ' ' & MainID & ' ' & Day & ' ' & Notes FROM tblVisits "
                  u"WHERE ID = 2"_s),
              u"70 3 01.02.2025 осмотр 2");
}

TEST_F(RecordForm, FindsTheOtherRecordWithAUniqueValue) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Who ON tblMain (Name, City)"_s);
    Open(Edit);
    const auto find = [&] { return FindDuplicateValue(form->View(), {u"Name"_s}, form->Key()); };
    EXPECT_FALSE(find()) << "the record itself";
    TypeInto(u"Name"_s, u"Анна"_s);
    EXPECT_FALSE(find()) << "another city";
    TypeInto(u"Name"_s, u"Борис"_s);
    ASSERT_TRUE(find());
    EXPECT_EQ(find()->key.toInt(), 3);
    EXPECT_TRUE(find()->message.contains(u"Борис Ржев")) << find()->message.toStdString();
}

TEST_F(RecordForm, OpensByEnterWhereverTheMouseIs) {
    OpenGrid();
    grid.MainGrid().setFocus();
    RunProgram({[&] { user.Keys(u"Down Enter"_s); },
                [&] {
                    form = qobject_cast<frmDetails*>(QApplication::activeModalWidget());
                    ASSERT_TRUE(form);
                    EXPECT_EQ(Box(u"Name"_s)->Value(),
                              grid.MainGrid().FindColumn(u"Name"_s)->Value());
                    Click(u"cmdCancel"_s);
                }});
}

TEST_F(RecordForm, AddsToASubTableAndOpensItsRowByADoubleClick) {
    Store(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    OpenGrid();
    grid.MoveLast();
    const auto enterPrice = [&](const QString& price) {
        form = qobject_cast<frmDetails*>(QApplication::activeModalWidget());
        ASSERT_TRUE(form);
        user.Type(price);
        Click(u"cmdOK"_s);
    };
    RunProgram({[&] { user.Click(*grid.findChild<QWidget*>(u"cmdSubAdd"_s)); },
                [&] { enterPrice(u"70"_s); },
                [&] { user.DoubleClick(CellOf(*grid.GetCurrentSubGrid(), 0, u"Price"_s)); },
                [&] { enterPrice(u"80"_s); }});
    EXPECT_EQ(Ask(u"SELECT SUM(Price) FROM tblVisits WHERE MainID = 3"_s), u"80");
}

TEST_F(RecordForm, AsksBeforeItDropsWhatWasTyped) {
    Store(u"qdfMain.EditProperties"_s, u"CancelByEscape|1"_s);
    Store(u"qdfMain.City.DefaultValue"_s, u"Ржев"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = Null"_s);
    OpenGrid();
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"Esc", [] { user.Press(Qt::Key_Escape); }},
        {"close box", [this] { user.ClicksCloseBox(*form); }},
        {"next record", [this] { form->findChild<QAction*>(u"MoveNext"_s)->trigger(); }}};
    const struct {
        QMessageBox::StandardButton button;
        bool leaves;
        QString stored;
    } answers[] = {{QMessageBox::Cancel, false, u"Вера|"_s},
                   {QMessageBox::No, true, u"Вера|"_s},
                   {QMessageBox::Yes, true, u"Ия|"_s}};
    const auto isLeft = [this] { return !IsOpen() || form->Key() != 1; };
    for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(name);
        db.Con().Execute(u"UPDATE tblMain SET Name = 'Вера' WHERE ID = 1"_s);
        grid.MoveFirst();
        Reopen();
        // Defaults are for new records.
        user.Click(*Box(u"City"_s)->MainControl());
        EXPECT_EQ(Box(u"City"_s)->Value(), QString());
        leave();
        EXPECT_TRUE(isLeft());
        for (const auto& answer : answers) {
            grid.MoveFirst();
            Reopen();
            TypeInto(u"Name"_s, u"Ия"_s);
            RunProgram({leave, [&] { AnswerQuestion(answer.button); }});
            EXPECT_EQ(isLeft(), answer.leaves);
            EXPECT_EQ(Patient(1), answer.stored);
        }
    }
    Reopen();
    TypeInto(u"Name"_s, u"Ян"_s);
    Click(u"cmdCancel"_s);
    EXPECT_FALSE(IsOpen());
}

TEST_F(RecordForm, TheNextVisitBelongsToThePatientWhoWasJustSaved) {
    Store(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    Open(Add, u"|-1|И||City|=|Ржев|"_s);
    TypeInto(u"Name"_s, u"Ия"_s);
    TypeInto(u"City"_s, u"Тверь"_s);
    Click(u"cmdOK"_s);
    EXPECT_EQ(AddVisit(), u"4");

    grid.MoveLast();
    ASSERT_TRUE(grid.GoToRecord(u"3"_s));
    Reopen();
    TypeInto(u"City"_s, u"Старица"_s);
    Click(u"cmdOK"_s);
    EXPECT_EQ(AddVisit(), u"3");
    EXPECT_EQ(grid.RecordCount(), 3);
    const auto* count = grid.findChild<QLabel*>(u"txtTotalCount"_s);
    EXPECT_TRUE(count->text().contains(u"не подходит под фильтр"_s)) << count->text().toStdString();
    grid.MoveFirst();
    EXPECT_FALSE(count->text().contains(u"не подходит под фильтр"_s));
    grid.Refresh();
    EXPECT_EQ(grid.RecordCount(), 1);
}

TEST_F(RecordForm, OpensForASubTableWhoseViewTakesNoTyping) {
    db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT DISTINCT * FROM tblVisits"_s);
    Store(u"EditInForm"_s, u"0"_s);
    Store(u"qdfMain.SubTables"_s, u"qdfVisits|Один-ко-многим|MainID|=|ID||0"_s);
    OpenGrid();
    ASSERT_FALSE(grid.GetCurrentSubGrid()->DataSource()->Updatable());
    grid.MoveLast();
    EXPECT_EQ(AddVisit(), u"3");
}
