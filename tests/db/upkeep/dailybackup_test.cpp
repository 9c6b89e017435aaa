/*
 * Plays sessions of several people who share one database and checks that its patients reach a
 * copy in time or that somebody is told. Start sets the clock, signs a person in and opens the
 * database, which may itself make an overdue copy; End makes the quick or the planned backup and
 * closes it. AddPatient records the true day of each entry, and OldestUncopied compares these days
 * with the newest copy on the server. The last test throws dice over all of this.
 */
#include "db/upkeep/dailybackup.h"

#include "data/duecopy.h"
#include "db/fakescreen.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "seeds.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/values/clock.h"

#include <QDir>

#include <filesystem>
#include <random>

using namespace Qt::StringLiterals;

namespace {

/// A practice whose people sign in, each at a computer with a clock of its own.
struct DailyBackup : Practice {
    struct Person {
        CDb::User user;
        bool seesAll = true;
        int clockError = 0;  ///< In days.
    };

    DailyBackup() {
        // Вера must come before Олег: their numbers 4 and 5 are given in the order of the inserts,
        // and the rule "4.RecordsPermissions" below relies on that.
        db.Con().Execute(
            u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Вера', 'Пользователь')"_s);
        db.Con().Execute(
            u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Олег', 'Пользователь')"_s);
        for (const auto& [name, value] : {std::pair{u"AppTitle"_s, u"Orlanda"_s},
                                          {u"Multiuser"_s, u"1"_s},
                                          {u"BackupFolder"_s, server.filePath(u"Практика/Копии"_s)},
                                          {u"4.RecordsPermissions"_s, u"tblMain|City|=|Ржев|NO"_s}})
            db.StoreOwnSetting(name, value);
        DueCopy::Clear(db.Con().File());
        db.Con().Close();
        // Only the parent folder is made here. The folder for the copies inside it comes with the
        // first backup.
        QDir(server.path()).mkdir(u"Практика"_s);
    }
    ~DailyBackup() override { db.CloseConnection(); }

    void Start(const Person& person) {
        // The person's clock may be wrong, while today stays the true day by which the test
        // counts.
        clock.Set(QDateTime(today.addDays(person.clockError), {9, 0}, Qt::UTC));
        screen.signIn = [&] { return person.user; };
        // Cleared before the connection, so that WasTold speaks of this start and not of an
        // earlier session.
        told.boxes.clear();
        told.errors.clear();
        db.ConnectToDb({.path = path});
        ASSERT_EQ(db.UserID(), person.user.id);
    }
    void End(bool isShutdown) {
        // A shutdown leaves time for the quick backup only; otherwise the backup is planned first
        // and made if one is due.
        if (isShutdown)
            MakeQuickBackup();
        else if (const std::optional<DueBackup> due = PlanBackup())
            MakeDueBackup(*due);
        db.CloseConnection();
    }
    void AddPatient() {
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Иванов')"_s);
        entered += today;
    }
    /// A folder is missing while its server is switched off.
    void SwitchServer(bool on) {
        // Renaming the folder hides the copies without losing them, so they are back when the
        // server is.
        QDir(server.path())
            .rename(on ? u"Выключено"_s : u"Практика"_s, on ? u"Практика"_s : u"Выключено"_s);
    }

    /// Returns for how many days a patient has been in no copy.
    qint64 OldestUncopied() {
        // The copies are looked up under both names, because they still count while the server is
        // off.
        for (const QString& folder : {u"Практика/Копии"_s, u"Выключено/Копии"_s}) {
            const QFileInfoList copies =
                QDir(server.filePath(folder)).entryInfoList({u"*.mdb"_s}, QDir::Files, QDir::Time);
            if (copies.isEmpty())
                continue;
            Database copy(copies.first().filePath(), Database::Access::ReadOnly);
            Statement count(copy, "SELECT COUNT(*) FROM tblMain");
            count.Step();
            // The maximum keeps the number from falling if the newest copy holds fewer patients
            // than one seen before.
            copied = std::max(copied, count.Int64(0));
        }
        // Patients are only added, so a copy with n rows holds the first n, and entered[n] is the
        // day of the first one missing. With entries on 28 and 30 December, one copied and today 2
        // January, the result is 3.
        return copied == entered.size() ? 0 : entered[copied].daysTo(today);
    }
    bool WasTold() const { return !told.boxes.isEmpty() || !told.errors.isEmpty(); }

    const Person anna{{.id = 2, .name = u"Анна"_s, .role = u"Администратор"_s}};
    const Person vera{{.id = 4, .name = u"Вера"_s, .role = u"Пользователь"_s}, false};
    // His clock is 400 days slow and that of Пётр 400 days fast, so even the year is wrong.
    const Person oleg{{.id = 5, .name = u"Олег"_s, .role = u"Пользователь"_s}, true, -400};
    const Person petr{{.id = 3, .name = u"Пётр"_s, .role = u"Администратор"_s}, true, 400};

    QTemporaryDir server;
    DataFolderForTests dataFolder{folder.path()};
    QDate today{2026, 12, 28};
    Values::ClockForTests clock{QDateTime(today, {9, 0}, Qt::UTC)};
    MessageLog told;
    FakeScreen screen;
    QList<QDate> entered;
    qint64 copied = 0;
};

struct WeeksOfBackups : DailyBackup, testing::WithParamInterface<unsigned> {};

}  // namespace

TEST_F(DailyBackup, IsMadeByTheNextWhoMayMakeIt) {
    Start(anna);
    AddPatient();
    End(false);
    // The comma runs OldestUncopied for its effect on copied and then compares copied itself.
    EXPECT_EQ((OldestUncopied(), copied), 1);

    // He relies on nobody who has been there on the same day.
    Start(vera);
    AddPatient();
    End(false);
    EXPECT_EQ((OldestUncopied(), copied), 1) << "some records are hidden from her";
    Connection colleague;
    colleague.Open(path);
    today = today.addDays(2);
    Start(anna);
    EXPECT_EQ((OldestUncopied(), copied), 1) << "a colleague could not save meanwhile";
    EXPECT_FALSE(WasTold());
    End(true);
    EXPECT_EQ((OldestUncopied(), copied), 2) << "the last one was quick";

    Start(vera);
    AddPatient();
    End(true);
    colleague.Close();
    // He is alone and sees all records, so the overdue copy is made as he starts, before his End.
    Start(oleg);
    EXPECT_EQ((OldestUncopied(), copied), 3);
    // The time of a folder changes when a file in it is created, renamed or deleted, so the same
    // time means that no new copy was put there.
    const QDateTime made = QFileInfo(server.filePath(u"Практика/Копии"_s)).lastModified();
    End(false);
    EXPECT_EQ(QFileInfo(server.filePath(u"Практика/Копии"_s)).lastModified(), made)
        << "nothing has changed since";
}

TEST_F(DailyBackup, IsMadeAtTheFirstShutdownUnlessTheFileIsLarge) {
    for (const int size : {0, 20'000'000}) {
        Start(anna);
        // Without the remembered duration each round counts as the first shutdown.
        DeleteRegSetting(u"BackupDuration"_s);
        // The size in the name keeps the two tables apart, and the blob makes the file about 20 MB
        // larger in the second round.
        db.Con().File().Run("CREATE TABLE Pictures" + QByteArray::number(size) +
                            " AS SELECT zeroblob(" + QByteArray::number(size) + ")");
        AddPatient();
        End(true);
        // 1 in both rounds: the first patient is copied at once, the second has to wait because
        // the file is now large.
        EXPECT_EQ((OldestUncopied(), copied), 1);
    }
    EXPECT_FALSE(WasTold());
}

TEST_F(DailyBackup, IsMadeOnceOfAFileThatCanNotBeWritten) {
    Start(anna);
    AddPatient();
    const std::filesystem::path file = path.toStdString();
    const auto saved = std::filesystem::last_write_time(file);
    MakeDueBackup(PlanBackup().value());
    // What the backup has noted in the file is taken back.
    DueCopy::Note(db.Con().File());
    // Setting the time back after the note makes the file look as it did before the backup, as if
    // nothing could be written to it.
    std::filesystem::last_write_time(file, saved);
    EXPECT_FALSE(PlanBackup());
    AddPatient();
    EXPECT_TRUE(PlanBackup());
}

TEST_F(DailyBackup, ThatIsOverdueIsToldWithTheReasonUnlessNoneIsWanted) {
    Start(vera);
    AddPatient();
    End(false);
    Connection colleague;
    SwitchServer(false);
    // The days add up: the rounds take place 2, 3 and again 3 days after the entry.
    for (const int days : {2, 1, 0}) {
        today = today.addDays(days);
        for (const bool isAlone : {true, false}) {
            if (!isAlone)
                colleague.Open(path);
            Start(anna);
            // The comparison gives 0 or 1: nothing is said after 2 days, one box comes after 3,
            // and it comes again at each further start.
            ASSERT_EQ(told.boxes.size(), days < 2) << isAlone;
            db.CloseConnection();
            // The connection stays open after the last round, since the setting below is written
            // through it.
            if (days > 0)
                colleague.Close();
        }
    }
    EXPECT_TRUE(told.boxes[0].contains(u"с 28.12.2026"_s)) << told.boxes[0].toStdString();
    EXPECT_TRUE(told.boxes[0].contains(u"не найдена"_s));

    colleague.Execute(
        u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES ('DoBackup', '0')"_s);
    Start(anna);
    EXPECT_FALSE(WasTold());
    SwitchServer(true);
    colleague.Close();
    End(false);
    // The server is back and nobody else is there, yet copied is still 0: the setting stops the
    // backup as well as the message.
    EXPECT_EQ((OldestUncopied(), copied), 0);
}

INSTANTIATE_TEST_SUITE_P(Seeds, WeeksOfBackups, Seeds(1));

/// Everything goes wrong now and then.
TEST_P(WeeksOfBackups, HoldEveryRecordAfterThreeDaysOrSomebodyWasTold) {
    std::mt19937 dice(GetParam());
    const auto chance = [&](int oneIn) { return dice() % oneIn == 0; };
    // Вера is listed twice, so two sessions in five fall on average to somebody who can not make a
    // copy.
    const Person* const people[] = {&anna, &vera, &oleg, &petr, &vera};
    bool isServerOn = true;
    for (int session = 0; session < 50; ++session) {
        SCOPED_TRACE(session);
        // The bool counts as 0 or 1 day, so several sessions can share a day.
        today = today.addDays(chance(2));
        if (chance(8))
            SwitchServer(isServerOn = !isServerOn);
        Connection colleague;
        if (chance(3))
            colleague.Open(path);
        const Person& person = *people[dice() % std::size(people)];
        Start(person);
        // Asked after the start, because the start may have made the overdue copy.
        const bool isLate = OldestUncopied() >= 3;
        ASSERT_TRUE(!person.seesAll || !isLate || WasTold());
        for (int patients = int(dice() % 3); patients > 0; --patients)
            AddPatient();
        const bool isShutdown = chance(2);
        told.boxes.clear();
        End(isShutdown);
        // Called to bring copied up to date for the check that follows.
        OldestUncopied();
        ASSERT_TRUE(!person.seesAll || isShutdown || copied == entered.size() || WasTold());
    }
    // Without this a run in which no copy was made and people were merely told would pass.
    EXPECT_GT(copied, 0);
}
