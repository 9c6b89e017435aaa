#include "db/opening/earlierconversion.h"

#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "util/values/clock.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// The setting's parts are joined by the one sign that no file name contains. A copy under another
/// name has the same setting but is a database of its own, so the note holds the name too.
const QString noteName = u"ConvertedFrom"_s;

QString StateOf(const QFileInfo& file) {
    return QString::number(file.size()) + u' ' +
           file.lastModified().toUTC().toString(u"yyyy-MM-dd HH:mm:ss"_s);
}

QString ReadNote(const QString& path) {
    if (DbFile::KindOf(path) != DbFile::Kind::Ours)
        return {};
    try {
        Database file(path, Database::Access::ReadOnly);
        Statement note(file, "SELECT SettingValue FROM tblSettings WHERE SettingName = ?");
        note.BindText(1, noteName);
        return note.Step() ? note.Text(0) : QString();
    } catch (const DbError&) {
        return {};
    }
}

}  // namespace

void NoteConversion(Database& database, const QString& oldFile, const QString& path) {
    const QFileInfo old(oldFile);
    Statement write(database, "INSERT INTO tblSettings (SettingName, SettingValue) VALUES (?, ?)");
    write.BindText(1, noteName);
    write.BindText(2, QStringList{QFileInfo(path).fileName(), old.fileName(), StateOf(old),
                                  Values::Today().date().toString(Qt::ISODate)}
                          .join(u'/'));
    write.Step();
}

std::optional<EarlierConversion> FindEarlierConversion(const QString& oldFile) {
    const QFileInfo old(oldFile);
    const auto beginsAlike = [&](const QFileInfo& file) {
        return file.fileName().startsWith(old.completeBaseName()) && file != old;
    };
    for (const QFileInfo& file : old.dir().entryInfoList({u"*.mdb"_s}, QDir::Files, QDir::Time)) {
        const QStringList note =
            beginsAlike(file) ? ReadNote(file.filePath()).split(u'/') : QStringList();
        if (note.size() == 4 && note[0] == file.fileName() && note[1] == old.fileName())
            return EarlierConversion{.path = file.absoluteFilePath(),
                                     .day = QDate::fromString(note[3], Qt::ISODate),
                                     .isOutdated = note[2] != StateOf(old)};
    }
    return {};
}
