#include "app/builtinwindows.h"
#include "app/programpatience.h"
#include "app/tabs.h"
#include "db/serverpractice.h"
#include "db/settings/trigger.h"
#include "db/users/rights.h"
#include "grid/boxes/mybox.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "postgres/faultyline.h"
#include "postgres/postgrestexts.h"
#include "record/form/frmdetails.h"
#include "seeds.h"
#include "shell.h"
#include "sql/filters/filterrows.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/values/value.h"

#include <QPushButton>
#include <QThread>

#include <functional>
#include <map>
#include <random>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

/// The main window on a server, with history, totals, two sub-tables and a trigger.
struct WorkOnServer : Shell, ServerPractice {
    struct TickingHost : ProgramHost {
        std::optional<Checked> ChooseChecked(const ChecklistChoice&) override {
            return Checked{.items = {0}};
        }
    };

    WorkOnServer() {
        Host::Install(&ticking);
        InstallGridWindows(BuiltInGridWindows());
        db.SetUser({.id = 1, .role = CDb::administratorRole.toString()});
        db.SetMultiuserOn(true);
        db.SetUpdatesHistoryOn(true);
        Set(u"qdfMain.SubTables"_s,
            u"tblVisits|Один-ко-многим|MainID|=|ID||0\rtblDrugs|Многие-ко-многим|ID|=|ID||0"_s);
        Set(u"qdfMain.Totals"_s, u"NameCalc|Сумма"_s);
        Set(u"tblVisits.Triggers"_s,
            TriggersToText({{.sql = u"UPDATE tblMain SET Spent = (SELECT SUM(Price) FROM tblVisits "
                                    u"WHERE MainID = <MainID>) WHERE ID = <MainID>"_s}}));
        told.answer = true;
        MainWindow().Open();
        MainWindow().resize(1100, 700);
        RefreshTabs();
        Table().OpenGrid();
        QCoreApplication::processEvents();
    }
    ~WorkOnServer() override {
        UnloadFormsExcept({u"frmMain"_s});
        Table().CloseGrid();
        InstallGridWindows({});
        db.SetUpdatesHistoryOn(false);
    }

    static MyGrid& Table() { return *GetTabGrid(0); }
    static GridControl& Rows() { return Table().MainGrid(); }
    static GridControl& Below() { return *Table().GetCurrentSubGrid(); }
    static GridColumn& Column(const QString& field) { return *Rows().FindColumn(field); }
    static void TypeInto(GridControl& grid, int row, const QString& field, const QString& text) {
        user.Click(CellOf(grid, row, field));
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(text);
    }
    /// Returns the values of all rows, separated by blanks.
    QString Ask(const QString& sql) {
        Recordset rows;
        QStringList values;
        for (rows.Open(sql, db.Con()); !rows.Eof(); rows.MoveNext())
            for (int i = 0; i < rows.FieldCount(); ++i)
                values += Values::ToText(rows.Fields(i).Value());
        return values.join(u' ');
    }

    TickingHost ticking;
};

/// Work on a line that can fail.
struct WorkOnABadLine : WorkOnServer {
    WorkOnABadLine() { SignIn(PostgresTexts()); }

    void SignIn(const ServerTexts& texts) {
        Table().CloseGrid();
        db.Con().OpenServer(
            database.ConnectionString().replace(PostgresDatabase::Server(), line.Server()),
            PostgresDatabase::Password(), texts);
        Table().OpenGrid();
    }
    /// Does something whose answer gets lost.
    void InVain(const std::function<void()>& work) {
        line.SetUnplugged(true);
        line.FailNext(FaultyLine::CutAfter);
        work();
        line.SetUnplugged(false);
        QThread::msleep(300);
    }

    FaultyLine line;
};

/// A day on a line that fails at one commit of every action, in front of a user who presses Esc at
/// what takes long, and OK or F5 after each error.
struct RandomDay : WorkOnABadLine, testing::WithParamInterface<unsigned> {
    struct Impatience : ProgramPatience {
        Impatience() { Install(this); }
        bool IsLost(std::chrono::milliseconds running) override {
            if (running > std::chrono::milliseconds(100))
                User::Types(MainWindow(), Qt::Key_Escape);
            ProgramPatience::IsLost(running + std::chrono::seconds(2));
            return running > std::chrono::milliseconds(400);
        }
    };

    RandomDay() {
        for (const QString& name : {u"Иванов"_s, u"Петров"_s, u"Сидоров"_s})
            expected[name] = 1;
    }

    int Random(int below) { return int(random() % unsigned(below)); }
    QString GoToSomebody() {
        const QString name = std::next(expected.begin(), Random(int(expected.size())))->first;
        user.Press(Qt::Key_F5);
        EXPECT_TRUE(
            Table().GoToRecord(Ask(u"SELECT MIN(ID) FROM tblMain WHERE Name = '%1'"_s.arg(name))));
        return name;
    }
    void Rename(const QString& from, const QString& to) {
        if (--expected[from] == 0)
            expected.erase(from);
        expected[to] = 1;
    }

    /// The line recovers while the user reads the message.
    void ReadMessage() {
        if (isUnplugged)
            QThread::msleep(300);
        line.SetUnplugged(isUnplugged = false);
    }
    void SaveRow() {
        for (int tries = 0; tries < 5 && Table().HasPendingEdit(); ++tries) {
            if (Random(2) == 0)
                user.Press(Qt::Key_F5);
            else
                std::ignore = Table().CommitPending();
            ReadMessage();
        }
        EXPECT_FALSE(Table().HasPendingEdit())
            << qPrintable((told.boxes + told.errors).join(u'\n'));
    }
    void SaveCard(frmDetails::Mode mode, const QString& name) {
        const QPointer form = new frmDetails({Table(), Rows()}, mode);
        form->Open();
        QCoreApplication::processEvents();
        user.Click(*form->findChild<MyBox*>(u"mbxName"_s)->MainControl());
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(name);
        for (int tries = 0; tries < 5 && form && form->IsLoaded(); ++tries) {
            user.Click(*form->findChild<QWidget*>(u"cmdOK"_s));
            ReadMessage();
        }
        EXPECT_FALSE(form && form->IsLoaded());
        delete form;
    }
    /// Repeats a command until it works, or until the program says that it has worked before.
    void Repeat(const QString& command) {
        for (int tries = 0; tries < 5; ++tries) {
            told.boxes.clear();
            told.errors.clear();
            RunToolbarButton(Table(), command);
            ReadMessage();
            const QString said = (told.boxes + told.errors).join(u' ');
            if (said.isEmpty() || said.contains(u"предыдущие изменения сохранены"))
                return;
        }
    }

    void Do(int action) {
        const QString name = u"Пациент %1"_s.arg(++names);
        const QString known = action % 2 == 1 || action == 4 ? GoToSomebody() : QString();
        const int fault = 1 + Random(5);
        line.SetUnplugged(isUnplugged = Random(4) == 0);
        line.FailNext(FaultyLine::Fault(fault));
        diary += u"action %1, fault %2, unplugged %3, %4, %5"_s.arg(action)
                     .arg(fault)
                     .arg(isUnplugged)
                     .arg(known, name);
        switch (action) {
            case 0:
                TypeInto(Rows(), Table().RecordCount(), u"Name"_s, name);
                SaveRow();
                ++expected[name];
                break;
            case 1:
                TypeInto(Rows(), Table().AbsolutePozition() - 1, u"Name"_s, name);
                SaveRow();
                Rename(known, name);
                break;
            case 2:
                SaveCard(frmDetails::Mode::Add, name);
                ++expected[name];
                break;
            case 3:
                SaveCard(frmDetails::Mode::Edit, name);
                Rename(known, name);
                break;
            case 4:
                Repeat(u"Duplicate"_s);
                ++expected[known];
                break;
            default:
                Repeat(u"Delete"_s);
                if (--expected[known] == 0)
                    expected.erase(known);
        }
    }

    bool isUnplugged = false;
    Impatience impatience;
    std::mt19937 random{GetParam()};
    std::map<QString, int> expected;
    int names = 0;
    QStringList diary;
};

}  // namespace

TEST_F(WorkOnServer, ACellIsSavedWithItsHistoryAndTheTotalsFollow) {
    EXPECT_EQ(Column(u"NameCalc"_s).FooterText(), u"19");
    TypeInto(Rows(), 1, u"Name"_s, u"О'Нил & сын"_s);
    user.Press(Qt::Key_Down);
    EXPECT_EQ(Ask(u"SELECT Name FROM tblMain ORDER BY ID"_s), u"Иванов О'Нил & сын Сидоров");
    EXPECT_EQ(Ask(u"SELECT KeyFieldID, OldValue, NewValue FROM tblUpdatesHistory"_s),
              u"2 Петров О'Нил & сын");
    QCoreApplication::processEvents();
    EXPECT_EQ(Column(u"NameCalc"_s).FooterText(), u"24");

    Table().MoveFirst();
    Table().SubTablesBelow().Select(u"tblDrugs"_s);
    EXPECT_EQ(Below().FindColumn(u"Drug"_s)->Text(), u"Йод");
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}

TEST_F(WorkOnServer, ANewPatientGetsAVisitAndGoesWithIt) {
    TypeInto(Rows(), 3, u"Name"_s, u"Ёлкина\tРжев\t05.03.1990"_s);
    ASSERT_TRUE(Table().CommitPending());
    ASSERT_TRUE(Table().GoToRecord(u"4"_s));
    user.Click(*Below().parent()->findChild<QPushButton*>(u"cmdSubAdd"_s));
    user.Type(u"1500,5"_s);
    ASSERT_TRUE(Table().CommitPending());
    EXPECT_EQ(Ask(u"SELECT Name, City, Born, Paid, Spent FROM tblMain WHERE ID = 4"_s),
              u"Ёлкина Ржев 05.03.1990 False 1500,5");
    EXPECT_EQ(Ask(u"SELECT MainID FROM tblVisits ORDER BY ID"_s), u"1 2 3 4");

    RunToolbarButton(Table(), u"Delete"_s);
    EXPECT_EQ(Ask(u"SELECT ID FROM tblMain ORDER BY ID"_s), u"1 2 3");
    EXPECT_EQ(Ask(u"SELECT MainID FROM tblVisits ORDER BY ID"_s), u"1 2 3");
    EXPECT_EQ(Table().RecordCount(), 3);
    EXPECT_EQ(told.errors, QStringList());
}

TEST_F(WorkOnServer, AFilterShowsNoMoreThanTheRulesLeave) {
    const auto filter = [](const QString& field, const QString& value) {
        Table().OpenGrid(FilterRow{.field = field, .op = u"="_s, .value = value}.ToText());
        return Table().RecordCount();
    };
    EXPECT_EQ(filter(u"City"_s, u"тверь"_s), 2);
    EXPECT_EQ(filter(u"Paid"_s, u"Да"_s), 1);

    Set(u"2.FieldsPermissions"_s, u"tblMain|Born|NO"_s);
    Set(u"2.RecordsPermissions"_s, u"tblMain|Paid|=|Да|NO\rtblMain|Name|=|Сидоров|RO"_s);
    Table().CloseGrid();
    db.SetUser({.id = 2, .role = CDb::userRole.toString()});
    LoadPermissions();
    EXPECT_EQ(filter(u"City"_s, u"Тверь"_s), 1);
    EXPECT_FALSE(Column(u"Born"_s).Visible());
    EXPECT_EQ(Column(u"NameCalc"_s).FooterText(), u"7");
    TypeInto(Rows(), 0, u"Name"_s, u"Чужой"_s);
    Table().CommitPending();
    ASSERT_EQ(filter(u"City"_s, u"Клин"_s), 1);
    TypeInto(Rows(), 0, u"Name"_s, u"Свой"_s);
    EXPECT_TRUE(Table().CommitPending());
    EXPECT_EQ(Ask(u"SELECT Name FROM tblMain ORDER BY ID"_s), u"Иванов Свой Сидоров");
}

TEST_F(WorkOnServer, ALineThatBreaksInTheMiddleOfASaveLosesNothing) {
    // The line breaks once, when the row has been written and its history is to follow.
    db.Con().ExecuteAsWritten(
        uR"(
        CREATE SEQUENCE saves;
        CREATE FUNCTION cut() RETURNS trigger LANGUAGE plpgsql AS 'BEGIN
            PERFORM pg_terminate_backend(pg_backend_pid()) WHERE nextval(''saves'') = 1;
            RETURN NEW;
        END';
        CREATE TRIGGER cut BEFORE INSERT ON "tblUpdatesHistory" FOR EACH ROW
            EXECUTE FUNCTION cut())"_s);
    TypeInto(Rows(), 0, u"City"_s, u"Ржев"_s);
    user.Press(Qt::Key_Down);

    const QStringList said = told.boxes + told.errors;
    ASSERT_EQ(said.size(), 1);
    EXPECT_TRUE(said[0].contains(u"Связь с сервером потеряна")) << qPrintable(said[0]);
    EXPECT_EQ((said + told.statuses).filter(u"успешно"_s), QStringList());
    EXPECT_EQ(Ask(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Тверь");
    EXPECT_TRUE(Table().HasPendingEdit());
    EXPECT_EQ(Column(u"City"_s).Text(), u"Ржев");

    EXPECT_TRUE(Table().CommitPending());
    EXPECT_EQ(Ask(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Ржев");
    EXPECT_EQ(Ask(u"SELECT OldValue, NewValue FROM tblUpdatesHistory"_s), u"Тверь Ржев");
}

TEST_F(WorkOnServer, WhoStopsARefreshKeepsTheViewAndItsSettings) {
    struct Impatience : Patience {
        Impatience() { Install(this); }
        bool IsOver(std::chrono::milliseconds running) override { return running.count() > 400; }
        void StatementEnded() override {}
    };
    Connection colleague;
    static_cast<const PostgresDatabase&>(database).Open(colleague);
    {
        const Transaction transaction(colleague);
        // The next connection reads the views anew, and has to wait for their texts.
        colleague.ExecuteAsWritten(
            u"SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE pid <> pg_backend_pid()"_s);
        colleague.ExecuteAsWritten(u"LOCK TABLE pg_description IN ACCESS EXCLUSIVE MODE"_s);
        const Impatience impatience;
        RunToolbarButton(Table(), u"Refresh"_s);
        RunToolbarButton(Table(), u"Refresh"_s);
        EXPECT_EQ(Table().DbTable(), u"qdfMain");
        colleague.ExecuteAsWritten(u"LOCK TABLE \"tblSettings\" IN ACCESS EXCLUSIVE MODE"_s);
        Table().OpenGrid();
    }
    RunToolbarButton(Table(), u"Refresh"_s);
    EXPECT_EQ(Column(u"NameCalc"_s).FooterText(), u"19") << "its settings were not read";
}

TEST_F(WorkOnABadLine, WhoHasSeenTheLostCopyAfterF5MayCopyAgain) {
    const auto copyInVain = [&] { InVain([] { RunToolbarButton(Table(), u"Duplicate"_s); }); };
    copyInVain();
    RunToolbarButton(Table(), u"Duplicate"_s);
    EXPECT_EQ(Ask(u"SELECT COUNT(*) FROM tblMain"_s), u"4") << "it may be the same copy again";

    copyInVain();
    user.Press(Qt::Key_F5);
    RunToolbarButton(Table(), u"Duplicate"_s);
    EXPECT_EQ(Ask(u"SELECT COUNT(*) FROM tblMain"_s), u"6");
}

TEST_F(WorkOnABadLine, WhatIsTypedBackAfterALostAnswerIsTakenBack) {
    const auto saveRow = [] { std::ignore = Table().CommitPending(); };
    TypeInto(Rows(), 0, u"Name"_s, u"Петров"_s);
    InVain(saveRow);
    TypeInto(Rows(), 0, u"Name"_s, u"Иванов"_s);
    saveRow();
    EXPECT_EQ(Ask(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Иванов");

    TypeInto(Rows(), 3, u"Name"_s, u"Белов"_s);
    InVain(saveRow);
    TypeInto(Rows(), 3, u"Name"_s, u"Белова"_s);
    saveRow();
    saveRow();
    EXPECT_EQ(Ask(u"SELECT Name FROM tblMain WHERE ID > 3"_s), u"Белова") << "a corrected new row";

    const QPointer form = new frmDetails({Table(), Rows()}, frmDetails::Mode::Edit);
    form->Open();
    const auto saveCard = [&](const QString& name) {
        user.Click(*form->findChild<MyBox*>(u"mbxName"_s)->MainControl());
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(name);
        user.Click(*form->findChild<QWidget*>(u"cmdOK"_s));
    };
    InVain([&] { saveCard(u"Петров"_s); });
    saveCard(u"Иванов"_s);
    EXPECT_EQ(Ask(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Иванов");
    delete form;
}

TEST_F(WorkOnABadLine, WhoeverFollowsTheAdviceAddsAPatientOnce) {
    QPointer<frmDetails> card;
    const auto addRow = [](const QString& name) {
        TypeInto(Rows(), Table().RecordCount(), u"Name"_s, name);
        std::ignore = Table().CommitPending();
    };
    const auto addCard = [&](const QString& name) {
        card = new frmDetails({Table(), Rows()}, frmDetails::Mode::Add);
        card->Open();
        user.Click(*card->findChild<MyBox*>(u"mbxName"_s)->MainControl());
        user.Type(name);
        user.Click(*card->findChild<QWidget*>(u"cmdOK"_s));
    };
    const auto dropRow = [] { user.Press(Qt::Key_Escape); };
    const auto dropCard = [&] {
        user.Click(*card->findChild<QWidget*>(u"cmdCancel"_s));
        delete card;
    };
    // The driver refuses it, as a server does that lacks the table for these numbers.
    ServerTexts forgetful = PostgresTexts();
    forgetful.writeCommit = u"SELECT ?, %1, %2"_s;

    const std::tuple<QString, std::function<void(QString)>, std::function<void()>> ways[] = {
        {u"потом Esc"_s, addRow, dropRow}, {u"потом \"Отмена\""_s, addCard, dropCard}};
    for (const auto& [advice, add, drop] : ways) {
        for (const bool isForgetful : {false, true}) {
            const QString name = advice + QString::number(isForgetful);
            SignIn(isForgetful ? forgetful : PostgresTexts());
            InVain([&] { add(name); });
            if (!isForgetful) {
                drop();
                add(name);
            }
            EXPECT_TRUE(told.boxes.last().contains(advice, Qt::CaseInsensitive))
                << qPrintable(told.boxes.last());
            drop();
            user.Press(Qt::Key_F5);
            EXPECT_EQ(Ask(u"SELECT COUNT(*) FROM tblMain WHERE Name = '%1'"_s.arg(name)), u"1");
        }
    }
}

TEST_P(RandomDay, EveryRecordIsThereExactlyOnce) {
    Connection colleague;
    static_cast<const PostgresDatabase&>(database).Open(colleague);
    for (int done = 0; done < 12 && !HasFailure(); ++done) {
        Do(done % 6);
        std::map<QString, int> found;
        Recordset rows;
        for (rows.Open(u"SELECT Name FROM tblMain"_s, colleague); !rows.Eof(); rows.MoveNext())
            ++found[rows.Fields(0).Value().toString()];
        EXPECT_EQ(found, expected)
            << qPrintable((diary + told.boxes + told.errors + told.questions).join(u'\n'));
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomDay, Seeds(1));
