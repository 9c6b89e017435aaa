/*
 * Times how long several people wait when they search and save in one database at once.
 * MeasureSharedUse starts its own executable once for each entry of `names`, passing --user, the
 * database path and a number. In each of these processes UseTogether searches, changes a telephone
 * and prints one line with both waits for each patient. The parent collects the lines and compares
 * the median of each column with its goal. The columns and `goals` must therefore stay in the same
 * order, and the children may print nothing else to standard output.
 */
#include "shareduse.h"

#include "db/cdb.h"
#include "grid/table/mygrid.h"
#include "record/form/frmdetails.h"
#include "typing.h"
#include "ui/grid/gridcontrol.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QProcess>
#include <QRegularExpression>
#include <QTimer>

#include <algorithm>
#include <cstdio>
#include <memory>
#include <random>
#include <stdexcept>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

constexpr int patientsEach = 6;

/// Each user looks for patients of another name.
const QString names[] = {u"Щербаков"_s,  u"Макаров"_s,  u"Симонов"_s, u"Филиппов"_s,
                         u"Кравченко"_s, u"Максимов"_s, u"Павлов"_s,  u"Степанов"_s};
constexpr int programs = std::size(names);

struct Goal {
    const char* name;
    double seconds;
};
constexpr Goal goals[] = {{"search", 1}, {"save", 0.5}};

/// Returns how many seconds the user waits when he begins the work after a pause. What the program
/// is still busy with at that moment counts.
template <typename Work>
double Wait(int pauseMs, const Work& work) {
    QElapsedTimer timer;
    timer.start();
    QEventLoop pause;
    // A coarse timer may be 5% off, up to 200 ms for these pauses, and a late end would count as
    // waiting.
    QTimer::singleShot(pauseMs, Qt::PreciseTimer, &pause, &QEventLoop::quit);
    pause.exec();
    work();
    QCoreApplication::processEvents();
    // The clock started before the pause, so a late start counts: a pause of 2,500 ms that ends at
    // 2,600 and 300 ms of work give 0.4 s.
    return double(timer.elapsed() - pauseMs) / 1000;
}

}  // namespace

void UseTogether(const QString& database, int number) {
    CDb& db = CDb::Instance();
    db.Con().Open(database);
    db.SetNoUser();
    MyGrid patients;
    patients.SetDbTable(u"qdfMain"_s);
    patients.resize(1366, 700);
    patients.show();
    patients.activateWindow();
    patients.OpenGrid();
    auto& filters = *patients.findChild<GridControl*>(u"grdFilters"_s);

    std::mt19937 random{unsigned(number)};
    const auto pause = [&] { return 2000 + int(random() % 2000); };
    const QString& name = names[number];
    for (int i = 0; i < patientsEach; ++i) {
        const double search = Wait(pause(), [&] {
            filters.SetCol(filters.FindColumn(u"Value"_s)->ColIndex());
            filters.setFocus();
            // Odd rounds drop the last letter, so the text of each search differs from the one
            // before.
            Type(name.chopped(i % 2) + u'\n');
        });
        const QString phone = QString::number(9'000'000'000 + random() % 1'000'000'000);
        const qint64 patient = patients.KeyFieldValue();
        auto* card = new frmDetails({patients, patients.MainGrid()}, frmDetails::Mode::Edit);
        card->Open();
        card->Fill(u"Phone"_s, phone);
        const double save = Wait(pause(), [&] {
            if (!card->Save())
                throw std::runtime_error("the telephone was not saved");
        });
        delete card;
        patients.activateWindow();
        QString stored = db.Con()
                             .QueryValue(u"SELECT Phone FROM tblMain WHERE ID = %1"_s.arg(patient))
                             .toString();
        // The stored number may have punctuation or a prefix, so only its digits are compared, and
        // from the end.
        if (!stored.remove(QRegularExpression(u"\\D"_s)).endsWith(phone))
            throw std::runtime_error("another telephone is stored");
        std::printf("%.3f %.3f\n", search, save);
        std::fflush(stdout);
    }
    patients.CloseGrid();
    db.Con().Close();
}

bool MeasureSharedUse(const QString& database) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // The dynamic loader reads LD_PRELOAD when a program starts, so it goes into the environment
    // of the children; this process keeps its own.
    environment.insert(u"LD_PRELOAD"_s, QStringLiteral(SHARE_LIBRARIES));
    std::vector<std::unique_ptr<QProcess>> users;
    // All are started before the first is waited for, or they would run one after another.
    for (int i = 0; i < programs; ++i) {
        auto& user = *users.emplace_back(std::make_unique<QProcess>());
        user.setProcessEnvironment(environment);
        user.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        user.start(QCoreApplication::applicationFilePath(),
                   {u"--user"_s, database, QString::number(i)});
    }
    std::vector<double> waits[std::size(goals)];
    for (const auto& user : users) {
        user->waitForFinished(-1);
        if (user->exitCode() != 0)
            throw std::runtime_error("a program failed");
        // Trimming removes the last line break, which would otherwise yield an empty line and
        // count as a wait of 0 s.
        for (const QByteArray& line : user->readAllStandardOutput().trimmed().split('\n')) {
            const QByteArrayList seconds = line.split(' ');
            for (size_t i = 0; i < std::size(goals); ++i)
                waits[i].push_back(seconds.value(qsizetype(i)).toDouble());
        }
    }
    bool good = true;
    for (size_t i = 0; i < std::size(goals); ++i) {
        std::ranges::sort(waits[i]);
        // Eight programs with six patients each give 48 waits, so this is the 25th shortest.
        const double usual = waits[i][waits[i].size() / 2];
        const bool isMet = usual <= goals[i].seconds;
        std::printf("one %s by %d at once: usually %.2f s, at most %.2f s (goal %.1f s)%s\n",
                    goals[i].name, programs, usual, waits[i].back(), goals[i].seconds,
                    isMet ? "" : "  MISSED");
        good &= isMet;
    }
    return good;
}
