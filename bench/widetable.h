/*
 * Makes the test table for a measurement: one transaction takes in the two tables and row after
 * row of patients, whose values are derived from the row number or fixed, so each run gets the
 * same data.
 */
#pragma once

#include "data/connection.h"

/// Fills an empty database with the table tblMain: invented patients with ten columns.
inline void MakeWideTable(Connection& connection, int patients) {
    using namespace Qt::StringLiterals;
    Transaction transaction(connection);
    connection.Execute(
        u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, SettingValue LONGTEXT)"_s);
    connection.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"LastName TEXT(50), FirstName TEXT(50), Address TEXT(100), Phone TEXT(20), Born DATETIME, "
        u"Seen DATETIME, Debt CURRENCY, Weight DOUBLE, Paid YESNO NOT NULL)"_s);
    for (int i = 1; i <= patients; ++i) {
        // Row 7 gets the phone 89007, the birth year 1937, the debt 7.5, the weight 67.1 and -1,
        // the Yes of Access, for Paid.
        connection.Execute(
            u"INSERT INTO tblMain (LastName, FirstName, Address, Phone, Born, Seen, Debt, Weight, "
            u"Paid) VALUES ('Иванова %1', 'Мария', 'Тверь, ул. Советская, %2', '8900%1', "
            u"#%3-03-05#, #2024-05-06 10:15:00#, %2.5, 6%2.1, %4)"_s.arg(i)
                .arg(i % 500)
                .arg(1930 + i % 90)
                .arg(-(i % 2)));
    }
    transaction.Commit();
}
