/*
 * Checks what happens when a database is opened: whether it belongs to this program and has the
 * required tables, whether its stored version admits the running program, and how its size reaches
 * the status panel. The tests prepare the AppTitle and AppVersion settings or the file itself,
 * call the check, and then compare its answer with what was stored and what the user was shown.
 * Screen collects opened addresses and panel texts, and MessageLog collects boxes and questions
 * and supplies the answer.
 */
#include "db/upkeep/versions.h"

#include "db/messagelog.h"
#include "db/practice.h"

#include <QFileInfo>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

// The message about missing tables names them in this order.
const QStringList required = {u"tblMain"_s, u"tblSettings"_s};

struct Versions : Practice {
    struct Screen : FakeHost {
        void OpenAddress(const QString& address) override { addresses += address; }
        void SetStatusPanel(const QString& key, const QString& text, const QString& tip) override {
            // Joins the three arguments with bars, so a test compares a whole call as one string.
            panels += key + u'|' + text + u'|' + tip;
        }
        QStringList addresses;
        QStringList panels;
    };

    Screen screen;
    MessageLog told;
};

}  // namespace

TEST_F(Versions, ADatabaseBelongsToWhoOpensItFirst) {
    EXPECT_TRUE(CheckAppTitle(required));
    EXPECT_EQ(Stored(u"AppTitle"_s), u"Orlanda");
    // The second check meets the program's own title and passes without a box.
    EXPECT_TRUE(CheckAppTitle(required));
    EXPECT_EQ(told.boxes, QStringList());

    // The title of another program must lead to a refusal and stay in place. Overwriting it would
    // let the next check pass.
    db.StoreOwnSetting(u"AppTitle"_s, u"Goldwey"_s);
    EXPECT_FALSE(CheckAppTitle(required));
    EXPECT_EQ(Stored(u"AppTitle"_s), u"Goldwey");
    EXPECT_EQ(told.boxes.value(0),
              u"Данная база данных \"%1\" не является родной для приложения "
              u"\"Orlanda\". Она для приложения Goldwey."_s.arg(path));
}

TEST_F(Versions, MissingTablesAreNamedAlsoWhileTheProgramStarts) {
    // The refusal has to be shown even while the host reports that the program is starting.
    screen.starting = true;
    EXPECT_TRUE(CheckAppTitle(required));
    // Another file, chosen after the first one.
    const QString empty = folder.filePath(u"Пустая.mdb"_s);
    DbFile::Create(empty);
    // The same connection object is pointed at the new file, so the check reads the empty database
    // without being told of the change.
    db.Con().Close();
    db.Con().Open(empty);
    EXPECT_FALSE(CheckAppTitle(required));
    EXPECT_TRUE(told.boxes.value(0).endsWith(
        u"\"Orlanda\". Обязательная таблица tblMain в базе данных не найдена! Обязательная таблица "
        u"tblSettings в базе данных не найдена!"))
        << told.boxes.value(0).toStdString();
    // With no required tables the empty file is still refused, so the list is not the only
    // condition.
    EXPECT_FALSE(CheckAppTitle({}));
}

TEST_F(Versions, ALockedDatabaseIsNotTakenForAForeignOne) {
    Connection other;
    other.Open(path);
    // The exclusive lock makes reads through the other connection fail while it is held.
    other.File().Run("BEGIN EXCLUSIVE");
    // With no waiting time SQLite reports the lock at once instead of holding up the test.
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    // A title that can't be read proves nothing about the owner, so the error is shown but the
    // database stays usable. The version check below likewise passes without a question.
    EXPECT_TRUE(CheckAppTitle(required));
    EXPECT_TRUE(told.boxes.value(0).startsWith(u"ОШИБКА: "));
    EXPECT_TRUE(CheckAppVersion(u"3.27"_s));
    EXPECT_EQ(told.questions, QStringList());
}

TEST_F(Versions, ANewerProgramClosesTheDatabaseToOlderOnes) {
    // Versions are compared part by part as numbers: 3.9 is older than 3.27 because 9 < 27, though
    // as text it would sort later. 5 and 5.0 are equal, so the stored 5 isn't rewritten. An older
    // or empty version is raised to the running one, a newer one stays and bars the program.
    const struct {
        QString stored;
        QString running;
        bool mayUse;
        QString after;
    } cases[] = {
        {{}, u"3.27"_s, true, u"3.27"_s},         {u"3.20"_s, u"3.27"_s, true, u"3.27"_s},
        {u"3.9"_s, u"3.27"_s, true, u"3.27"_s},   {u"5"_s, u"5.0"_s, true, u"5"_s},
        {u"3.30"_s, u"3.27"_s, false, u"3.30"_s}, {u"4.10"_s, u"3.27"_s, false, u"4.10"_s},
    };
    // A yes opens the download address, which gives two addresses for the two refused rows.
    told.answer = true;
    for (const auto& [stored, running, mayUse, after] : cases) {
        db.StoreOwnSetting(u"AppVersion"_s, stored);
        EXPECT_EQ(CheckAppVersion(running), mayUse) << stored.toStdString();
        EXPECT_EQ(Stored(u"AppVersion"_s), after) << stored.toStdString();
    }
    // The second question belongs to the last row, 4.10.
    EXPECT_TRUE(told.questions.value(1).contains(u"\"Orlanda 4.10\", а ваша текущая версия 3.27."));
    EXPECT_EQ(screen.addresses.size(), 2);
    EXPECT_TRUE(screen.addresses.value(0).endsWith(u"/Orlanda.htm"));
    // The last row left 4.10 in the database. A no is refused as well, but opens nothing, so the
    // count stays at two.
    told.answer = false;
    EXPECT_FALSE(CheckAppVersion(u"3.27"_s));
    EXPECT_EQ(screen.addresses.size(), 2);
}

TEST_F(Versions, TheSizeIsShownInKilobytes) {
    UpdateDatabaseSize();
    // Integer division rounds down, so 2047 bytes would be shown as 1 Kb.
    const QString kilobytes = QString::number(QFileInfo(path).size() / 1024);
    EXPECT_EQ(screen.panels,
              QStringList(u"DatabaseSize|%1 Kb|Размер базы данных"_s.arg(kilobytes)));
}
