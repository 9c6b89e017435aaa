// The demonstration practice grown 512 times, to 143,360 patients and a million examinations, with
// its views, totals, triggers and panes as they are. Each line stands beside plain SQLite doing the
// same on the tables. The times are processor time, the least of five rounds. The exit code is 1
// when a target is missed.
//
//     build/release/bin/bench-practice [DOUBLINGS]
//
// With `--together`, eight programs use it at once, as on a file server (see `shareduse.h`). The
// practice is then made in FILE, if that is given, and used again the next time.
//
//     build/release/bin/bench-practice --together [FILE]

#include "db/cdb.h"
#include "demo/demodatabase.h"
#include "grid/table/mygrid.h"
#include "measuring.h"
#include "shareduse.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/application.h"
#include "ui/windows/keys.h"

#include <QTableView>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>
#include <map>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

constexpr int usualDoublings = 9;
constexpr int rounds = 5;
constexpr int steps = 100;

using Work = std::function<void()>;

/// Adds a copy of every row. `shifts` tells by how much the numbers in a field rise in the copy.
void CopyRows(CDb& db, const QString& table, const std::map<QString, int>& shifts) {
    QStringList fields;
    QStringList values;
    for (const SchemaColumn& column : db.Cat().Columns(table)) {
        const auto shift = shifts.find(column.name);
        fields += column.name;
        values +=
            shift == shifts.end() ? column.name : u"%1 + %2"_s.arg(column.name).arg(shift->second);
    }
    db.Con().Execute(u"INSERT INTO %1 (%2) SELECT %3 FROM %1"_s.arg(table, fields.join(u", "),
                                                                    values.join(u", ")));
}

/// Copies all patients with their examinations, conclusions and diagnoses.
void DoublePractice(CDb& db) {
    const auto last = [&](const QString& table, const QString& field = u"ID"_s) {
        return db.Con().QueryValue(u"SELECT MAX(%1) FROM %2"_s.arg(field, table)).toInt();
    };
    const int patients = last(u"tblMain"_s);
    const int exams = last(u"tblExams"_s);
    Transaction transaction(db.Con());
    CopyRows(db, u"tblMain"_s,
             {{u"ID"_s, patients}, {u"CardNumber"_s, last(u"tblMain"_s, u"CardNumber"_s)}});
    CopyRows(db, u"tblExams"_s, {{u"ID"_s, exams}, {u"PatientID"_s, patients}});
    CopyRows(
        db, u"tblConclusions"_s,
        {{u"ID"_s, last(u"tblConclusions"_s)}, {u"PatientID"_s, patients}, {u"ExamID"_s, exams}});
    CopyRows(db, u"tblMain_tblDiagnoses"_s, {{u"MainTableID"_s, patients}});
    transaction.Commit();
}

void MakePractice(const QString& path, int doublings) {
    MakeDemoDatabase(path);
    CDb& db = CDb::Instance();
    db.Con().Open(path);
    db.SetNoUser();
    for (int i = 0; i < doublings; ++i)
        DoublePractice(db);
}

/// Runs the works in turn, so that a busy moment hits all alike, and returns the least time of
/// each.
std::vector<double> Least(const std::vector<Work>& works) {
    std::vector<double> least(works.size(), 1e300);
    for (int round = 0; round < rounds; ++round) {
        for (size_t i = 0; i < works.size(); ++i)
            least[i] = std::min(least[i], ProcessorMilliseconds(works[i]));
    }
    return least;
}

struct Line {
    const char* name;
    double ours;
    double plain;
    double limit;
    /// What the limit is a multiple of.
    const char* referenceName = "plain SQLite";
    double reference = plain;
};

/// Prints the line and returns whether it meets its target.
bool Report(const Line& line) {
    const double ratio = line.ours / line.reference;
    std::printf("%-34s %8.1f ms %8.2f ms %7.2f of %s (at most %.2f)%s\n", line.name, line.ours,
                line.plain, ratio, line.referenceName, line.limit,
                ratio <= line.limit ? "" : "  MISSED");
    std::fflush(stdout);
    return ratio <= line.limit;
}

/// A table on screen, as a tab of the main window shows it.
class Tab : public MyGrid {
public:
    explicit Tab(const QString& table) {
        SetDbTable(table);
        resize(1366, 700);
        show();
        OpenGrid();
        QCoreApplication::processEvents();
        if (RecordCount() == 0)
            throw std::runtime_error("the table shows no rows");
    }
    ~Tab() override { CloseGrid(); }

    void Press(Qt::Key key) {
        SendKey(*MainGrid().findChild<QTableView*>(), key);
        QCoreApplication::processEvents();
    }
};

constexpr char plainKeys[] = "SELECT ID FROM tblExams ORDER BY ExamDate DESC, ID";
constexpr char plainCount[] = "SELECT COUNT(*) FROM tblExams";
constexpr char plainTotals[] = "SELECT SUM(Price), AVG(Price) FROM tblExams";

bool MeasureReading(CDb& db, PlainSqlite& plain) {
    const auto compare = [](const char* name, const Work& ours, const Work& sqlites) {
        const std::vector<double> times = Least({ours, sqlites});
        return Report({name, times[0], times[1], 2});
    };
    bool good = compare(
        "count of the examinations", [&] { db.CountTotal(u"qdfExams"_s).value(); },
        [&] { plain.Run(plainCount); });
    good &= compare(
        "sum and mean of their prices",
        [&] { db.Con().QueryValue(u"SELECT SUM(Price), AVG(Price) FROM qdfExams"_s); },
        [&] { plain.Run(plainTotals); });
    good &= compare(
        "opening their tab", [] { const Tab exams(u"qdfExams"_s); },
        [&] {
            for (const char* sql : {plainKeys, plainCount, plainTotals})
                plain.Run(sql);
        });
    return good;
}

bool MeasureTick(CDb& db, PlainSqlite& plain) {
    Tab exams(u"qdfExams"_s);
    exams.MainGrid().SetCol(exams.MainGrid().FindColumn(u"Paid"_s)->ColIndex());
    const QString paid = u"SELECT Paid FROM tblExams WHERE ID = %1"_s.arg(exams.KeyFieldValue());
    const auto tick = [&] {
        const QVariant before = db.Con().QueryValue(paid);
        exams.Press(Qt::Key_Space);
        if (db.Con().QueryValue(paid) == before)
            throw std::runtime_error("the tick was not saved");
    };
    const auto plainTick = [&] {
        plain.Run("BEGIN");
        plain.Run("UPDATE tblExams SET Paid = -1 - Paid WHERE ID = 1");
        plain.Run("COMMIT");
    };
    const auto reload = [&] {
        exams.Refresh({.keepPoz = true});
        QCoreApplication::processEvents();
    };
    const std::vector<double> times = Least({tick, plainTick, reload});
    return Report(
        {"one tick of \"paid\" there", times[0], times[1], 0.15, "the tab's reload", times[2]});
}

/// A colleague works in another table meanwhile.
bool MeasureReturn(CDb& db) {
    Tab exams(u"qdfExams"_s);
    Connection colleague;
    colleague.Open(db.DbName());
    const auto write = [&] {
        colleague.Execute(u"UPDATE tblDiagnoses SET ID = ID WHERE ID = 1"_s);
    };
    const auto comeBack = [&] {
        exams.Refresh({.keepPoz = true, .keepSaved = true, .ifWritten = true});
        QCoreApplication::processEvents();
    };
    const auto reload = [&] {
        exams.Refresh({.keepPoz = true});
        QCoreApplication::processEvents();
    };
    const std::vector<double> times = Least({write, comeBack, reload});
    return Report(
        {"coming back to their tab", times[1], times[0], 0.15, "the tab's reload", times[2]});
}

/// Compares the indexes that the program makes by itself with those that an expert would add.
bool MeasureStep(CDb& db, PlainSqlite& plain) {
    Tab patients(u"qdfMain"_s);
    const auto walk = [&] {
        patients.MoveFirst();
        for (int i = 0; i < steps; ++i)
            patients.Press(Qt::Key_Down);
    };
    const auto plainWalk = [&] {
        for (int i = 1; i <= steps; ++i)
            plain.Run("SELECT * FROM tblExams WHERE PatientID = " + QByteArray::number(i));
    };
    const std::vector<double> times = Least({walk, plainWalk});
    for (const QString& index :
         {u"tblExams (PatientID, ExamDate)"_s, u"tblConclusions (PatientID)"_s,
          u"tblMain_tblDiagnoses (MainTableID)"_s})
        db.Con().Execute(u"CREATE INDEX ByHand ON "_s + index);
    const double byHand = Least({walk}).front();
    // The two should be equal; the margin is for the noise between two measurements.
    return Report({"a step to the next patient", times[0] / steps, times[1] / steps, 1.25,
                   "that with hand-made indexes", byHand / steps});
}

}  // namespace

int main(int argc, char** argv) try {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Application application(argc, argv);
    const QStringList arguments = application.arguments().sliced(1);
    if (arguments.value(0) == u"--user") {
        UseTogether(arguments.value(1), arguments.value(2).toInt());
        return 0;
    }
    const QTemporaryDir folder;
    if (arguments.value(0) == u"--together") {
        const QString path = arguments.value(1, folder.filePath(u"practice.mdb"_s));
        if (!QFile::exists(path))
            MakePractice(path, usualDoublings);
        CDb::Instance().Con().Close();
        return MeasureSharedUse(path) ? 0 : 1;
    }
    const QString path = folder.filePath(u"practice.mdb"_s);
    MakePractice(path, arguments.isEmpty() ? usualDoublings : arguments[0].toInt());
    CDb& db = CDb::Instance();
    std::printf("%d patients, %d examinations\n%46s %11s\n", db.CountTotal(u"tblMain"_s).value(),
                db.CountTotal(u"tblExams"_s).value(), "ours", "SQLite");

    PlainSqlite plain(path);
    bool good = MeasureReading(db, plain);
    good &= MeasureTick(db, plain);
    good &= MeasureReturn(db);
    good &= MeasureStep(db, plain);
    return good ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
