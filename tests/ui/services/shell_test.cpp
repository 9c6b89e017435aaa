#include "ui/services/shell.h"

#include "ui/desktop.h"
#include "util/messages.h"

#include <QFile>
#include <QTemporaryDir>
#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Told : SilentMessages {
    Told() : before(Install(this)) {}
    ~Told() override { Install(before); }
    void ShowMessage(const QString& text, Icon, const QString&) override { messages += text; }

    Messages* before;
    QStringList messages;
};

QString Write(const QTemporaryDir& folder, const QString& name, const QByteArray& text) {
    QFile file(folder.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
    // As every file on a network drive.
    file.setPermissions(file.permissions() | QFile::ExeOwner);
    return file.fileName();
}

}  // namespace

TEST(Shell, DocumentsGoToTheDesktopAndProgramsGetTheirArgumentsAsTheyAre) {
    const QTemporaryDir folder;
    Desktop desktop;
    Told told;
    const QString letter = Write(folder, u"письмо 1.txt"_s, "Здравствуйте");
    for (const QString& path : {letter, folder.path()}) {
        EXPECT_TRUE(OpenFileInShell(path));
        EXPECT_EQ(desktop.Opened(), path);
    }

    const QString program =
        Write(folder, u"программа.sh"_s, "#!/bin/sh\nprintf '%s|' \"$@\" > \"$0.args\"\n");
    EXPECT_TRUE(OpenFileInShell(program + u" /a \"b c\" $(touch x);"_s, {.seconds = 0}));
    for (int i = 0; i < 100 && !QFile(program + u".args"_s).size(); ++i)
        Pause(0.02);
    QFile arguments(program + u".args"_s);
    ASSERT_TRUE(arguments.open(QIODevice::ReadOnly));
    EXPECT_EQ(arguments.readAll(), "/a|b c|$(touch|x);|");

    EXPECT_FALSE(OpenFileInShell(folder.filePath(u"нет.doc"_s)));
    EXPECT_FALSE(OpenFileInShell(folder.path(), {.foldersAllowed = false}));
    EXPECT_EQ(told.messages.size(), 2);
    EXPECT_EQ(told.messages[0], u"Файл \"%1\" не найден!"_s.arg(folder.filePath(u"нет.doc"_s)));
}

TEST(Shell, AddressesNeedNoScheme) {
    Desktop desktop;
    EXPECT_TRUE(OpenAddress(u"www.example.org/цены"_s));
    EXPECT_EQ(QUrl(desktop.Opened()), QUrl(u"http://www.example.org/цены"_s));
    EXPECT_TRUE(OpenAddress(u"mailto:doctor@example.org"_s));
    EXPECT_EQ(desktop.Opened(), u"mailto:doctor@example.org"_s);
}

TEST(Shell, AMissingProgramIsToldWithThePlaceOfTheFile) {
    const QTemporaryDir folder;
    Desktop desktop(3);
    Told told;
    OpenFileInShell(Write(folder, u"отчёт.xlsx"_s, "PK"));
    for (int i = 0; i < 250 && told.messages.isEmpty(); ++i)
        Pause(0.02);
    EXPECT_EQ(
        told.messages,
        QStringList(u"Не нашлось программы, которая открывает \"отчёт.xlsx\".\n\nФайл лежит в "
                    u"папке \"%1\"."_s.arg(folder.path())));
}
