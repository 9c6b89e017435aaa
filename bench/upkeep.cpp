// Measures the renumbering of a million examinations, each with a conclusion that links to it, and
// the making of new databases from them. The exit code is 1 when the renumbering takes more than
// ten seconds of processor time or breaks a link.

#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/upkeep/newdatabase.h"
#include "db/upkeep/sequentialkeys.h"
#include "measuring.h"
#include "util/files/paths.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr int examinations = 1'000'000;
constexpr double mostMilliseconds = 10'000;

// The rows go in before the indexes, so that the two large inserts needn't maintain them.
void MakePractice(CDb& db) {
    Connection& connection = db.Con();
    for (const QString& sql : {
             u"CREATE TABLE tblSettings (SettingName TEXT(255), SettingValue LONGTEXT)"_s,
             u"CREATE TABLE tblExams (ID AutoIncrement, PatientID INTEGER, ExamDate DATETIME, "
             u"Price CURRENCY, Findings LONGTEXT)"_s,
             u"CREATE TABLE tblConclusions (ID AutoIncrement, ExamID INTEGER, PatientID INTEGER, "
             u"Conclusion LONGTEXT)"_s,
         })
        connection.Execute(sql);
    // Leaves gaps in the numbers for the renumbering to close: the ID is i + i / 3 + 1, which
    // gives 2, 3, 5, 6, 7, 9 for i from 1 to 6. Each conclusion copies the PatientID of its
    // examination, which main compares after the renumbering.
    connection.File().Run(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
        QByteArray::number(examinations) +
        ") INSERT INTO tblExams SELECT i + i / 3 + 1, i * 7919 % 140000, 44000 + i % 1000, 1500, "
        "'Контуры ровные, структура однородная, очагов нет' FROM n;"
        "INSERT INTO tblConclusions SELECT NULL, ID, PatientID, 'Патологии не выявлено' "
        "FROM tblExams");
    db.Cat().EnsureIndexed(u"tblExams"_s, u"PatientID"_s);
    db.Cat().EnsureIndexed(u"tblConclusions"_s, u"ExamID"_s);
}

// Returns the time as well as printing it, so that the caller can hold it against a limit.
double Report(const char* name, const std::function<void()>& work) {
    const double milliseconds = ProcessorMilliseconds(work);
    std::printf("%-28s %8.0f ms\n", name, milliseconds);
    return milliseconds;
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    const DataFolderForTests dataFolder(folder.path());
    CDb& db = CDb::Instance();
    const QString path = folder.filePath(u"practice.mdb"_s);
    DbFile::Create(path);
    db.Con().Open(path);
    MakePractice(db);

    const StoredField key{u"tblExams"_s, u"ID"_s};
    // FindKeyLinks runs inside the measured work, so the search for the links counts towards the
    // limit too.
    bool succeeded =
        Report("renumbering", [&] { MakeSequential(key, FindKeyLinks(key)); }) <= mostMilliseconds;
    // A conclusion whose ExamID points to no examination, or to one of another patient, drops out
    // of the count, which then falls short of 1,000,000. The &= keeps an earlier failure.
    succeeded &= db.Con().QueryValue(
                     u"SELECT COUNT(*) FROM tblExams AS E INNER JOIN tblConclusions AS C "
                     u"ON C.ExamID = E.ID WHERE C.PatientID = E.PatientID"_s) == examinations;

    const QString target = folder.filePath(u"new.mdb"_s);
    // The times of the two new databases are only printed; a failure of either one still changes
    // the exit code.
    Report("new database, empty", [&] {
        succeeded &= CreateAccessDb({target, {u"tblExams"_s, u"tblConclusions"_s}});
    });
    Report("new database, rebuilt whole",
           [&] { succeeded &= CreateAccessDb({.path = target, .recreateStructure = true}); });
    // db is only a reference and isn't destroyed here, so the file is closed by hand before the
    // temporary folder goes.
    db.Con().Close();
    return succeeded ? 0 : 1;
}
