#include "ui/services/shell.h"

#include "ui/user.h"
#include "ui/windows/wait.h"
#include "util/messages.h"

#include <QDesktopServices>
#include <QFile>
#include <QTemporaryDir>
#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

class Desktop : public QObject {
    Q_OBJECT

public:
    Desktop() {
        for (const QString& scheme : {u"file"_s, u"http"_s, u"mailto"_s})
            QDesktopServices::setUrlHandler(scheme, this, "Open");
    }
    ~Desktop() override {
        for (const QString& scheme : {u"file"_s, u"http"_s, u"mailto"_s})
            QDesktopServices::unsetUrlHandler(scheme);
    }
    Q_SLOT void Open(const QUrl& url) { opened += url.toString(); }

    QStringList opened;
};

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
    EXPECT_TRUE(OpenFileInShell(letter));
    EXPECT_TRUE(OpenFileInShell(folder.path()));
    EXPECT_EQ(desktop.opened, (QStringList{u"file://"_s + letter, u"file://"_s + folder.path()}));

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
    EXPECT_TRUE(OpenAddress(u"mailto:doctor@example.org"_s));
    EXPECT_EQ(desktop.opened,
              (QStringList{u"http://www.example.org/цены"_s, u"mailto:doctor@example.org"_s}));
}

#include "shell_test.moc"
