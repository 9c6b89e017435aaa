// Makes a thousand Word documents from the default template of the demonstration's patients, with
// their photographs and examinations, as files and as pages of one file. The times are processor
// time. The exit code is 1 when a target is missed.
//
//     build/release/bin/bench-documents

#include "db/cdb.h"
#include "demo/demodatabase.h"
#include "measuring.h"
#include "office/word/defaultwordtemplate.h"
#include "office/word/wordbytemplate.h"

#include <QTemporaryDir>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr int documents = 1000;
constexpr double targetMilliseconds = 10'000;

bool Measure(const char* what, const std::function<bool()>& work) {
    bool succeeded = false;
    const double time = ProcessorMilliseconds([&] { succeeded = work(); });
    std::printf("%d %s: %.0f ms%s\n", documents, what, time, succeeded ? "" : ", FAILED");
    return succeeded && time < targetMilliseconds;
}

}  // namespace

int main() try {
    const QTemporaryDir folder;
    MakeDemoDatabase(folder.filePath(u"practice.mdb"_s));
    CDb& db = CDb::Instance();
    db.Con().Open(folder.filePath(u"practice.mdb"_s));
    db.SetNoUser();

    // A patient comes once for each examination, since the practice has fewer than a thousand.
    const QString sql =
        u"SELECT TOP %1 qdfMain.* FROM qdfMain INNER JOIN tblExams ON "
        u"tblExams.PatientID = qdfMain.ID ORDER BY tblExams.ID"_s.arg(documents);
    SourceLayout layout = SourceLayout::For(u"qdfMain"_s, sql);
    layout.AddSubTables();
    const RowSource patients(layout, sql);
    const QString model = CreateWordTemplate(patients, folder.filePath(u"template.docx"_s));
    const QString file = folder.filePath(u"document.docx"_s);

    bool good = patients.RowCount() == documents;
    good &= Measure("files", [&] {
        return ExportEachToWordByTemplate(patients, model,
                                          [&](const SourceRecord&) { return file; },
                                          {.captions = true, .totals = true});
    });
    good &= Measure("pages", [&] {
        return !ExportPagesToWordByTemplate(patients, model, OutputFile::Own(file)).isEmpty();
    });
    return good ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
