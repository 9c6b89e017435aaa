// Measures changes of a field on ten rows and on a million. Adding and renaming must cost the same
// on both, and retyping at most three times what SQLite needs to copy the table.

#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/schema/design/fielddesign.h"
#include "measuring.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

void MakePatients(Connection& connection, int rows) {
    for (const QString& sql : {
             u"CREATE TABLE tblSettings (SettingName TEXT(255), SettingValue LONGTEXT)"_s,
             u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
             u"LastName TEXT(255), Card TEXT(255), Born DATETIME, Address TEXT(255))"_s,
             u"CREATE VIEW qdfMain AS SELECT ID, LastName, Card FROM tblMain"_s,
         })
        connection.Execute(sql);
    connection.File().Run(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
        QByteArray::number(rows) +
        ") INSERT INTO tblMain SELECT i, 'Иванов' || (i % 5000), i * 7, 20000 + i % 20000, "
        "'Тверь, улица Советская, дом ' || i % 90 FROM n");
    connection.Execute(u"CREATE INDEX LastName ON tblMain (LastName)"_s);
}

void Measure(const QString& path, int rows) {
    Connection& connection = CDb::Instance().Con();
    DbFile::Create(path);
    connection.Open(path);
    MakePatients(connection, rows);
    const auto save = [](const FieldDesign& field) {
        return ProcessorMilliseconds([&] { SaveField(field); });
    };
    const QString view = u"qdfMain"_s;
    const double adding = save(ProposeField(view));
    FieldDesign field = LoadField(view, u"LastName"_s);
    field.name = u"Surname"_s;
    const double renaming = save(field);
    field = LoadField(view, u"Card"_s);
    field.type = u"Числовой"_s;
    const double toNumber = save(field);
    field.type = u"Текстовый"_s;
    const double toText = save(field);
    const double copy = ProcessorMilliseconds(
        [&] { connection.File().Run("CREATE TABLE copy AS SELECT * FROM tblMain"); });
    connection.Close();
    std::printf("%8d %8.1f %8.1f %10.1f %8.1f %10.1f\n", rows, adding, renaming, toNumber, toText,
                copy);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    std::puts("    rows      add   rename  to number  to text  plain copy   (ms)");
    for (const int rows : {10, 1'000'000})
        Measure(folder.filePath(u"%1.mdb"_s.arg(rows)), rows);
}
