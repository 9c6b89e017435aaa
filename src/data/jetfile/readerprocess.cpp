/*
 * Reads a Jet file in a process of its own and answers on standard output with one JSON object per
 * line. ServeReader() first limits the process, then Work() checks the list of objects and either
 * sums up the file or copies it. A copy sends lines with its progress, and a line with the result
 * or the error comes last. The limits must come first, since they have to hold before a damaged
 * file is opened.
 */
#include "data/jetfile/readerprocess.h"

#include "data/dberror.h"
#include "data/jetfile/jetcopy.h"
#include "data/jetfile/jettable.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <algorithm>
#include <cstdio>
#include <sys/prctl.h>
#include <sys/resource.h>

using namespace Qt::StringLiterals;

namespace {

// The compact form has no line breaks, so the newline marks the end of an answer. Without the
// flush, progress could stay in the buffer of a pipe.
void Answer(const QJsonObject& answer) {
    const QByteArray line = QJsonDocument(answer).toJson(QJsonDocument::Compact) + '\n';
    std::fwrite(line.constData(), 1, line.size(), stdout);
    std::fflush(stdout);
}

/// Ends the process together with the program, and before a damaged file fills the memory.
void LimitProcess() {
    ::prctl(PR_SET_PDEATHSIG, SIGKILL);
#if !defined(__SANITIZE_ADDRESS__)
    // The file itself, of 2 GB at most, is mapped too.
    const rlimit memory = {.rlim_cur = 5ul << 30, .rlim_max = 5ul << 30};
    ::setrlimit(RLIMIT_AS, &memory);
#endif
    const rlimit noCoreFile = {};
    ::setrlimit(RLIMIT_CORE, &noCoreFile);
    // These would change how libmdb reads.
    for (const char* name : {"MDBOPTS", "MDBICONV", "MDBPATH", "MDB_JET3_CHARSET"})
        qunsetenv(name);
}

/// libmdb takes a page that it can't read for the end of the list, so tables could be missing.
void RequireAllObjects(JetFile& file) {
    MdbCatalogEntry* list = file.SystemTable("MSysObjects"_L1);
    if (!list)
        RefuseDamagedFile(u"список таблиц"_s);
    // The empty loop is the check: NextRow() throws when a row can't be read or rows are missing,
    // so the list must be read to its end.
    for (JetTable objects(file, *list); objects.NextRow();) {
    }
}

QString ReadOwner(JetFile& file, MdbCatalogEntry& settings) {
    JetTable table(file, settings);
    const auto find = [&](QStringView name) {
        const auto& columns = table.Columns();
        return std::ranges::find_if(columns,
                                    [&](const JetColumn& column) {
                                        return name.compare(column.name, Qt::CaseInsensitive) == 0;
                                    }) -
               columns.begin();
    };
    // A column that isn't found gives the number of columns, so the loop below doesn't run and the
    // owner stays empty.
    const auto name = find(u"SettingName");
    const auto value = find(u"SettingValue");
    const auto count = std::ssize(table.Columns());
    while (name < count && value < count && table.NextRow())
        if (table.Value(int(name)) == StoredValue(u"AppTitle"_s))
            if (const StoredValue owner = table.Value(int(value));
                std::holds_alternative<QString>(owner))
                return std::get<QString>(owner);
    return {};
}

QJsonObject Summary(JetFile& file) {
    QStringList tables;
    QString owner;
    for (MdbCatalogEntry* entry : file.Tables()) {
        tables += QString::fromUtf8(entry->object_name);
        if (tables.back() == u"tblSettings")
            owner = ReadOwner(file, *entry);
    }
    return {{ReaderWords::tables, QJsonArray::fromStringList(tables)}, {ReaderWords::owner, owner}};
}

// The arguments are the task, the old file and the target of a copy; each task but the summary
// copies.
QJsonObject Work(const QStringList& arguments) {
    JetFile file(arguments.value(1));
    RequireAllObjects(file);
    if (arguments.value(0) == ReaderWords::summary)
        return Summary(file);
    return CopyJetFile(file, arguments.value(2),
                       [](int percent, const QString& table) {
                           Answer({{ReaderWords::percent, percent}, {ReaderWords::table, table}});
                       })
        .ToJson();
}

}  // namespace

int ServeReader(const QStringList& arguments) {
    LimitProcess();
    try {
        Answer({{ReaderWords::result, Work(arguments)}});
    } catch (const DbError& error) {
        Answer({{ReaderWords::error, error.Text()}});
    }
    // The code is 0 after a DbError too, so the outcome has to be read from the last answer.
    return 0;
}
