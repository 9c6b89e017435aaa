#include "ui/services/keyring.h"

#include <QDirIterator>
#include <QFile>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Keyring, WithoutAKeyringNothingIsKeptAnywhere) {
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    EXPECT_FALSE(Keyring().Write(u"MailPassword"_s, u"тайна-4711"_s));
    EXPECT_EQ(Keyring().Read(u"MailPassword"_s), QString());
    QDirIterator files(qEnvironmentVariable("HOME"), QDir::Files | QDir::Hidden,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(file.fileName());
        EXPECT_FALSE(file.readAll().contains("4711")) << qPrintable(file.fileName());
    }
}
