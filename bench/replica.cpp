// What being a member of a replica set costs, on a table of a million rows.

#include "data/replica/replica.h"

#include "data/dbfile.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// Edit wraps its IDs at this number too, so each ID it names is a row that CreatePractice has
// made.
constexpr int rowCount = 1'000'000;

/// Returns the time on the clock, because waiting for the disk is most of a commit.
double Milliseconds(const std::function<void()>& work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

void CreatePractice(Connection& connection, const QString& path) {
    DbFile::Create(path);
    connection.Open(path);
    connection.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement, Name TEXT(50), Price CURRENCY, Note MEMO)"_s);
    // The LIMIT ends the recursion, which has no condition of its own. Each i becomes the ID, so
    // the IDs run from 1 to 1,000,000 without gaps. The price i % 5000 is below 500 for 500 of
    // every 5,000 rows, the tenth that main copies into the partial replica.
    connection.File().Run(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT " +
        QByteArray::number(rowCount) +
        ") INSERT INTO tblMain SELECT i, 'Пациент ' || i, i % 5000, 'Без особенностей' FROM n");
}

QString Edit(int number) {
    // The step 997 shares no factor with 1,000,000, so numbers from 0 to 999,999 give a million
    // different IDs, spread over the table: 0 gives 1, 1 gives 998 and 300 gives 299,101.
    return u"UPDATE tblMain SET Price = Price + 1 WHERE ID = %1"_s.arg(1 + number * 997 % rowCount);
}

/// The files take turns, so that both meet the same disk. Prints the medians.
void CompareSaving(const char* what, Connection& plain, Connection& member,
                   const std::function<QString(int)>& statement) {
    constexpr int rounds = 301;
    std::vector<double> times[2];
    // Both files get the same statement in each round, so their contents change alike.
    for (int round = 0; round < rounds; ++round)
        for (const int side : {0, 1})
            times[side].push_back(
                Milliseconds([&] { (side == 0 ? plain : member).Execute(statement(round)); }));
    for (std::vector<double>& each : times)
        std::ranges::sort(each);
    // With 301 sorted times, index 150 has 150 times on either side, so a few slow commits hardly
    // move the result.
    const double before = times[0][rounds / 2];
    const double after = times[1][rounds / 2];
    std::printf("%-28s %8.2f ms, plain %.2f ms: %.2f (at most 1.5)\n", what, after, before,
                after / before);
}

void Report(const char* what, const std::function<void()>& work) {
    std::printf("%-28s %8.0f ms\n", what, Milliseconds(work));
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString branchPath = folder.filePath(u"branch.mdb"_s);
    Connection plain;
    Connection master;
    CreatePractice(plain, folder.filePath(u"plain.mdb"_s));
    CreatePractice(master, folder.filePath(u"master.mdb"_s));

    Report("making the master", [&] { Replica::MakeReplicable(master); });
    CompareSaving("saving a changed record", plain, master, Edit);
    CompareSaving("saving a new record", plain, master,
                  [](int) { return u"INSERT INTO tblMain (Name) VALUES ('Новый')"_s; });
    Report("a full replica", [&] { Replica::CreateReplica(master, branchPath, {}); });
    Report("a partial replica, a tenth", [&] {
        Replica::CreateReplica(master, folder.filePath(u"laptop.mdb"_s),
                               {.partial = true, .filters = {{u"tblMain"_s, u"Price < 500"_s}}});
    });

    Connection branch;
    branch.Open(branchPath);
    // Even numbers go to the master and odd ones to the branch, 50 each. Edit gives a different ID
    // for each number, so no row is changed on both sides and the exchange has no conflict to
    // settle.
    for (int number = 0; number < 100; ++number)
        (number % 2 == 0 ? master : branch).Execute(Edit(number));
    Report("exchanging 100 changes",
           [&] { Replica::Synchronize(master, branchPath, Replica::Direction::Both); });
    const QString total = u"SELECT SUM(Price) FROM tblMain"_s;
    return master.QueryValue(total) == branch.QueryValue(total) ? 0 : 1;
}
