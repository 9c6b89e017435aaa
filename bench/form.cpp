// How long a record form of 60 fields takes to open, on a short table and on a long one. Every
// fourth field has a list that is read from the same table.
//
//     build/release/bin/bench-form [ROWS]

#include "data/dbfile.h"
#include "db/cdb.h"
#include "grid/table/mygrid.h"
#include "measuring.h"
#include "record/form/frmdetails.h"
#include "ui/windows/application.h"

#include <QTemporaryDir>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr int fieldCount = 60;
constexpr double allowedMilliseconds = 150;

void MakeTable(CDb& db) {
    const QString types[] = {u"TEXT(50)"_s, u"DATETIME"_s, u"DOUBLE"_s, u"LONGTEXT"_s};
    QString fields;
    // The four types repeat: F0 is TEXT, F1 DATETIME, F2 DOUBLE, F3 LONGTEXT, F4 TEXT again, which
    // makes fifteen fields of each.
    for (int i = 0; i < fieldCount; ++i)
        fields += u", F%1 %2"_s.arg(i).arg(types[i % 4]);
    // tblSettings must exist before the settings are stored below, and the one patient is the seed
    // from which Measure grows the table.
    for (const QString& sql : {
             u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, SettingValue LONGTEXT)"_s,
             u"CREATE TABLE tblUsers (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, UserName "
             "TEXT(50), UserRole TEXT(50))"_s,
             u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY%1)"_s.arg(
                 fields),
             u"INSERT INTO tblMain (F0, F1, F2) VALUES ('Иванова', #1990-03-05#, 1500)"_s,
         })
        db.Con().Execute(sql);
    db.SetNoUser();
    // Steps of four hit the TEXT fields F0, F4 and so on to F56. Their fifteen lists all read F0
    // of tblMain, so they grow with the table, which is what could slow the form down.
    for (int i = 0; i < fieldCount; i += 4) {
        db.StoreSetting(u"tblMain.F%1.LookupsTable"_s.arg(i), u"tblMain"_s);
        db.StoreSetting(u"tblMain.F%1.LookupsTableField"_s.arg(i), u"F0"_s);
    }
    db.StoreSetting(u"tblMain.EditInForm"_s, u"1"_s);
}

/// Returns the time until the form is painted.
double Measure(CDb& db, int rows) {
    const auto count = [&] {
        return db.Con().QueryValue(u"SELECT COUNT(*) FROM tblMain"_s).toInt();
    };
    // A pass can at most double the table, since it copies rows that are already there: 1, 2, 4
    // and so on to 512, then the missing 488 make 1,000. An empty table would never grow and the
    // loop would not end. Rows are never removed, so the short table has to be measured first.
    while (count() < rows)
        db.Con().Execute(
            u"INSERT INTO tblMain (F0, F1, F2) SELECT TOP %1 'Иванова ' & ID, F1, F2 "
            "FROM tblMain"_s.arg(rows - count()));
    MyGrid grid;
    grid.SetDbTable(u"tblMain"_s);
    grid.show();
    grid.OpenGrid();
    // Lets the grid finish its own drawing now, or that would count as the form's time.
    QCoreApplication::processEvents();
    // Declared outside the measured work, so that counting the boxes and deleting the form stay
    // out of the time.
    frmDetails* form = nullptr;
    const double time = ProcessorMilliseconds([&] {
        form = new frmDetails({grid, grid.MainGrid()}, frmDetails::Mode::Edit);
        form->Open();
        // Painting waits in the event queue until this call, so it must stay inside the measured
        // work.
        QCoreApplication::processEvents();
    });
    std::printf("%8d rows, %d boxes: %.0f ms\n", rows, int(form->Boxes().size()), time);
    delete form;
    return time;
}

}  // namespace

int main(int argc, char** argv) try {
    // Offscreen is just the default: with the variable set, the form can be watched on a real
    // screen. It must be set before the application is constructed.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Application application(argc, argv);
    const QTemporaryDir folder;
    CDb& db = CDb::Instance();
    DbFile::Create(folder.filePath(u"form.mdb"_s));
    db.Con().Open(folder.filePath(u"form.mdb"_s));
    MakeTable(db);
    const double few = Measure(db, 1000);
    const double many = Measure(db, argc > 1 ? std::atoi(argv[1]) : 1'000'000);
    // The slower of the two decides, so a form that is quick on the short table alone doesn't
    // pass.
    return std::max(few, many) < allowedMilliseconds ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
