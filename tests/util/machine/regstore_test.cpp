#include "util/machine/regstore.h"

#include <QFile>
#include <QStandardPaths>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QString StorePath() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           u"/Orlanda/settings.json"_s;
}

}  // namespace

TEST(RegStore, KeysAreFreeTextsAndPlacesAreApart) {
    for (const QString& key : {u"frmMain"_s, u"Таблица \"Пациенты\""_s, u"a/b"_s, u"a\\b"_s,
                               u"/a//b"_s, u"[General]"_s, u"x=1;\r\n%20"_s, u" "_s}) {
        EXPECT_FALSE(RegSettingExists(key)) << key.toStdString();
        EXPECT_TRUE(SaveRegSetting(key, u"«1»\n"_s + key));
        EXPECT_EQ(GetRegSetting(key), u"«1»\n"_s + key);
    }
    EXPECT_TRUE(SaveRegSetting(u"frmMain"_s, u"2"_s, {.section = u"Other"_s}));
    EXPECT_TRUE(SaveRegSetting(u"frmMain"_s, u"3"_s, {.application = u"Other"_s}));
    EXPECT_EQ(GetRegSetting(u"frmMain"_s), u"«1»\nfrmMain"_s);
    EXPECT_EQ(GetRegSetting(u"frmMain"_s, {}, {.application = u"Orlanda"_s}), u"«1»\nfrmMain"_s);

    EXPECT_TRUE(DeleteRegSetting(u"frmMain"_s));
    EXPECT_EQ(GetRegSetting(u"frmMain"_s, u"default"_s), u"default"_s);
    EXPECT_TRUE(SaveRegSetting(u"frmMain"_s, {}));
    EXPECT_EQ(GetRegSetting(u"frmMain"_s, u"default"_s), u"default"_s) << "empty is missing";
    EXPECT_FALSE(SaveRegSetting({}, u"1"_s));
}

TEST(RegStore, ProgramsThatWriteAtOnceLoseNothing) {
    constexpr int programs = 4;
    constexpr int keys = 8;
    for (int program = 0; program < programs; ++program) {
        if (fork() == 0) {
            bool saved = true;
            for (int key = 0; key < keys; ++key)
                saved &= SaveRegSetting(u"%1.%2"_s.arg(program).arg(key), u"1"_s);
            _exit(saved ? 0 : 1);
        }
    }
    for (int program = 0; program < programs; ++program) {
        int status = 0;
        wait(&status);
        EXPECT_EQ(status, 0);
    }
    for (int program = 0; program < programs; ++program) {
        for (int key = 0; key < keys; ++key)
            EXPECT_TRUE(RegSettingExists(u"%1.%2"_s.arg(program).arg(key)));
    }
}

TEST(RegStore, AFileSpoiltByHandIsPutAside) {
    SaveRegSetting(u"frmMain"_s, u"1"_s);
    QFile file(StorePath());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("{ \"Orlanda\": oops");
    file.close();
    EXPECT_EQ(GetRegSetting(u"frmMain"_s, u"default"_s), u"default"_s);
    EXPECT_TRUE(SaveRegSetting(u"frmMain"_s, u"2"_s));
    EXPECT_EQ(GetRegSetting(u"frmMain"_s), u"2"_s);
    EXPECT_TRUE(QFile::exists(StorePath() + u".damaged"_s));
}
