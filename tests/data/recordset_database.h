/*
 * Builds a small database afresh for each test, in a temporary folder. The constructor creates the
 * file, opens it over two connections and fills it through the first; a test then opens
 * `recordset` on that one and can use `other` to play a second user. The view People gives rows
 * that come from two tables and have a computed column.
 */
#pragma once

#include "data/connection.h"
#include "data/dbfile.h"
#include "recordset_rows.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

/// People, each in a city, and links to people: a file that two programs have open.
struct RecordsetDatabase : testing::Test {
    RecordsetDatabase() {
        using namespace Qt::StringLiterals;
        DbFile::Create(path);
        connection.Open(path);
        other.Open(path);
        // The order matters: the cities get the IDs 1 and 2 that the persons refer to, and the
        // view follows its tables. Вера has no CityID, so the LEFT JOIN shows her with a null
        // city.
        const QString statements[] = {
            u"CREATE TABLE City (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
            u"City TEXT(50) WITH COMP NOT NULL DEFAULT \"\")"_s,
            u"CREATE TABLE Person (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
            u"Name TEXT(10) WITH COMP NOT NULL DEFAULT \"?\", CityID INTEGER, Born DATETIME, "
            u"Paid YESNO NOT NULL DEFAULT 0, Pic LONGBINARY)"_s,
            u"CREATE TABLE Link (PersonID INTEGER, Note TEXT(20) WITH COMP)"_s,
            u"INSERT INTO City (City) VALUES ('Ржев')"_s,
            u"INSERT INTO City (City) VALUES ('Тверь')"_s,
            u"INSERT INTO Person (Name, CityID, Born) VALUES ('Анна', 1, #1990-03-05#)"_s,
            u"INSERT INTO Person (Name, CityID) VALUES ('Борис', 2)"_s,
            u"INSERT INTO Person (Name, Paid) VALUES ('Вера', 1)"_s,
            u"CREATE VIEW People AS SELECT Person.ID, Person.Name, Person.CityID, City.City, "
            u"LEN(Person.Name) AS Letters FROM Person LEFT JOIN City ON Person.CityID = City.ID"_s,
        };
        Transaction transaction(connection);
        for (const QString& sql : statements)
            connection.Execute(sql);
        transaction.Commit();
    }

    /// Links to the persons 1, 2, 3 .. `count`, a power of two.
    void FillLinks(int count) {
        using namespace Qt::StringLiterals;
        Transaction transaction(connection);
        connection.Execute(u"INSERT INTO Link VALUES (1, 'n')"_s);
        // Each round copies the whole table with PersonID raised by the rows so far: for 4, {1}
        // becomes {1, 2} and then {1, 2, 3, 4}. This holds for an empty table; with a count of 1
        // the loop is skipped and one more row for person 1 is added.
        for (int filled = 1; filled < count; filled *= 2)
            connection.Execute(
                u"INSERT INTO Link SELECT PersonID + %1, Note FROM Link"_s.arg(filled));
        transaction.Commit();
    }
    void Open(const QString& sql, Recordset::CursorType cursor = Recordset::Keyset) {
        recordset.Open(sql, connection, cursor);
    }
    QVariant Value(const QString& sql) { return connection.QueryValue(sql); }

    // Declared first, so that it is destroyed last, after the recordset and both connections.
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("База.mdb"));
    Connection connection;
    Connection other;
    Recordset recordset;
};
