#include "db/records/fieldfiles.h"

#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/records/rowsave.h"
#include "db/records/rowset.h"
#include "db/records/saverecord.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/files/fileerror.h"
#include "util/files/outputfile.h"
#include "util/files/paths.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// Even reading the open database as a file would drop its locks.
void RequireNotOpen(const QString& path) {
    CDb& db = CDb::Instance();
    if (!db.Con().IsOnServer() &&
        (IsOrLiesIn(db.DbName(), path) || DbFile::IsSameFile(db.DbName(), path)))
        throw FileError(u"\"%1\" содержит открытую базу данных"_s.arg(path));
}

/// Returns the paths that the field holds in these rows, each as often as it occurs.
QStringList PathsIn(const RowSet& rows, const QString& field) {
    QStringList paths;
    // A typed query may show paths in a column of its own.
    if (!FieldExistsInTable(rows.table, field))
        return paths;
    for (const QVariant& value : rows.Where(QuoteName(field) + u" > ''"_s).ValuesOf(field))
        paths += value.toString().trimmed();
    return paths;
}

/// Returns the paths in the records that are hidden from the user or read-only for the user.
QSet<QString> ProtectedPaths(const QString& table, const QString& field) {
    const RowSet changeable = RowSet{table}.Visible().Where(ChangeableRecordsWhere(table));
    if (changeable.condition.isEmpty())
        return {};
    // NOT would miss the records for which the condition is null.
    const QStringList paths =
        PathsIn({table, u"IIF(%1, 0, 1) = 1"_s.arg(changeable.condition)}, field);
    return {paths.cbegin(), paths.cend()};
}

QString NameOf(const QString& path) {
    return GetFileNameOfPath(path, true).toLower();
}

}  // namespace

QString NamedFile::Find(bool isFolder) const {
    if (!isFolder)
        return FindDataFile(path);
    const QFileInfo folder(FromStoredPath(path));
    return folder.isAbsolute() && folder.isDir() ? folder.filePath() : QString();
}

FieldFiles::FieldFiles(const QString& table, const QString& field, std::vector<NamedFile> files)
    : m_table(table), m_field(field), m_files(std::move(files)) {
    if (IsGuest() || IsFieldHidden(table, field))
        throw ChangeRefusal();
}

void FieldFiles::SetTargetFolder(const QString& folder) {
    QStringList sources;
    QSet<QString> names;
    for (const NamedFile& file : m_files) {
        sources += file.Find();
        names += NameOf(file.path);
    }
    // A file in the folder that another record names must not be replaced either.
    m_uses.clear();
    for (const QString& path : PathsIn({m_table}, m_field)) {
        if (!names.contains(NameOf(path)))
            continue;
        sources += FindDataFile(path);
        ++m_uses[sources.last()];
    }
    m_transfer.emplace(folder, sources);
    m_folder = folder;
}

bool FieldFiles::MayChange(const NamedFile& file) {
    const ReadLock lock(CDb::Instance().Con());
    RequireChangeableField(m_table, m_field);
    if (!m_protectedPaths)
        m_protectedPaths = ProtectedPaths(m_table, m_field);
    if (!::MayChange(m_table, file.key) || m_protectedPaths->contains(file.path))
        return false;
    const QVariantList stored = RecordWithKey(m_table, file.key).Visible().ValuesOf(m_field);
    return stored.value(0).toString().trimmed() == file.path;
}

void FieldFiles::StoreReference(const NamedFile& file, const QString& path) {
    FollowUp followUp = WriteRecord(m_table, file.key, {{m_field, path}}).followUp;
    // The file is where it belongs already.
    followUp.changedLinks.clear();
    if (m_files.size() > 1)
        followUp.triggers.filesToOpen.clear();
    m_followUp.Append(followUp);
}

FieldFiles::Outcome FieldFiles::Copy(const NamedFile& file) {
    const QString source = file.Find();
    if (source.isEmpty())
        return Outcome::Missing;
    RequireNotOpen(source);
    m_transfer->Copy(source);
    return Outcome::Done;
}

FieldFiles::Outcome FieldFiles::CopyFolder(const NamedFile& folder) const {
    const QString source = folder.Find(true);
    if (source.isEmpty())
        return Outcome::Missing;
    RequireNotOpen(source);
    CopyFolderInto(source, m_folder);
    return Outcome::Done;
}

FieldFiles::Outcome FieldFiles::Move(const NamedFile& file) {
    if (!MayChange(file))
        return Outcome::Skipped;
    QString source = file.Find();
    if (source.isEmpty()) {
        // An earlier record of the run may have named the same file.
        source = QDir(GetDataFolder()).filePath(FromStoredPath(file.path));
        if (!m_transfer->HasCopied(source))
            return Outcome::Missing;
    }
    RequireNoDatabase(source);
    StoreReference(file, m_transfer->Copy(source));
    if (--m_uses[source] > 0) {
        m_originalsKept += source;
        return Outcome::Done;
    }
    m_originalsKept -= source;
    m_transfer->RemoveOriginal(source);
    return Outcome::Done;
}

FieldFiles::Outcome FieldFiles::Delete(const NamedFile& file, bool isFolder) {
    if (!MayChange(file))
        return Outcome::Skipped;
    const QString path = file.Find(isFolder);
    // A field of files may name a folder here and there, whose reference must not be lost.
    if (path.isEmpty() && !file.Find(!isFolder).isEmpty())
        return Outcome::Skipped;
    if (!path.isEmpty()) {
        if (IsOrLiesIn(QDir::homePath(), path))
            throw FileError(u"\"%1\" содержит домашнюю папку пользователя"_s.arg(path));
        RemoveFromDisk(path);
    }
    StoreReference(file, u""_s);
    return path.isEmpty() ? Outcome::Missing : Outcome::Done;
}

void FieldFiles::Finish() {
    FinishFollowUp(std::exchange(m_followUp, {}));
}
