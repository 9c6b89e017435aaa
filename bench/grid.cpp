// How a grid copes with a million invented patients, against the same grid with a hundred.
//
//     build/release/bin/bench-grid [ROWS]

#include "data/connection.h"
#include "data/dbfile.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/application.h"
#include "ui/windows/keys.h"

#include <QElapsedTimer>
#include <QScrollBar>
#include <QTableView>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <malloc.h>
#include <numeric>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

constexpr int rounds = 9;
constexpr int frames = 300;

void MakePatients(Connection& connection, int rows) {
    connection.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"[FullName] TEXT(255), [City] TEXT(50), [Born] DATETIME, [Debt] DOUBLE, [Phone] TEXT(50), "
        u"[Note] LONGTEXT, [Active] YESNO)"_s);
    const QString cities[] = {u"Ржев"_s, u"Тверь"_s, u"Торжок"_s, u"Вышний Волочёк"_s};
    Transaction transaction(connection);
    // Seven rows in a row share a city, which gives the merged column something to merge. Every
    // fifth patient is inactive. Debts run from 0 to 49,900, and 99 of each 500 exceed the 40,000
    // at which Rules colours the row.
    for (int i = 0; i < rows; ++i) {
        connection.Execute(
            u"INSERT INTO tblMain (FullName, City, Born, Debt, Phone, Note, Active) VALUES "
            u"('Иванова "
            u"Мария %1', '%2', #%3-03-05#, %4, '+7 900 %1', 'Осмотр раз в полгода, снимок', %5)"_s
                .arg(i)
                .arg(cities[i / 7 % 4])
                .arg(1930 + i % 90)
                .arg(i % 500 * 100)
                .arg(i % 5 ? -1 : 0));
    }
    transaction.Commit();
}

// Measures elapsed time, waiting included, because that is what a user of the grid notices.
double Milliseconds(const std::function<void()>& work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

/// Two colour rules, each on a field of the drawn row.
class Rules : public GridEvents {
public:
    // Moves a clone to the drawn row, so that the grid's own current row stays where it is. Both
    // rules can meet in one row: number 405 is inactive and owes 40,500, so it gets grey text on a
    // red tint.
    void FetchRowStyle(GridControl& grid, const QVariant& bookmark, GridStyle& style) override {
        const std::shared_ptr<Recordset> rows = grid.DataSource();
        // The clone is made once for each newly attached recordset and not for each row, which
        // would add its cost to every drawn line.
        if (m_rows != rows) {
            m_rows = rows;
            m_clone = rows->Clone();
        }
        m_clone->SetBookmark(bookmark);
        if (!m_clone->Fields(u"Active"_s).Value().toBool())
            style.foreColor = QColor(Qt::gray);
        if (m_clone->Fields(u"Debt"_s).Value().toDouble() > 40000)
            style.backColor = QColor(255, 224, 224);
    }

private:
    // Owning the recordset also keeps its address from being reused, so the comparison of pointers
    // can't take a new one for the old.
    std::shared_ptr<Recordset> m_rows;
    std::unique_ptr<Recordset> m_clone;
};

std::shared_ptr<Recordset> Open(Connection& connection, const QString& sql) {
    auto rows = std::make_shared<Recordset>();
    rows->Open(sql, connection, Recordset::Keyset, Recordset::Optimistic);
    return rows;
}

/// Draws after each step. Tells how long the steps took.
void Frames(const char* name, const std::function<void(int)>& step) {
    std::vector<double> times;
    for (int i = 0; i < frames; ++i) {
        // The events are processed within the measured time, since the step by itself may just
        // request a repaint.
        times.push_back(Milliseconds([&] {
            step(i);
            QCoreApplication::processEvents();
        }));
    }
    // The percentile below needs sorted times: index 300 * 99 / 100 = 297 leaves two slower frames
    // above it.
    std::ranges::sort(times);
    std::printf("%-34s %6.1f ms a frame, 99 of 100 within %.1f ms\n", name,
                std::accumulate(times.begin(), times.end(), 0.0) / frames,
                times[frames * 99 / 100]);
}

}  // namespace

int main(int argc, char** argv) try {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Application application(argc, argv);
    const int rows = argc > 1 ? std::atoi(argv[1]) : 1'000'000;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"bench.mdb"_s);
    DbFile::Create(path);
    Connection connection;
    connection.Open(path);
    MakePatients(connection, rows);

    // The order of these declarations matters. The grid becomes a child of the window and is
    // destroyed before it, so the window doesn't try to delete an object on the stack.
    QWidget window;
    QVBoxLayout layout(&window);
    GridControl grid;
    layout.addWidget(&grid);
    window.resize(1200, 900);
    window.show();
    Rules rules;
    grid.SetEvents(&rules);

    // Both recordsets are opened before any timing, so the rounds compare attaching and drawing,
    // not the queries.
    const auto many = Open(connection, u"SELECT * FROM tblMain"_s);
    const auto few = Open(connection, u"SELECT * FROM tblMain WHERE ID <= 100"_s);
    const auto show = [&](const std::shared_ptr<Recordset>& shown) {
        grid.SetDataSource(shown);
        QCoreApplication::processEvents();
    };
    // Takes the costs of the very first drawing out of the rounds, and lets each of them begin
    // with the short table attached.
    show(few);
    double manyTime = 1e300;
    double fewTime = 1e300;
    qint64 bytes = 0;
    for (int i = 0; i < rounds; ++i) {
        const auto inUse = [] { return qint64(mallinfo2().uordblks + mallinfo2().hblkhd); };
        const qint64 before = inUse();
        manyTime = std::min(manyTime, Milliseconds([&] { show(many); }));
        // Of the memory the largest growth counts, not the least as with the times: a round that
        // reuses memory already held would show too little.
        bytes = std::max(bytes, inUse() - before);
        fewTime = std::min(fewTime, Milliseconds([&] { show(few); }));
    }
    // Attaching and drawing cost something with a hundred rows too. The difference leaves what the
    // length adds: 35 ms against 20 ms makes 15 ms, within the limit of 20.
    const double later = manyTime - fewTime;
    const double bytesPerRow = double(bytes) / rows;
    std::printf("%-34s %6.1f ms, %d rows %.1f ms later (at most 20)\n", "attach and draw 100 rows",
                fewTime, rows, later);
    std::printf("%-34s %6.1f (at most 16)\n", "bytes a row", bytesPerRow);

    // The last round left the short table attached, and the frames are to be drawn from the long
    // one.
    show(many);
    GridColumn& city = *grid.FindColumn(u"City"_s);
    city.SetSortImageName(u"imgSign"_s);
    city.SetMerge(true);
    auto& view = *grid.findChild<QTableView*>();
    Frames("Page Down held", [&](int) { SendKey(view, Qt::Key_PageDown); });
    Frames("Down held", [&](int) { SendKey(view, Qt::Key_Down); });
    QScrollBar& bar = *view.verticalScrollBar();
    // Moves the bar evenly from the top to 299/300 of its range. The product is taken in 64 bits,
    // since a maximum above some 7.1 million times 299 would overflow an int.
    Frames("scroll bar dragged",
           [&](int frame) { bar.setSliderPosition(int(qint64(bar.maximum()) * frame / frames)); });
    // The frame times are printed but don't decide the exit code.
    return later <= 20 && bytesPerRow <= 16 ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
