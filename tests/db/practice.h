/*
 * Gives database tests a fresh temporary database and a host that answers dialogs from plain
 * fields. A test derives from the fixture, sets the host's answers, runs the code and then reads
 * back the database or what the host has noted. The CDb instance is shared by the whole process,
 * so the fixture undoes its own changes to it at the end of a test.
 */
#pragma once

#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/choices.h"
#include "db/silenthost.h"
#include "util/values_print.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

/// What the program above would keep and show.
struct FakeHost : SilentHost {
    FakeHost() { Install(this); }

    QString ChooseFileToOpen(const FileChoice&) override { return chosenFile; }
    QString ChooseFileToSave(const FileChoice&) override { return chosenFile; }
    QString ChooseFromList(const ListChoice&) override { return chosenItem; }
    // Keeps the offered items before answering, so a test can check what the user would have seen.
    // The answer is an empty optional unless the test sets one.
    std::optional<Checked> ChooseChecked(const ChecklistChoice& choice) override {
        offered = choice.items;
        return checked;
    }
    bool CommitAllGrids() override { return !rowIsRefused; }
    // Texts pile up across calls, unlike the offered items, which hold the last list alone.
    QString AskNewPassword(const QString& text) override {
        passwordTexts += text;
        return newPassword;
    }
    void RefreshTabs() override { ++refreshedTabs; }
    void ExitApp(bool) override { ++exits; }
    bool IsShuttingDown() const override { return shuttingDown; }
    bool IsStarting() const override { return starting; }

    QString chosenFile;
    QString chosenItem;
    std::optional<Checked> checked;
    QStringList offered;
    QStringList passwordTexts;
    QString newPassword;
    int refreshedTabs = 0;
    int exits = 0;
    bool rowIsRefused = false;
    bool starting = false;
    bool shuttingDown = false;
};

/// The program with a small database open: patients with their view, visits without one, two
/// administrators and a guest.
struct Practice : testing::Test {
    Practice() {
        using namespace Qt::StringLiterals;
        DbFile::Create(path);
        db.Con().Open(path);
        Transaction transaction(db.Con());
        // The order of the user rows fixes their IDs: the guest gets 1 and the administrators 2
        // and 3. Tests rely on these numbers.
        for (const QString& sql : {
                 u"CREATE TABLE tblSettings (SettingName TEXT(255) WITH COMP NOT NULL, "
                 u"SettingValue LONGTEXT WITH COMP)"_s,
                 u"CREATE UNIQUE INDEX SettingName ON tblSettings (SettingName)"_s,
                 u"CREATE TABLE tblUsers (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"UserName TEXT(50) WITH COMP, UserRole TEXT(50) WITH COMP)"_s,
                 u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Гость', 'Гость')"_s,
                 u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Анна', 'Администратор')"_s,
                 u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Пётр', 'Администратор')"_s,
                 u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"Born DATETIME, Name TEXT(50) WITH COMP, City TEXT(50) WITH COMP, "
                 u"Paid YESNO NOT NULL DEFAULT 0)"_s,
                 u"CREATE TABLE tblVisits (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"MainID INTEGER, Price CURRENCY, Notes LONGTEXT WITH COMP)"_s,
                 u"CREATE VIEW qdfMain AS SELECT tblMain.*, LEN([Name]) AS NameCalc FROM tblMain"_s,
             })
            db.Con().Execute(sql);
        transaction.Commit();
    }
    // Runs before the members are destroyed, so the database is closed by the time the temporary
    // folder is removed. The user and the multiuser switch would otherwise carry over into the
    // next test.
    ~Practice() override {
        db.Con().Close();
        db.SetNoUser();
        db.SetMultiuserOn(false);
    }

    QVariant Value(const QString& sql) { return db.Con().QueryValue(sql); }
    // A failed ASSERT leaves this function but not the calling test, which goes on with the
    // failure recorded.
    void Set(const QString& name, const QString& value) {
        ASSERT_TRUE(db.UpdateDbSetting(name, value));
    }
    /// As it stands in the table; empty when there is no row.
    QString Stored(const QString& name) {
        return Value(QStringLiteral("SELECT SettingValue FROM tblSettings WHERE SettingName = '%1'")
                         .arg(name))
            .toString();
    }

    // Members are built in this order: the path needs the folder, and the host is installed before
    // the constructor body opens the database.
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("База.mdb"));
    FakeHost host;
    CDb& db = CDb::Instance();
};
