/*
 * Turns the names of templates and outputs into paths that the document writers can use. A
 * template is located in a fixed order of folders, while an output name is completed to a full
 * path, has its folder prepared and may take over the template's newer ending. RunFileNames
 * remembers the names given out so far, so one object has to live for a whole run.
 */
#include "office/templates/documentfiles.h"

#include "db/upkeep/folders.h"
#include "util/files/oldpaths.h"
#include "util/files/paths.h"
#include "util/messages.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

void Warn(const QString& text) {
    Messages::Installed().ShowMessage(text, Messages::Icon::Warning,
                                      u"Генерация документа по шаблону"_s);
}

}  // namespace

// A bare name is tried in the three folders in order, and the first existing file wins. A name
// with a folder part, or one found in none of them, is left to FindDataFile.
QString LocateDocumentTemplate(const QString& name) {
    if (!HasFolderPart(name)) {
        for (const QString& folder :
             {GetTemplatesFolder(), GetDataFolder(), CombinePath(GetDataFolder(), u"Шаблоны"_s)})
            if (const QString path = CombinePath(folder, name); QFileInfo(path).isFile())
                return path;
    }
    return FindDataFile(name);
}

QString FindDocumentTemplate(const QString& name) {
    const QString path = LocateDocumentTemplate(name);
    if (path.isEmpty())
        Warn(u"Файл-шаблон \"%1\" не найден!"_s.arg(name) +
             (HasFolderPart(name)
                  ? QString()
                  : u"\n\nПоложите его в папку \"%1\" или укажите другую папку для шаблонов в "
                    u"настройках программы."_s.arg(GetTemplatesFolder())));
    return path;
}

QString FullDocumentPath(const QString& typed) {
    const QString path = FromStoredPath(typed.trimmed());
    return IsAbsolutePath(path) ? path : CombinePath(GetDocumentsFolder(), path);
}

// The refusal is checked before anything is made, so a refused path leaves no new folder behind.
// For "/a/b/5.docx" the folder "b" is made only if "/a" exists.
bool PrepareDocumentFolder(const QString& file) {
    if (const QString refusal = RefuseOldPath(file); !refusal.isEmpty()) {
        Warn(refusal);
        return false;
    }
    const QString folder = QFileInfo(file).absolutePath();
    if (QFileInfo(folder).isDir() || QDir().mkdir(folder))
        return true;
    Warn(u"Папка, в которой нужно создать файл \"%1/\", не существует!"_s.arg(folder));
    return false;
}

// "5.doc" with a template "Счёт.docx" becomes "5.docx"; with "Счёт.doc" it stays as it is.
QString WithEndingOfTemplate(const QString& file, const QString& templatePath) {
    for (const QString& old : {u".doc"_s, u".xls"_s})
        if (file.endsWith(old, Qt::CaseInsensitive) &&
            templatePath.endsWith(old + u'x', Qt::CaseInsensitive))
            return file + u'x';
    return file;
}

// The counter belongs to the requested path, but each candidate is also checked against all names
// given out. If "a (2).docx" was itself requested earlier, the second request for "a.docx" moves
// on to "a (3).docx".
QString RunFileNames::Take(const QString& path) {
    const QString extension = GetFileExtension(path);
    const QString ending = extension.isEmpty() ? QString() : u'.' + extension;
    // Letter case does not count, since it does not on many shared disks.
    int& number = m_lastNumbers[path.toLower()];
    QString free;
    do {
        free = ++number == 1 ? path : path.chopped(ending.size()) + u" (%1)"_s.arg(number) + ending;
    } while (m_taken.contains(free.toLower()));
    m_taken << free.toLower();
    return free;
}
