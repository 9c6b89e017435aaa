// What a table on screen asks of the database: when it opens, with each step to another row, when a
// value is chosen from the rows of another table, with a search and with an invoice.
// A million invented patients with their visits below, against a thousand.
//
//     build/release/bin/bench-table [ROWS]

#include "data/dbfile.h"
#include "data/sqlite/database.h"
#include "db/cdb.h"
#include "demo/demodatabase.h"
#include "demo/templates.h"
#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "office/excel/excelbytemplate.h"
#include "typing.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/application.h"
#include "ui/windows/keys.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMap>
#include <QTableView>
#include <QTemporaryDir>

#include <sqlite3.h>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr int steps = 300;
constexpr int locksAtOpening = 10;
constexpr int locksPerStep = 5;
constexpr int locksToOpenACell = 1;
constexpr int locksPerLetter = 1;
constexpr int locksPerSearch = 5;
constexpr int locksPerInvoice = 5;

/// The queries that reach the file, and how often it was locked for them.
class Queries {
public:
    // SQLite holds `this` for as long as the trace lasts, so the object must stay where it is
    // until the connection is closed; Measure and FindAndInvoice close it before their Queries
    // goes. The connection must already be open, because its handle is used here.
    explicit Queries(Connection& connection) : m_connection(connection) {
        sqlite3_trace_v2(
            connection.File().Handle(), SQLITE_TRACE_STMT,
            [](unsigned, void* self, void*, void* text) {
                auto& queries = *static_cast<Queries*>(self);
                // SQLite passes the text of the statement with its placeholders unfilled, so a
                // query repeated with other bound values counts as the same text in Check.
                const QByteArrayView sql(static_cast<const char*>(text));
                // Those of functions and triggers begin with "--".
                if (sql.trimmed().startsWith("SELECT"))
                    queries.m_texts += sql.toByteArray();
                sqlite3* file = queries.m_connection.File().Handle();
                // The callback runs as a statement starts. With no transaction open at that
                // moment, the statement has to lock the file itself and adds 1; inside a
                // transaction, or while another statement is still reading, it adds 0. Statements
                // other than SELECT count here too.
                queries.m_locks += sqlite3_txn_state(file, nullptr) == SQLITE_TXN_NONE;
                return 0;
            },
            this);
    }

    // Both take methods empty what they return, so each phase of a measurement starts from
    // nothing.
    QByteArrayList Take() { return std::exchange(m_texts, {}); }
    int TakeLocks() { return std::exchange(m_locks, 0); }

private:
    Connection& m_connection;
    QByteArrayList m_texts;
    int m_locks = 0;
};

void MakePractice(Connection& connection, int patients) {
    Transaction transaction(connection);
    for (const QString& sql : {
             u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, SettingValue LONGTEXT)"_s,
             u"CREATE UNIQUE INDEX SettingName ON tblSettings (SettingName)"_s,
             u"CREATE TABLE tblUsers (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, UserName "
             "TEXT(50), UserRole TEXT(50))"_s,
             u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Name "
             "TEXT(100), City TEXT(50), Born DATETIME, Debt DOUBLE, DoctorID INTEGER)"_s,
             u"CREATE TABLE tblDoctors (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Name "
             "TEXT(100), Room TEXT(50))"_s,
             u"INSERT INTO tblDoctors (Name, Room) VALUES ('Петрова Анна', '12')"_s,
             u"CREATE TABLE tblVisits (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
             "MainID INTEGER, Visited DATETIME, Complaint TEXT(100))"_s,
             u"CREATE INDEX MainID ON tblVisits (MainID)"_s,
             u"CREATE VIEW qdfMain AS SELECT tblMain.*, LEN([Name]) AS NameCalc, tblDoctors.Name "
             "AS DoctorCalc, tblDoctors.Room AS RoomCalc FROM tblMain LEFT JOIN tblDoctors ON "
             "tblMain.DoctorID = tblDoctors.ID"_s,
         })
        connection.Execute(sql);
    const QString cities[] = {u"Ржев"_s, u"Тверь"_s, u"Торжок"_s, u"Старица"_s};
    for (int i = 1; i <= patients; ++i) {
        // Seven neighbours share a city, and the four cities come round every 28 patients. The
        // debt is (i % 500) * 100, from 0 to 49,900, so the rule of SetUpTable for debts above
        // 40,000 fits 99 of every 500 patients.
        connection.Execute(
            u"INSERT INTO tblMain (Name, City, Born, Debt, DoctorID) VALUES ('Иванова Мария %1', "
            "'%2', #%3-03-05#, %4, 1)"_s.arg(i)
                .arg(cities[i / 7 % 4])
                .arg(1930 + i % 90)
                .arg(i % 500 * 100));
        // The first 600 patients get a visit each, twice as many as the steps down in Measure, so
        // that the sub-table finds a row at each step.
        if (i <= steps * 2)
            connection.Execute(
                u"INSERT INTO tblVisits (MainID, Visited, Complaint) VALUES (%1, #2024-05-06#, "
                "'кашель')"_s.arg(i));
    }
    transaction.Commit();
}

void SetUpTable(CDb& db) {
    db.SetNoUser();
    // Stored before the table opens, these settings cause much of the work that `allowed` lists: a
    // sub-table, a tree by city and totals.
    db.StoreSetting(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    db.StoreSetting(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    db.StoreSetting(u"1.qdfMain.TreeVisible"_s, u"1"_s);
    db.StoreSetting(u"qdfMain.Totals"_s, u"Debt|Сумма\rID|Общее количество"_s);
    db.StoreSetting(u"qdfMain.ColorizeRools"_s,
                    u"ForeColor|255|City|=|Ржев\rFontBold|0|Debt|>|40000"_s);
    // The list for City takes its rows from the names in tblMain, so it grows with the table,
    // which is what Choose times.
    db.StoreSetting(u"qdfMain.City.LookupsTable"_s, u"tblMain"_s);
    db.StoreSetting(u"qdfMain.City.LookupsTableField"_s, u"Name"_s);
    db.Settings();
}

/// What a table may ask, and how often when it opens and with each step down. Rows are read by
/// their keys, a page of a hundred at a time.
struct Allowed {
    const char* purpose;
    const char* beginning;
    int atOpening;
    int perStep;
};
constexpr Allowed allowed[] = {
    {"settings of the table, of its sub-table and of the table of its joined columns",
     "SELECT t0.[SettingName], t0.[SettingValue] FROM [tblSettings] AS t0 WHERE ((jet_like", 3, 0},
    {"captions of the sub-tables",
     "SELECT t0.[SettingName], t0.[SettingValue] FROM [tblSettings] AS t0 WHERE (t0.[SettingName] "
     "COLLATE RUSSIAN IN",
     1, 0},
    {"keys of the rows", "SELECT t0.[ID] FROM [tblMain]", 1, 0},
    {"rows on screen", "SELECT t0.[ID], t0.[Name]", 100, 1},
    {"how many there are, after a short try", "SELECT COUNT(*) FROM [tblMain]", 2, 0},
    {"totals, after a short try", "SELECT jet_sum(t0.[Debt])", 2, 0},
    {"branches of the tree", "SELECT DISTINCT t0.[City]", 1, 0},
    {"keys of the sub-table's rows", "SELECT t0.[ID] FROM [tblVisits]", 1, 1},
    {"the sub-table's rows", "SELECT t0.[ID], t0.[MainID]", 1, 1},
};

/// Prints them, and tells whether there were no others.
bool Check(const QByteArrayList& queries, int Allowed::*limit, int times) {
    // Counts go by the whole text, so the limit holds for each different text and not for all that
    // share a beginning.
    QMap<QByteArray, int> counts;
    for (const QByteArray& sql : queries)
        ++counts[sql];
    bool isFine = true;
    for (const auto& [sql, count] : counts.asKeyValueRange()) {
        const auto known = std::ranges::find_if(
            allowed, [&](const Allowed& each) { return sql.startsWith(each.beginning); });
        const bool isKnown = known != std::end(allowed);
        // `limit` picks the column and `times` scales it: with perStep and 300 steps, one text for
        // the rows on screen may run 300 times, while a 0 in the column forbids even one. An
        // unknown query is not allowed, and isKnown is tested first because `known` is then the
        // end of the array.
        const bool isAllowed = isKnown && count <= known->*limit * times;
        isFine &= isAllowed;
        // The text cut to 300 bytes is a temporary that lives to the end of this statement, long
        // enough for printf.
        std::printf("%6d  %s%s\n", count, isAllowed ? "" : "TOO MUCH: ",
                    isKnown ? known->purpose : sql.left(300).constData());
    }
    return isFine;
}

/// Prints how often the file was locked, which costs several trips to a file server each time, and
/// returns whether that is no more than `limit` times.
bool CheckLocks(int locks, int limit, const char* purpose = "") {
    std::printf("%6d  %slocks of the file%s\n", locks, locks <= limit ? "" : "TOO MUCH: ", purpose);
    return locks <= limit;
}

/// Tells when the rows were first painted.
class FirstScreen : public QObject {
public:
    // The clock starts here, so the object is made right before the table opens. By then the
    // events of showing the empty window have been processed, or their painting could be taken for
    // that of the rows.
    explicit FirstScreen(QWidget& rows) {
        rows.installEventFilter(this);
        m_timer.start();
    }

    double Milliseconds() const { return m_milliseconds; }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Paint && m_milliseconds == 0)
            m_milliseconds = double(m_timer.nsecsElapsed()) / 1e6;
        // False passes the event on, so the rows are still painted.
        return false;
    }

    QElapsedTimer m_timer;
    double m_milliseconds = 0;
};

/// Opens the list of a cell, then types the whole name of the last patient.
void Choose(GridControl& grid, int patients) {
    grid.SetCol(grid.FindColumn(u"City"_s)->ColIndex());
    const auto press = [&](Qt::Key key, const QString& text) {
        QElapsedTimer timer;
        timer.start();
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        // Once F4 has opened the list, it is the active popup and gets the keys; without a popup
        // they go to the table. processEvents is inside the timing, so that work a key leaves in
        // the event queue is counted.
        QWidget* list = QApplication::activePopupWidget();
        QApplication::sendEvent(list ? list : grid.findChild<QTableView*>(), &event);
        QCoreApplication::processEvents();
        return double(timer.nsecsElapsed()) / 1e6;
    };
    std::printf("a list of them opens in %.1f ms", press(Qt::Key_F4, {}));
    double slowest = 0;
    // The first fourteen characters are the same for all patients, so only the digits tell the
    // last one from the others.
    for (const QChar letter : u"Иванова Мария %1"_s.arg(patients))
        slowest = std::max(slowest, press(Qt::Key_unknown, letter));
    std::printf(", the slowest letter typed there takes %.1f ms\n", slowest);
    grid.DiscardRow();
}

struct Cost {
    bool isFine;
    double firstScreen;
    double step;
};

Cost Measure(const QString& folder, int patients) {
    CDb& db = CDb::Instance();
    const QString path = folder + u"/%1.mdb"_s.arg(patients);
    DbFile::Create(path);
    db.Con().Open(path);
    MakePractice(db.Con(), patients);
    SetUpTable(db);

    // The program has read its structure and settings when the first table opens.
    for (const QString& table : {u"tblMain"_s, u"tblVisits"_s, u"tblDoctors"_s, u"tblUsers"_s})
        db.Cat().Indexes(table);
    // The results of these calls are dropped: they are made for what they read, before Queries
    // begins to count.
    db.AdminUserID();

    MyGrid grid;
    grid.resize(1200, 900);
    grid.show();
    QCoreApplication::processEvents();
    auto& view = *grid.MainGrid().findChild<QTableView*>();
    Queries queries(db.Con());
    QElapsedTimer timer;
    timer.start();
    FirstScreen screen(*view.viewport());
    grid.OpenGrid();
    QCoreApplication::processEvents();
    std::printf("\n%d patients: rows on screen after %.1f ms, all of it after %.1f ms, by these:\n",
                patients, screen.Milliseconds(), double(timer.nsecsElapsed()) / 1e6);
    Cost cost{.isFine = Check(queries.Take(), &Allowed::atOpening, 1),
              .firstScreen = screen.Milliseconds()};
    cost.isFine &= CheckLocks(queries.TakeLocks(), locksAtOpening);

    timer.restart();
    for (int i = 0; i < steps; ++i) {
        SendKey(view, Qt::Key_Down);
        // Without this, the painting and other posted work of several steps could merge into one,
        // and a step would seem cheaper than it is.
        QCoreApplication::processEvents();
    }
    cost.step = double(timer.nsecsElapsed()) / 1e6 / steps;
    std::printf("%d steps down, %.2f ms each, by these:\n", steps, cost.step);
    cost.isFine &= Check(queries.Take(), &Allowed::perStep, steps);
    cost.isFine &= CheckLocks(queries.TakeLocks(), locksPerStep * steps);
    // The counts were taken above, so what Choose asks is timed but not held against the limits.
    Choose(grid.MainGrid(), patients);
    grid.CloseGrid();
    db.Con().Close();
    return cost;
}

/// Searches a patient of the demonstration practice and makes his invoice.
bool FindAndInvoice(const QString& folder) {
    CDb& db = CDb::Instance();
    MakeDemoDatabase(folder + u"/practice.mdb"_s);
    db.Con().Open(folder + u"/practice.mdb"_s);
    db.SetNoUser();
    Demo::WriteTemplates(folder);
    MyGrid patients;
    patients.SetDbTable(u"qdfMain"_s);
    patients.resize(1200, 900);
    patients.show();
    patients.activateWindow();
    patients.OpenGrid();
    QCoreApplication::processEvents();
    auto& filters = *patients.findChild<GridControl*>(u"grdFilters"_s);
    filters.SetCol(filters.FindColumn(u"Value"_s)->ColIndex());
    filters.setFocus();

    std::printf("\nin the demonstration practice:\n");
    Queries queries(db.Con());
    const QString name = u"Белов"_s;
    Type(name);
    // For the five letters of this name the limit is 1 + 1 * 5 = 6 locks.
    bool isFine =
        CheckLocks(queries.TakeLocks(), locksToOpenACell + locksPerLetter * int(name.size()),
                   " for a name typed into the search");
    // Enter is typed on its own, so that the locks of the search are counted apart from those of
    // the typing.
    Type(u"\n"_s);
    QCoreApplication::processEvents();
    isFine &= CheckLocks(queries.TakeLocks(), locksPerSearch, " for the search");
    const std::optional<RowSource> rows = RowSourceOf(patients);
    const QString invoice =
        ExportToExcelByTemplate(*rows->Current(), folder + u"/Счёт по карте.xlsx"_s,
                                OutputFile::Own(folder + u"/1.xlsx"_s));
    isFine &= CheckLocks(queries.TakeLocks(), locksPerInvoice, " for an invoice");
    patients.CloseGrid();
    db.Con().Close();
    return isFine && !invoice.isEmpty();
}

}  // namespace

int main(int argc, char** argv) try {
    // Set before Application is made, as Qt reads it there. A platform chosen by the user stays,
    // so the tables can be watched on a real screen.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Application application(argc, argv);
    const QTemporaryDir folder;
    const Cost few = Measure(folder.path(), 1000);
    const Cost many = Measure(folder.path(), argc > 1 ? std::atoi(argv[1]) : 1'000'000);
    // The extra millisecond keeps noise in very short steps from deciding: with 0.5 ms on the
    // small table, the large one must stay below 2 ms.
    const bool isFlat = many.step < 2 * few.step + 1;
    std::printf("\na step costs %s however long the table is\n", isFlat ? "the same" : "MORE,");
    const bool isFound = FindAndInvoice(folder.path());
    return isFlat && few.isFine && many.isFine && isFound ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
