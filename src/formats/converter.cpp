/*
 * Reads and writes .doc and .xls files by letting LibreOffice convert them in a temporary folder;
 * files in the new formats bypass it. Inputs are named by number, and each result is fetched from
 * the sub-folder "out" under the same number. Success is judged by those results, not by the
 * process. OpenOfficeFile converts one file at once, while OfficeFileSaver gathers files in Save
 * and converts them in Finish, so Finish must follow the last Save.
 */
#include "formats/converter.h"

#include "util/files/fileerror.h"

#include <QDir>
#include <QEventLoop>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTimer>
#include <QUrl>

#include <csignal>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int MaxOldRows = 65536;
/// With more than 246 files LibreOffice makes none, and returns 0.
constexpr qsizetype MaxFilesPerStart = 200;

QString OldEnding(PackageKind kind) {
    return kind == PackageKind::Word ? u"doc"_s : u"xls"_s;
}

QString NewEnding(PackageKind kind) {
    return OldEnding(kind) + u'x';
}

/// The converter makes a document of any garbage, so it is given only files of the right kind.
bool IsOldFile(const QByteArray& bytes, PackageKind kind) {
    // Stream names are stored in a compound file as UTF-16, so the raw bytes of the name are
    // searched for, without a closing zero.
    const auto hasStream = [&](QStringView name) {
        return bytes.contains(
            QByteArrayView(reinterpret_cast<const char*>(name.utf16()), name.size() * 2));
    };
    // An encrypted .docx or .xlsx is a compound file too. It is left out here so that
    // Package::FromBytes can report the password. "Book" is the stream name of older Excel files
    // and does not match inside "Workbook", because case counts.
    return IsCompoundFile(bytes) && !IsEncryptedPackage(bytes) &&
           (kind == PackageKind::Word ? hasStream(u"WordDocument")
                                      : hasStream(u"Workbook") || hasStream(u"Book"));
}

QString FindConverter() {
    const QString program = QStandardPaths::findExecutable(u"soffice"_s);
    if (program.isEmpty())
        throw FileError(
            u"Для файлов .doc и .xls нужен LibreOffice. Установите его или выберите "
            u"формат .docx или .xlsx."_s);
    return program;
}

QString NumberedName(qsizetype number, const QString& ending) {
    return u"%1.%2"_s.arg(number).arg(ending);
}

void WriteInput(const QTemporaryDir& folder, const QString& name, const QByteArray& bytes) {
    // The constructor of QTemporaryDir does not throw, so a folder that could not be made is
    // noticed here.
    if (!folder.isValid())
        throw FileError(u"Не удалось создать временную папку."_s);
    WriteDocumentFile(OutputFile::Own(folder.filePath(name)), bytes);
}

/// Returns false when the process has stopped making files in `results`.
bool WaitFor(QProcess& process, const QString& results, std::chrono::milliseconds patience) {
    QEventLoop loop;
    QTimer watch;
    qsizetype made = 0;
    QObject::connect(&process, &QProcess::finished, &loop, &QEventLoop::quit);
    // Each tick compares the number of results with that of the tick before. With 40 files, then
    // 55, the wait goes on; with 55 again it ends. So `patience` limits the time without a new
    // file, not the whole run.
    QObject::connect(&watch, &QTimer::timeout, &loop, [&] {
        const qsizetype now = QDir(results).entryList(QDir::Files).size();
        if (std::exchange(made, now) == now)
            loop.quit();
    });
    watch.start(patience);
    // A process that has already ended sends no second `finished`, and the loop would wait for the
    // watch. User input is held back so that nothing else is started meanwhile.
    if (process.state() != QProcess::NotRunning)
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    // The state decides, not what ended the loop, so a process that finishes just as the watch
    // ticks still counts as finished.
    return process.state() == QProcess::NotRunning;
}

/// Converts the files `first` to `end - 1` of the folder into files of the same numbers in its
/// sub-folder "out". The exit code says nothing: it is 0 after a failure too.
void ConvertSome(const QTemporaryDir& folder, qsizetype first, qsizetype end, const QString& from,
                 const QString& to, std::chrono::milliseconds patience) {
    // With the user's own profile, a LibreOffice that he has open would swallow the call.
    const QUrl profile = QUrl::fromLocalFile(folder.filePath(u"profile"_s));
    const QString results = folder.filePath(u"out"_s);
    QStringList arguments = {u"--headless"_s,
                             u"--norestore"_s,
                             u"-env:UserInstallation="_s + profile.toString(QUrl::FullyEncoded),
                             u"--convert-to"_s,
                             to,
                             u"--outdir"_s,
                             results};
    for (qsizetype number = first; number < end; ++number)
        arguments << NumberedName(number, from);

    QProcess process;
    // The inputs are passed as bare names such as "0.docx", which are found from this folder.
    process.setWorkingDirectory(folder.path());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    // The starter leaves the work to children, which a group of its own lets us end with it.
    process.setChildProcessModifier([] { ::setpgid(0, 0); });
    process.start(FindConverter(), arguments);
    if (!process.waitForStarted())
        throw FileError(u"Не удалось запустить LibreOffice."_s);
    // The child made itself the leader of its group, so its process id is also the group's. If it
    // has already ended the id is 0, but then WaitFor returns true and the kill is not reached.
    const auto group = pid_t(process.processId());
    if (!WaitFor(process, results, patience)) {
        ::kill(-group, SIGKILL);
        // Collects the killed process before `process` is destroyed.
        process.waitForFinished();
        throw FileError(
            u"LibreOffice не отвечает. Повторите попытку или выберите формат .docx "
            u"или .xlsx."_s);
    }
}

void Convert(const QTemporaryDir& folder, qsizetype count, const QString& from, const QString& to,
             std::chrono::milliseconds patience) {
    // 450 files make three starts: 0 to 199, 200 to 399 and 400 to 449.
    for (qsizetype first = 0; first < count; first += MaxFilesPerStart)
        ConvertSome(folder, first, std::min(first + MaxFilesPerStart, count), from, to, patience);
}

/// Returns no bytes when the converter made no such file.
QByteArray Result(const QTemporaryDir& folder, qsizetype number, const QString& ending) {
    // A missing file and an empty one look the same to the callers, and both count as a failure.
    QFile file(folder.filePath(u"out/"_s + NumberedName(number, ending)));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// The converter would cut a longer sheet without a word.
void RefuseLongSheets(const Package& workbook) {
    // Matches from the element name on, after "<" or a namespace prefix, so "row r="7"" gives 7.
    static const QRegularExpression rowNumber(uR"(^row\b[^>]*\br=["'](\d+))"_s);
    for (const PartRelationship& sheet : workbook.Relationships(workbook.MainPart())) {
        if (sheet.type != u"worksheet")
            continue;
        const QByteArray xml = workbook.Bytes(sheet.target);
        // Looks at the last row alone, which relies on rows standing in ascending order. A sheet
        // without rows gives -1, so the text starts at the top of the XML, nothing matches and the
        // number is 0.
        const qsizetype lastRow = std::max(xml.lastIndexOf("<row "), xml.lastIndexOf(":row "));
        const QString tag = QString::fromUtf8(xml.mid(lastRow + 1, 500));
        // Row 65536 still passes, 65537 is refused.
        if (rowNumber.match(tag).captured(1).toInt() > MaxOldRows)
            throw FileError(
                u"В файл .xls помещается не более 65 536 строк. Выберите формат .xlsx."_s);
    }
}

}  // namespace

Package OpenOfficeFile(const QString& path, PackageKind kind, std::chrono::milliseconds patience) {
    QByteArray bytes = ReadDocumentFile(path);
    // The content decides, not the name, so a .doc file that is really a .docx goes straight to
    // the package.
    if (IsOldFile(bytes, kind)) {
        const QTemporaryDir folder;
        WriteInput(folder, NumberedName(0, OldEnding(kind)), bytes);
        Convert(folder, 1, OldEnding(kind), NewEnding(kind), patience);
        bytes = Result(folder, 0, NewEnding(kind));
        if (bytes.isEmpty())
            throw FileError(
                u"LibreOffice не смог прочитать файл \"%1\". Возможно, он поврежден "
                u"или защищен паролем."_s.arg(path));
    }
    // The package gets the user's path, not the temporary one, so its messages and
    // RefuseOwnTemplate refer to the file he knows.
    return Package::FromBytes(bytes, kind, path);
}

OfficeFileSaver::OfficeFileSaver(PackageKind kind, std::chrono::milliseconds patience)
    : m_kind(kind), m_patience(patience) {}

void OfficeFileSaver::Save(const Package& package, const OutputFile& file) {
    if (!file.Path().endsWith(u'.' + OldEnding(m_kind), Qt::CaseInsensitive))
        return package.Save(file);
    package.RefuseOwnTemplate(file.Path());
    if (m_kind == PackageKind::Excel)
        RefuseLongSheets(package);
    // LibreOffice is looked for at the first old-format file, so that its absence shows before the
    // other documents are made. A run with new formats alone does not need it.
    if (!m_folder) {
        FindConverter();
        m_folder.emplace();
    }
    // The file's number is its place in `m_waiting`. It joins the list after the write, so a
    // failed write leaves no gap in the numbers.
    WriteInput(*m_folder, NumberedName(qsizetype(m_waiting.size()), NewEnding(m_kind)),
               package.ToBytes());
    m_waiting.push_back(file);
}

void OfficeFileSaver::Finish() {
    // The list and the folder are taken out of the saver first. Even when an exception follows,
    // the temporary folder is removed and the saver can begin a new batch.
    const std::vector<OutputFile> files = std::exchange(m_waiting, {});
    const qsizetype count = std::ssize(files);
    if (count == 0)
        return;
    const QTemporaryDir folder = std::move(*m_folder);
    // An optional that was moved from still holds a value, and the next Save would take it for a
    // usable folder.
    m_folder.reset();
    const QString ending = OldEnding(m_kind);
    Convert(folder, count, NewEnding(m_kind), ending, m_patience);
    // All results are checked before the first is written, which is why there are two loops. Each
    // result is read again below instead of holding up to the whole batch in memory.
    for (qsizetype number = 0; number < count; ++number)
        if (!IsOldFile(Result(folder, number, ending), m_kind))
            throw FileError(u"LibreOffice не смог создать файл \"%1\". Выберите формат .%2."_s.arg(
                files[number].Path(), NewEnding(m_kind)));
    for (qsizetype number = 0; number < count; ++number)
        WriteDocumentFile(files[number], Result(folder, number, ending));
}

void SaveOfficeFile(const Package& package, PackageKind kind, const OutputFile& file) {
    OfficeFileSaver saver(kind);
    saver.Save(package, file);
    // Without this call a .doc or .xls would stay in the waiting list and not be written.
    saver.Finish();
}
