// Measures changes of a field on ten rows and on a million. Adding and renaming must cost the same
// on both, and retyping at most three times what SQLite needs to copy the table.

#include "data/dbfile.h"
#include "data/sqlite/database.h"
#include "db/cdb.h"
#include "db/schema/design/fielddesign.h"
#include "measuring.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <cstdio>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Fields and their new types, in the order in which they are changed.
const std::pair<QString, QString> retypings[] = {
    {u"Card"_s, u"Числовой"_s},      {u"Card"_s, u"Числовой дробный"_s},
    {u"Card"_s, u"Числовой"_s},      {u"Card"_s, u"Текстовый"_s},
    {u"Weight"_s, u"Текстовый"_s},   {u"Weight"_s, u"Числовой дробный"_s},
    {u"Born"_s, u"Текстовый"_s},     {u"Born"_s, u"Дата и время"_s},
    {u"Observed"_s, u"Текстовый"_s}, {u"Observed"_s, u"Да/Нет"_s},
    {u"Observed"_s, u"Числовой"_s},  {u"Address"_s, u"Большой текст"_s},
    {u"Address"_s, u"Текстовый"_s},
};

void MakePatients(Connection& connection, int rows) {
    for (const QString& sql : {
             u"CREATE TABLE tblSettings (SettingName TEXT(255), SettingValue LONGTEXT)"_s,
             u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
             u"LastName TEXT(255), Card TEXT(255), Born DATETIME, Weight DOUBLE, "
             u"Observed BIT, Address TEXT(255))"_s,
             u"CREATE VIEW qdfMain AS SELECT ID, LastName, Card FROM tblMain"_s,
         })
        connection.Execute(sql);
    connection.File().Run(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
        QByteArray::number(rows) +
        ") INSERT INTO tblMain SELECT i, 'Иванов' || (i % 5000), i * 7, 20000 + i % 20000, "
        "40 + i % 800 / 10.0, -(i % 2), 'Тверь, улица Советская, дом ' || i % 90 FROM n");
    connection.Execute(u"CREATE INDEX LastName ON tblMain (LastName)"_s);
}

/// Returns the time that SQLite needs to copy the table, without its index, into another file.
double PlainCopy(const QString& path) {
    const QTemporaryDir folder;
    Database copy(folder.filePath(u"copy.mdb"_s), Database::Access::Create);
    copy.Run("ATTACH '" + path.toUtf8() + "' AS source");
    return ProcessorMilliseconds(
        [&] { copy.Run("CREATE TABLE copy AS SELECT * FROM source.tblMain"); });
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
    std::printf("%d rows: add %.1f ms, rename %.1f ms\n", rows, adding, renaming);
    for (const auto& [name, type] : retypings) {
        field = LoadField(u"tblMain"_s, name);
        const QString before = std::exchange(field.type, type);
        const double time = save(field);
        // Measured anew each time, because the load of the machine changes.
        const double copy = PlainCopy(path);
        std::printf("%8.1f ms %6.1f copies  %s -> %s\n", time, time / copy, qUtf8Printable(before),
                    qUtf8Printable(type));
    }
    connection.Close();
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    for (const int rows : {10, 1'000'000})
        Measure(folder.filePath(u"%1.mdb"_s.arg(rows)), rows);
}
