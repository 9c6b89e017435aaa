#pragma once

#include "ui/windows/wait.h"

#include <QFile>
#include <QTemporaryDir>
#include <QUrl>

/// Takes the place of the desktop's opener, and keeps what it was given. With an exit code other
/// than 0 it finds no program.
class Desktop {
public:
    explicit Desktop(int exitCode = 0) {
        QFile opener(m_folder.filePath(QStringLiteral("xdg-open")));
        opener.open(QIODevice::WriteOnly);
        opener.write("#!/bin/sh\nprintf '%s\\n' \"$1\" >> \"$0.log\"\nexit " +
                     QByteArray::number(exitCode) + '\n');
        opener.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", m_folder.path().toUtf8() + ':' + m_path);
    }
    ~Desktop() { qputenv("PATH", m_path); }

    /// Waits for the next path or address.
    QString Opened() {
        for (int i = 0; i < 250; ++i, Pause(0.02)) {
            QFile log(m_folder.filePath(QStringLiteral("xdg-open.log")));
            if (!log.open(QIODevice::ReadOnly) || !log.seek(m_read))
                continue;
            if (const QByteArray line = log.readLine(); line.endsWith('\n')) {
                m_read += line.size();
                return QString::fromUtf8(line.chopped(1));
            }
        }
        return {};
    }

private:
    QTemporaryDir m_folder;
    QByteArray m_path = qgetenv("PATH");
    qint64 m_read = 0;
};
