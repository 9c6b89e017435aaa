/*
 * Builds a small practice on a PostgreSQL server and makes it the current database for as long as
 * the object lives. The constructor redirects the shared CDb instance to the server, creates the
 * tables, a view and rows, and the destructor puts the shared state back. Tests that use it
 * therefore depend on its lifetime, and it must not overlap with another user of the same
 * connection.
 */
#pragma once

#include "db/cdb.h"
#include "postgres/postgresdatabase.h"

/// Opens a practice on a real server in place of whatever is open: three patients with their visits
/// and drugs, an administrator (1) and an ordinary user (2).
struct ServerPractice {
    ServerPractice() {
        using namespace Qt::StringLiterals;
        CDb& db = CDb::Instance();
        // The old connection is closed before the server takes it over, and the engine is switched
        // before any statement runs.
        db.Con().Close();
        database.Open(db.Con());
        db.SetDbEngine(Engine::SqlServer);
        // Goes in place of %1 in the tables that number their own records; the settings and the
        // link table have no such column.
        const QString key = u"ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY"_s;
        // Runs in this order: tables, then the view on them, then rows. The numbers come from the
        // order of insertion, so the three patients become 1 to 3 and their visits cost 100, 200
        // and 300.
        for (const QString& sql : {
                 u"CREATE TABLE tblSettings (SettingName TEXT(255), SettingValue LONGTEXT)"_s,
                 u"CREATE TABLE tblUsers (%1, UserName TEXT(50), UserRole TEXT(50), "
                 u"UserPassword TEXT(255), Dead YESNO NOT NULL DEFAULT 0)"_s.arg(key),
                 u"CREATE TABLE tblMain (%1, Name TEXT(50), City TEXT(50), Born DATETIME, "
                 u"Paid YESNO NOT NULL DEFAULT 0, Spent CURRENCY)"_s.arg(key),
                 u"CREATE TABLE tblVisits (%1, MainID INTEGER, Price CURRENCY)"_s.arg(key),
                 u"CREATE TABLE tblDrugs (%1, Drug TEXT(50))"_s.arg(key),
                 u"CREATE TABLE tblMain_tblDrugs (MainTableID INTEGER, BoundID INTEGER)"_s,
                 u"CREATE TABLE tblUpdatesHistory (%1, UpdateTime DATETIME, TableName TEXT(50), "
                 u"FieldName TEXT(50), OldValue TEXT(255), NewValue TEXT(255), "
                 u"KeyFieldID INTEGER, UserID INTEGER)"_s.arg(key),
                 u"CREATE VIEW qdfMain AS SELECT tblMain.*, LEN(Name) AS NameCalc FROM tblMain"_s,
                 u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Анна', 'Администратор')"_s,
                 u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Ольга', 'Пользователь')"_s,
                 u"INSERT INTO tblMain (Name, City, Paid) VALUES ('Иванов', 'Тверь', True)"_s,
                 u"INSERT INTO tblMain (Name, City) VALUES ('Петров', 'Клин')"_s,
                 u"INSERT INTO tblMain (Name, City) VALUES ('Сидоров', 'Тверь')"_s,
                 u"INSERT INTO tblVisits (MainID, Price) SELECT ID, ID * 100 FROM tblMain"_s,
                 u"INSERT INTO tblDrugs (Drug) VALUES ('Йод')"_s,
                 u"INSERT INTO tblMain_tblDrugs (MainTableID, BoundID) VALUES (1, 1)"_s,
             })
            db.Con().Execute(sql);
        // Comes last, when the tables and the view exist.
        db.RefreshDictionary();
    }
    // CDb is a singleton and outlives this object, so engine, permissions and user must be reset,
    // or they would carry over into the next test. No file is reopened here.
    ~ServerPractice() {
        CDb& db = CDb::Instance();
        db.Con().Close();
        db.SetDbEngine(Engine::File);
        db.SetPermissions({});
        db.SetNoUser();
    }

    // Members are destroyed after the destructor body, so the connection is already closed when
    // this one goes.
    PostgresDatabase database;
};
