/*
 * Reads and changes single values of a profile, and finds the profile named on the command line.
 * Reading and saving both split the file into lines and let `FindKey` find the place; saving then
 * writes all lines anew. A `FileError` ends in the default value or in false and does not reach
 * the caller.
 */
#include "util/files/profile.h"

#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/product.h"
#include "util/values/compare.h"

#include <QFileInfo>
#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

/// The line of a key, or the line before which it has to be inserted.
struct Place {
    qsizetype line = 0;
    bool hasSection = false;
    bool hasKey = false;
};

Place FindKey(const QStringList& lines, const QString& section, const QString& key) {
    Place place{.line = lines.size()};
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QString line = lines[i].trimmed();
        if (line.startsWith(u'[')) {
            if (place.hasSection)
                break;
            if (Values::SameText(line, u'[' + section + u']'))
                place = {.line = i + 1, .hasSection = true};
        } else if (place.hasSection && !line.isEmpty()) {
            const qsizetype sign = line.indexOf(u'=');
            if (sign > 0 && Values::SameText(line.first(sign).trimmed(), key))
                return {.line = i, .hasSection = true, .hasKey = true};
            place.line = i + 1;
        }
    }
    return place;
}

}  // namespace

QString GetProfileString(const QString& iniFile, const QString& section, const QString& key,
                         const QString& defaultValue) try {
    const QStringList lines = ReadFileLines(iniFile);
    const Place place = FindKey(lines, section, key);
    if (!place.hasKey)
        return defaultValue;
    // Only the first "=" separates, so "k=a=b" gives "a=b".
    QString value = lines[place.line].section(u'=', 1).trimmed();
    if (value.size() > 1 && value.startsWith(u'"') && value.endsWith(u'"'))
        value = value.sliced(1).chopped(1);
    return value.isEmpty() ? defaultValue : value;
} catch (const FileError&) {
    return defaultValue;
}

bool SaveProfileString(const QString& iniFile, const QString& section, const QString& key,
                       const QString& value) try {
    // A line break would turn the rest of the value into a line of its own.
    if (value.contains(u'\n') || value.contains(u'\r'))
        return false;
    // Reading trims the value and takes off one pair of quotes. The added pair preserves outer
    // blanks and quotes that belong to the value.
    const bool needsQuotes = value != value.trimmed() || value.startsWith(u'"');
    const QString line = key + u'=' + (needsQuotes ? u'"' + value + u'"' : value);

    const QString existing = FindDataFile(iniFile);
    QStringList lines = existing.isEmpty() ? QStringList() : ReadFileLines(existing);
    const Place place = FindKey(lines, section, key);
    if (place.hasKey)
        lines[place.line] = line;
    else if (place.hasSection)
        lines.insert(place.line, line);
    else
        lines << u'[' + section + u']' << line;

    // `Own` throws for a folder, a protected file or a database, before anything is written.
    FileReplacement file(OutputFile::Own(existing.isEmpty() ? iniFile : existing));
    file.Write((lines.join(u'\n') + u'\n').toUtf8());
    file.Commit();
    return true;
} catch (const FileError&) {
    return false;
}

QString GetProfileFileFromCommandLine(const QString& arguments) {
    QString name = arguments.trimmed().section(u" /"_s, 0, 0).trimmed();
    // "/test.ini" becomes "test.ini", but "/home/me/test.ini" keeps its slash because a folder
    // follows.
    if (name.startsWith(u'/') && !HasFolderPart(name.sliced(1)))
        name.remove(0, 1);
    if (name.isEmpty())
        return {};
    const QString path =
        HasFolderPart(name) ? FromStoredPath(name) : CombinePath(GetDataFolder(), name);
    if (QFileInfo(path).isFile())
        return path;
    Messages::Installed().ShowMessage(u"Профиль '%1' не найден!"_s.arg(path),
                                      Messages::Icon::Critical, ProductTitle);
    return {};
}
