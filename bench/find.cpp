// The find dialog's search in a million rows against the same LIKE in the data layer, and ticking
// a hundred thousand records.
//
//     build/release/bin/bench-find [ROWS]

#include "data/dbfile.h"
#include "data/recordset.h"
#include "db/cdb.h"
#include "db/records/bulkchange.h"
#include "db/rows/textsearch.h"
#include "measuring.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// The most that a search may take, as a multiple of the LIKE query's time.
constexpr double mostRatio = 1.5;

void MakePatients(Connection& connection, int count) {
    Transaction transaction(connection);
    connection.Execute(
        u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, SettingValue LONGTEXT)"_s);
    connection.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        "Name TEXT(100), Paid YESNO NOT NULL DEFAULT 0)"_s);
    const QString names[] = {u"Иванова"_s, u"Петрова"_s, u"Соколова"_s, u"Орлова"_s};
    // The surnames take turns and the number makes each name unique: 1 gives 'Петрова Мария 1', 4
    // gives 'Иванова Мария 4'. Each surname thus belongs to about a quarter of the rows.
    for (int i = 1; i <= count; ++i)
        connection.Execute(
            u"INSERT INTO tblMain (Name) VALUES ('%1 Мария %2')"_s.arg(names[i % 4]).arg(i));
    transaction.Commit();
}

/// Returns the search's time as a multiple of the query's. Each is the best of three runs.
double CompareWithLike(Connection& connection, const QString& text) {
    // Start values above any expected time, so that the first run replaces them.
    double like = 1e9, find = 1e9;
    for (int run = 0; run < 3; ++run) {
        Recordset matches, shown;
        like = std::min(like, ProcessorMilliseconds([&] {
                            matches.Open(
                                u"SELECT * FROM tblMain WHERE Name LIKE '%"_s + text + u"%'"_s,
                                connection, Recordset::Keyset);
                        }));
        // Opened outside the measured work, because the dialog searches rows that are already
        // shown. A new recordset in each run also undoes the move to the row found before.
        shown.Open(u"SELECT * FROM tblMain"_s, connection, Recordset::Keyset);
        // The search starts from the middle, row 500,000 of a million, and not from the top.
        shown.SetAbsolutePosition(shown.RecordCount() / 2);
        // The time includes the move to the found row.
        find = std::min(find, ProcessorMilliseconds([&] {
                            shown.SetBookmark(TextSearch{u"Name"_s, text}.FindNext(shown));
                        }));
    }
    std::printf("LIKE %6.1f ms, find %6.1f ms, %.2f times: %s\n", like, find, find / like,
                qPrintable(text));
    return find / like;
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const int count = argc > 1 ? atoi(argv[1]) : 1'000'000;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"bench.mdb"_s);
    DbFile::Create(path);
    Connection& connection = CDb::Instance().Con();
    connection.Open(path);
    CDb::Instance().SetNoUser();
    MakePatients(connection, count);

    double worst = 0;
    // The first text occurs in no name. The second is in few: 77777 and, in a million rows, 777770
    // to 777779. The third is in every fourth name. The last two are in lower case, while the
    // stored names have capitals.
    for (const QString& text : {u"Сидорова"_s, u"мария 77777"_s, u"орлова"_s})
        worst = std::max(worst, CompareWithLike(connection, text));

    QVariantList keys;
    // The IDs count up from 1 in the new table, so these keys are its first tenth. The list is
    // complete before the clock starts.
    for (int key = 1; key <= count / 10; ++key)
        keys += key;
    // This time is printed for information and has no part in the exit code.
    std::printf("Ticking %d records: %.0f ms\n", count / 10,
                ProcessorMilliseconds([&] { TickRecords(u"tblMain"_s, u"Paid"_s, keys, true); }));
    // The connection belongs to the CDb instance, which outlives main's variables, so it is closed
    // by hand before the temporary folder is removed.
    connection.Close();
    return worst <= mostRatio ? 0 : 1;
}
