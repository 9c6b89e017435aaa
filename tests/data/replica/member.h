#pragma once

#include "data/catalogue.h"
#include "data/dbfile.h"
#include "data/recordset_rows.h"
#include "data/replica/replica.h"

#include <gtest/gtest.h>

/// One open file of a replica set.
struct Member : Connection {
    /// Makes a plain database with patients, links, settings and accounts.
    void Create(const QString& path) {
        using namespace Qt::StringLiterals;
        DbFile::Create(path);
        Open(path);
        Run(
            {u"CREATE TABLE tblMain (ID AutoIncrement, Zone INTEGER, Name TEXT(50) NOT NULL "
             u"DEFAULT '', Card TEXT(20), Photo LONGBINARY)"_s,
             u"CREATE UNIQUE INDEX Card ON tblMain (Card)"_s,
             u"CREATE TABLE tblLinks (Zone INTEGER, Name TEXT(50))"_s,
             u"CREATE TABLE tblSettings (SettingName TEXT(255), SettingValue MEMO)"_s,
             u"CREATE UNIQUE INDEX SettingName ON tblSettings (SettingName)"_s,
             u"CREATE TABLE tblUsers (ID AutoIncrement, UserPassword TEXT(50), "
             u"LastLoginTime DATETIME)"_s,
             u"CREATE VIEW qdfMain AS SELECT ID, Name FROM tblMain"_s,
             u"INSERT INTO tblMain (Zone, Name, Card) VALUES (1, 'Анна', '1')"_s,
             u"INSERT INTO tblMain (Zone, Name, Card) VALUES (2, 'Борис', '2')"_s,
             u"INSERT INTO tblSettings VALUES ('Concurrent', '1')"_s,
             u"INSERT INTO tblSettings VALUES ('Title', 'Клиника')"_s,
             u"INSERT INTO tblUsers (UserPassword) VALUES ('старый')"_s});
    }
    void CreateFrom(Member& source, const QString& path, const Replica::Options& options = {}) {
        Replica::CreateReplica(source, path, options);
        Open(path);
    }

    void Run(const QStringList& statements) {
        Transaction transaction(*this);
        for (const QString& sql : statements)
            Execute(sql);
        transaction.Commit();
    }
    std::string Select(const QString& sql) {
        Recordset rows;
        rows.Open(sql, *this, Recordset::Static);
        return Rows(rows).toStdString();
    }
    int Exchange(Member& other, Replica::Direction direction = Replica::Direction::Both) {
        return Replica::Synchronize(*this, other.Path(), direction);
    }
    /// Returns the declarations of all tables, indexes, triggers and views.
    std::string Structure() {
        // SQLite quotes a renamed field in an index in its own way.
        Statement all(File(),
                      "SELECT group_concat(replace(replace(replace(sql, '[', ''), ']', ''), '\"', "
                      "''), char(10)) FROM (SELECT sql FROM sqlite_schema ORDER BY name)");
        all.Step();
        return all.Text(0).toStdString();
    }
};

/// Returns the text of the error that the work ends with, or an empty text.
inline QString Refusal(const std::function<void()>& work) {
    try {
        work();
    } catch (const DbError& error) {
        return error.Text();
    }
    return {};
}
