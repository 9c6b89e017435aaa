#pragma once

#include "db/practice.h"

#include <utility>

/// Patients with their visits and, many to many, their drugs.
struct Patients : Practice {
    /// `links`: keys of patients and their drugs.
    explicit Patients(std::initializer_list<std::pair<int, int>> links) {
        using namespace Qt::StringLiterals;
        db.SetNoUser();
        Transaction transaction(db.Con());
        for (const QString& sql : {
                 u"INSERT INTO tblMain (Name, City) VALUES ('Вера', 'Ржев')"_s,
                 u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Старица')"_s,
                 u"INSERT INTO tblMain (Name, City) VALUES ('Борис', 'Ржев')"_s,
                 u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 30)"_s,
                 u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 10)"_s,
                 u"INSERT INTO tblVisits (MainID, Price) VALUES (2, 20)"_s,
                 u"CREATE TABLE tblDrugs (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"Drug TEXT(50) WITH COMP)"_s,
                 u"INSERT INTO tblDrugs (Drug) VALUES ('Анальгин')"_s,
                 u"INSERT INTO tblDrugs (Drug) VALUES ('Йод')"_s,
                 u"CREATE TABLE tblMain_tblDrugs (MainTableID INTEGER, BoundID INTEGER)"_s,
             })
            db.Con().Execute(sql);
        for (const auto& [patient, drug] : links)
            db.Con().Execute(
                u"INSERT INTO tblMain_tblDrugs (MainTableID, BoundID) VALUES (%1, %2)"_s
                    .arg(patient)
                    .arg(drug));
        transaction.Commit();
    }
    ~Patients() override { db.SetPermissions({}); }
};
