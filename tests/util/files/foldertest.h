#pragma once

#include "util/files/paths.h"
#include "util/messages.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStringList>
#include <QTemporaryDir>

#include <gtest/gtest.h>

/// Keeps what the user would have seen, and answers every question with `answer`.
class RecordedMessages : public SilentMessages {
public:
    RecordedMessages() : m_previous(Install(this)) {}
    ~RecordedMessages() override { Install(m_previous); }

    void ShowStatus(const QString& text, double) override { statuses << text; }
    void ShowMessage(const QString& text, Icon, const QString& title) override {
        boxes << title + u'|' + text;
    }
    void ShowErrorMessage(const QString& place, const std::exception& error,
                          const ErrorReport&) override {
        boxes << place + u'|' + QString::fromUtf8(error.what());
    }
    bool AskYesNo(const QString& question, const QString&) override {
        boxes << question;
        return answer;
    }

    QStringList statuses;
    QStringList boxes;
    bool answer = true;

private:
    Messages* m_previous;
};

/// A folder of its own for every test, which is the data folder too.
class FolderTest : public testing::Test {
protected:
    QString Folder() const { return m_folder.path(); }
    QString Path(const char* name) const { return m_folder.filePath(QString::fromUtf8(name)); }
    void Write(const char* name, const QByteArray& bytes = "x") const {
        QFile file(Path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        ASSERT_EQ(file.write(bytes), bytes.size());
    }
    QByteArray Read(const char* name) const {
        QFile file(Path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("(no file)");
    }
    /// All names in the folder, temporary and hidden ones too.
    std::string Names() const {
        const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        return QDir(Folder()).entryList(all, QDir::Name).join(u' ').toStdString();
    }

private:
    QTemporaryDir m_folder;
    DataFolderForTests m_dataFolder{m_folder.path()};

protected:
    RecordedMessages messages;
};
