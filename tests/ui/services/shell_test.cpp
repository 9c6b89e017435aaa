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
    EXPECT_TRUE(RunStoredCommand(program + u" /a \"b c\" $(touch x);"_s, {.seconds = 0}));
    for (int i = 0; i < 100 && !QFile(program + u".args"_s).size(); ++i)
        Pause(0.02);
    QFile arguments(program + u".args"_s);
    ASSERT_TRUE(arguments.open(QIODevice::ReadOnly));
    EXPECT_EQ(arguments.readAll(), "/a|b c|$(touch|x);|");

    EXPECT_TRUE(RunStoredCommand(letter));
    EXPECT_EQ(desktop.Opened(), letter);

    EXPECT_FALSE(OpenFileInShell(folder.filePath(u"нет.doc"_s)));
    EXPECT_FALSE(OpenFileInShell(folder.path(), {.foldersAllowed = false}));
    EXPECT_EQ(told.messages.size(), 2);
    EXPECT_EQ(told.messages[0], u"Файл \"%1\" не найден!"_s.arg(folder.filePath(u"нет.doc"_s)));
}

// What a record or a stranger's database names must not run on this machine.
TEST(Shell, ALinkStartsNoProgramInAnyDisguise) {
    const QTemporaryDir folder;
    Desktop desktop;
    Told told;
    const QString script = Write(folder, u"отчёт"_s, "#!/bin/sh\ntouch \"$0.ran\"\n");
    const QString picture = folder.filePath(u"снимок.jpg"_s);
    QFile::link(Write(folder, u"a.desktop"_s, "[Desktop Entry]\nExec=touch x"), picture);
    QStringList refused{script,
                        script + u" /c x"_s,
                        u"/usr/bin/env /bin/sh -c \"touch x\""_s,
                        Write(folder, u"Анализы"_s, "[Desktop Entry]\nType=Application\n"),
                        Write(folder, u"b.jar"_s, "PK"),
                        Write(folder, u"c.exe"_s, "MZ"),
                        picture};
    for (const QString& path : refused)
        EXPECT_FALSE(OpenFileInShell(path)) << path.toStdString();
    for (const QString& address :
         {QUrl::fromLocalFile(script).toString(), u"steam://run/1"_s, u"vnc://host"_s}) {
        EXPECT_FALSE(OpenAddress(address)) << address.toStdString();
        refused += address;
    }
    EXPECT_EQ(told.messages.size(), refused.size());
    EXPECT_TRUE(told.messages[0].startsWith(u"\"%1\" запускает программу"_s.arg(script)));

    const QString notes = Write(folder, u"заметки.txt"_s, "#!/bin/sh");
    EXPECT_TRUE(OpenAddress(QUrl::fromLocalFile(notes).toString()));
    EXPECT_EQ(desktop.Opened(), notes);
    EXPECT_FALSE(QFile::exists(script + u".ran"_s));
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
        QStringList(u"Файл \"отчёт.xlsx\" не открылся: для него нет программы, или она ждёт ответа "
                    u"в своём окне.\n\nФайл лежит в папке \"%1\"."_s.arg(folder.path())));
}
