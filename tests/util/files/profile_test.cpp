#include "util/files/profile.h"

#include "util/files/foldertest.h"

using namespace Qt::StringLiterals;

namespace {

using Profile = FolderTest;

const QString general = u"General"_s;
const QString database = u"База данных"_s;

}  // namespace

TEST_F(Profile, AValueIsReadFromItsSection) {
    const struct {
        const char *name, *text, *value;
    } cases[] = {
        {"other letter case", "[GENERAL]\r\nбаза ДАННЫХ = /a=b.mdb \r\n", "/a=b.mdb"},
        {"other section", "[Other]\nБаза данных=1\n[General]\n[More]\nБаза данных=2", "none"},
        {"comment", "[General]\n;База данных=1\nБаза данных=2", "2"},
        {"in quotes", "[General]\nБаза данных=\" a \"", " a "},
        {"empty", "[General]\nБаза данных=", "none"},
        {"code page 1251", "[General]\n\xC1\xE0\xE7\xE0 \xE4\xE0\xED\xED\xFB\xF5=\xDF", "Я"},
    };
    for (const auto& c : cases) {
        Write("Settings.ini", c.text);
        const QString value = GetProfileString(Path("Settings.ini"), general, database, u"none"_s);
        EXPECT_EQ(value.toStdString(), c.value) << c.name;
    }
    EXPECT_EQ(GetProfileString(Path("none.ini"), general, database, u"none"_s), u"none"_s);
}

TEST_F(Profile, SavingKeepsEverythingElse) {
    const struct {
        const char *name, *before, *after;
    } cases[] = {
        {"no file", nullptr, "[General]\nБаза данных=/new.mdb\n"},
        {"replaced", "; my notes\n[General]\nБаза данных=/old.mdb\nX=1\n",
         "; my notes\n[General]\nБаза данных=/new.mdb\nX=1\n"},
        {"new key", "[General]\nX=1\n\n[More]\nБаза данных=2",
         "[General]\nX=1\nБаза данных=/new.mdb\n\n[More]\nБаза данных=2\n"},
        {"new section, 1251", "[More]\r\nX=\xDF\r\n",
         "[More]\nX=Я\n[General]\nБаза данных=/new.mdb\n"},
    };
    for (const auto& c : cases) {
        if (c.before)
            Write("Settings.ini", c.before);
        EXPECT_TRUE(SaveProfileString(Path("Settings.ini"), general, database, u"/new.mdb"_s));
        EXPECT_EQ(Read("Settings.ini").toStdString(), c.after) << c.name;
    }
}

TEST_F(Profile, WhatIsSavedIsReadBack) {
    const QString file = Path("Settings.ini");
    for (const QString& value : {u" /a.mdb "_s, u"\"a\""_s, u"\""_s, u"[a]=;b"_s}) {
        EXPECT_TRUE(SaveProfileString(file, general, database, value));
        EXPECT_EQ(GetProfileString(file, general, database), value);
    }
    EXPECT_FALSE(SaveProfileString(file, general, database, u"a\n[General]"_s));
    EXPECT_FALSE(SaveProfileString(Path("no/folder.ini"), general, database, u"a"_s));
}

TEST_F(Profile, TheCommandLineNamesAProfile) {
    Write("My profile.ini");
    const QString path = Path("My profile.ini");
    EXPECT_EQ(GetProfileFileFromCommandLine(u" /My profile.ini /quiet"_s), path);
    EXPECT_EQ(GetProfileFileFromCommandLine(u"My profile.ini"_s), path);
    EXPECT_EQ(GetProfileFileFromCommandLine(path + u" /quiet"_s), path);
    EXPECT_EQ(GetProfileFileFromCommandLine(u"  "_s), QString());
    EXPECT_TRUE(messages.boxes.isEmpty());

    EXPECT_EQ(GetProfileFileFromCommandLine(u"/no/a.ini"_s), QString());
    EXPECT_EQ(messages.boxes.join(u'\n'), u"Orlanda|Профиль '/no/a.ini' не найден!"_s);
}
