#pragma once

#include <QByteArray>
#include <QString>

#include <sqlite3.h>

#include <ctime>
#include <functional>
#include <stdexcept>

/// Returns the processor time that the work takes, so that other programs and the disk don't count.
inline double ProcessorMilliseconds(const std::function<void()>& work) {
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
}

/// SQLite as any C program uses it: each text prepared anew, literals included.
class PlainSqlite {
public:
    explicit PlainSqlite(const QString& path) {
        if (sqlite3_open(path.toUtf8().constData(), &m_handle) != SQLITE_OK)
            throw std::runtime_error("sqlite3_open");
    }
    ~PlainSqlite() { sqlite3_close(m_handle); }
    Q_DISABLE_COPY_MOVE(PlainSqlite)

    /// Steps through the rows and reads the first column of each.
    qint64 Run(const QByteArray& sql) {
        sqlite3_stmt* statement = nullptr;
        if (sqlite3_prepare_v2(m_handle, sql.constData(), int(sql.size()), &statement, nullptr) !=
            SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(m_handle));
        qint64 sum = 0;
        while (sqlite3_step(statement) == SQLITE_ROW)
            sum += sqlite3_column_bytes(statement, 0);
        if (sqlite3_finalize(statement) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(m_handle));
        return sum;
    }

private:
    sqlite3* m_handle = nullptr;
};
