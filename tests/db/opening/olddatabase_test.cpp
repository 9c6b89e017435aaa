#include "db/fulldisk.h"
#include "db/messagelog.h"
#include "db/openingscreen.h"
#include "db/practice.h"
#include "db/schema/design/fielddesign.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/upgrade.h"
#include "util/files/paths.h"
#include "util/product.h"
#include "util/values/clock.h"

#include <QDir>
#include <QFile>

using namespace Qt::StringLiterals;

namespace {

const QString samples = QStringLiteral(TESTS_FOLDER "/data/jetfile/");

struct ConversionScreen : OpeningScreen {
    ConversionScreen() { Install(this); }

    void ShowProgressStep(const QString&) override {}
    void ReviewMenuItems() override {}
    void RefreshStatusBarPanels() override {}
    QString ChooseDatabase() override { return {}; }
    std::optional<ServerAccess> AskServerAccess() override { return {}; }
    std::optional<CDb::User> SignIn() override { return {}; }
    void CloseTables() override {}
    void OpenTables() override {}
    bool ShowConversion(int percent, const QString&) override {
        isShown = percent < 100;
        return !cancels;
    }

    bool cancels = false;
    bool isShown = false;
};

struct ChoiceLog : MessageLog {
    int AskWhich(const QString& question, const QStringList&) override {
        questions += question;
        return answer ? choice : -1;
    }

    int choice = 0;
};

/// A practice that has brought its old database, while the program has another one open.
struct BroughtDatabase : Practice {
    BroughtDatabase() {
        EXPECT_TRUE(QFile::copy(samples + u"practice.mdb"_s, old));
        QFile::setPermissions(old, QFile::ReadOwner);
        before = Bytes();
        messages.answer = true;
    }
    ~BroughtDatabase() override {
        EXPECT_EQ(Bytes(), before);
        EXPECT_FALSE(screen.isShown);
        db.CloseConnection();
    }

    QByteArray Bytes() const {
        QFile file(old);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    void Replace(const QByteArray& bytes) {
        QFile::remove(old);
        QFile file(old);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(before = bytes);
    }
    QStringList Files() const { return QDir(home.path()).entryList(QDir::Files, QDir::Name); }

    QTemporaryDir home;
    const QString old = home.filePath(u"Клиника.mdb"_s);
    const QString converted = home.filePath(u"Клиника (2).mdb"_s);
    QByteArray before;
    DataFolderForTests dataFolder{folder.path()};
    // A week after its last check the old database would be checked again, and its faults told.
    const Values::ClockForTests clock{QDateTime({2026, 12, 27}, {12, 0})};
    ChoiceLog messages;
    ConversionScreen screen;
};

}  // namespace

TEST_F(BroughtDatabase, IsConvertedAndOpenedLikeAnyOther) {
    db.ConnectToDb({.path = old});
    EXPECT_EQ(db.DbName(), converted);
    EXPECT_EQ(messages.questions.size(), 1);
    EXPECT_EQ(messages.errors, QStringList());
    ASSERT_EQ(messages.boxes.size(), 1);
    EXPECT_TRUE(messages.boxes[0].contains(u"tblExams: 425 и 425"_s));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM qdfExams"_s), 425);
    // The upgrade steps have run, and the names of settings are unique now.
    EXPECT_EQ(Stored(u"DbVersion"_s), QString::number(NewestDbVersion));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName = 'AppVersion'"_s), 1);
    EXPECT_EQ(QFile::permissions(converted) & (QFile::ReadGroup | QFile::ReadOther), 0)
        << "more people could read the patients than before";
}

TEST_F(BroughtDatabase, StaysClosedWhenTheUserWantsThatOrItCannotBeRead) {
    QFile grown(samples + u"grown.mdb"_s);
    ASSERT_TRUE(grown.open(QFile::ReadOnly));
    const auto stored = [](QStringView text) {
        return QByteArray(reinterpret_cast<const char*>(text.utf16()), 2 * text.size());
    };
    const QByteArray foreign = grown.readAll().replace(stored(u"Orlanda"), stored(u"Goldwey"));
    const struct {
        const char* what;
        QByteArray bytes;
        bool answer;
        bool cancels;
        QString told;
        int questions;
    } cases[] = {
        {"No", before, false, false, {}, 1},
        {"Cancel", before, true, true, {}, 1},
        {"another program's", foreign, true, false, u"Goldwey"_s, 0},
        {"damaged", before.first(before.size() / 2), true, false, u"повреждён"_s, 0},
        {"only its beginning", before.first(4096), true, false, u"повреждён"_s, 0},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        Replace(each.bytes);
        messages.answer = each.answer;
        messages.questions.clear();
        messages.boxes.clear();
        screen.cancels = each.cancels;
        db.ConnectToDb({.path = old});
        EXPECT_EQ(db.DbName(), path) << "the other database stays open";
        EXPECT_EQ(messages.questions.size(), each.questions);
        EXPECT_EQ(messages.boxes.size(), each.told.isEmpty() ? 0 : 1);
        EXPECT_TRUE(messages.boxes.value(0).contains(each.told))
            << messages.boxes.value(0).toStdString();
        EXPECT_EQ(Files(), QStringList{u"Клиника.mdb"_s});
    }
}

TEST_F(BroughtDatabase, LeavesNothingOnAFullDisk) {
    {
        const FullDisk disk(300'000);
        db.ConnectToDb({.path = old});
    }
    EXPECT_EQ(db.DbName(), path);
    ASSERT_EQ(messages.boxes.size(), 1);
    EXPECT_TRUE(messages.boxes[0].contains(u"не создана"_s)) << messages.boxes[0].toStdString();
    EXPECT_EQ(Files(), QStringList{u"Клиника.mdb"_s});
}

TEST_F(BroughtDatabase, MayHaveAHigherVersionAndKeepsItsCalculatedDefaults) {
    QFile grown(samples + u"grown.mdb"_s);
    ASSERT_TRUE(grown.open(QFile::ReadOnly));
    Replace(grown.readAll());
    db.ConnectToDb({.path = old});
    EXPECT_EQ(db.DbName(), converted);
    EXPECT_EQ(Stored(u"AppVersion"_s), QString(ProductVersion));
    EXPECT_EQ(Stored(u"tblMain.Since.DefaultValue"_s), u"Текущая дата и время");
}

TEST_F(BroughtDatabase, ShowsEveryPatientAlthoughOneFormulaIsNotUnderstood) {
    // The formula stands in a view and in the settings.
    const QString formula = u"Trim([LastName] & ' ' & [FirstName] & ' ' & [MiddleName])"_s;
    const QString strange = QString(formula).replace(u"Trim"_s, u"Fold"_s);
    const auto wide = [](const QString& text) {
        return QByteArray(reinterpret_cast<const char*>(text.utf16()), 2 * text.size());
    };
    Replace(QByteArray(before)
                .replace(formula.toLatin1(), strange.toLatin1())
                .replace(wide(formula), wide(strange)));
    db.ConnectToDb({.path = old});
    EXPECT_EQ(messages.errors, QStringList());
    EXPECT_TRUE(messages.boxes.value(0).contains(u"qdfMain.FullNameCalc = (Fold("_s))
        << messages.boxes.value(0).toStdString();
    EXPECT_EQ(Value(u"SELECT COUNT(AgeCalc) FROM qdfMain"_s), 60);
    EXPECT_EQ(Value(u"SELECT COUNT(FullNameCalc) FROM qdfMain"_s), 0);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM qdfExams"_s), 425);

    const int settings = Value(u"SELECT COUNT(*) FROM tblSettings"_s).toInt();
    FieldDesign field = LoadField(u"qdfMain"_s, u"FullNameCalc"_s);
    EXPECT_EQ(field.properties.formula, strange);
    field.properties.formula = formula;
    SaveField(field);
    EXPECT_EQ(Value(u"SELECT COUNT(FullNameCalc) FROM qdfMain"_s), 60);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), settings);
}

TEST_F(BroughtDatabase, LeadsTheNextColleagueToTheSameRecords) {
    db.ConnectToDb({.path = old});
    db.Con().Execute(u"INSERT INTO tblMain (LastName) VALUES ('Новая')"_s);
    db.ConnectToDb({.path = path});

    messages.questions.clear();
    db.ConnectToDb({.path = old});
    EXPECT_EQ(db.DbName(), converted);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 61);
    ASSERT_EQ(messages.questions.size(), 1);
    EXPECT_TRUE(messages.questions[0].contains(u"Клиника (2).mdb"_s));
    EXPECT_FALSE(messages.questions[0].contains(u"изменился"_s));

    // Somebody went on in the old file.
    db.ConnectToDb({.path = path});
    Replace(before + QByteArray(4096, '\0'));
    messages.questions.clear();
    messages.answer = false;
    db.ConnectToDb({.path = old});
    EXPECT_EQ(db.DbName(), path);
    ASSERT_EQ(messages.questions.size(), 1);
    EXPECT_TRUE(messages.questions[0].contains(u"изменился"_s));
    messages.answer = true;
    messages.choice = 1;
    db.ConnectToDb({.path = old});
    EXPECT_EQ(db.DbName(), home.filePath(u"Клиника (3).mdb"_s));
}

TEST_F(BroughtDatabase, CanBeRestoredAsABackup) {
    host.chosenFile = old;
    RestoreBackup();
    EXPECT_EQ(db.DbName(), path);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 60);
    EXPECT_TRUE(QFile::exists(path + u".bak"_s));
}

TEST_F(BroughtDatabase, LeadsToTheDatabaseInUseAfterItsRestoreToo) {
    db.ConnectToDb({.path = old});
    host.chosenFile = old;
    RestoreBackup();
    EXPECT_TRUE(QFile::exists(converted + u".bak"_s));
    db.ConnectToDb({.path = path});
    db.ConnectToDb({.path = old});
    EXPECT_EQ(db.DbName(), converted);
}
