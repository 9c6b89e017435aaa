/*
 * Gives tests a real Jet database in a temporary folder, with three empty tables, and a lookup of
 * field names that asks the open connection. SetUp has to run before the lookup is of use.
 */
#pragma once

#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "sql/text/clauses.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

/// A small database, so that a rewritten text must not only look right but open.
struct Clinic : testing::Test {
    // Members are destroyed in reverse order, so the connection goes before the folder that holds
    // its file.
    QTemporaryDir folder;
    Connection connection;
    // Keeps a pointer to the fixture and must not outlive it. An unknown table gives an empty
    // list, not an error.
    FieldsOfTable fieldsOf = [this](const QString& table) {
        QStringList names;
        try {
            const QString sql = QStringLiteral("SELECT * FROM [%1]").arg(table);
            for (const Jet::ResultColumn& column : connection.Describe(sql).columns)
                names += column.name;
        } catch (const DbError&) {  // no such table
        }
        return names;
    };

    void SetUp() override {
        const QString path = folder.filePath(QStringLiteral("Клиника.mdb"));
        DbFile::Create(path);
        connection.Open(path);
        for (const char16_t* table :
             {u"tblMain (ID INTEGER, Name TEXT(50), Phone TEXT(50), Born DATETIME, CityID INTEGER)",
              u"tblCities (ID INTEGER, Name TEXT(50))",
              u"tblOrders (ID INTEGER, MainID INTEGER, Phone TEXT(50), Price DOUBLE, Qty INTEGER)"})
            connection.Execute(QStringLiteral("CREATE TABLE ") + QString::fromUtf16(table));
    }
};
