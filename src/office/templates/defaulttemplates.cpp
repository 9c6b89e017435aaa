/*
 * Finds and creates the default document templates of tables. Create builds the file name from the
 * table's caption and hands it to the writer of the chosen kind; CreateDefaultTemplate calls it
 * for one table, and CreateTemplatesOfTabs for several tables in three kinds. FindDefaultTemplate
 * searches by masks that fit the names Create gives. CreateFolderAndTemplates asks first, then
 * makes the folder and fills it inside one document job.
 */
#include "office/templates/defaulttemplates.h"

#include "db/settings/visibletabs.h"
#include "db/tables/tables.h"
#include "db/upkeep/folders.h"
#include "export/writers/defaulthtmltemplate.h"
#include "office/excel/defaultexceltemplate.h"
#include "office/templates/documentfiles.h"
#include "office/word/defaultwordtemplate.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/trim.h"

#include <QCoreApplication>
#include <QDir>

using namespace Qt::StringLiterals;

namespace {

/// A slash in the caption would lead into another folder.
QString DefaultName(QString caption) {
    // "А/Б" becomes "А_Б_шаблон". FindDefaultTemplate puts a "?" where the caption has a slash, so
    // its masks still fit this name; change the two together.
    return caption.replace(u'/', u'_').replace(u'\\', u'_') + u"_шаблон"_s;
}

QString Create(const RowSource& table, DocumentKind kind, const QString& folder) {
    const QString file = CombinePath(folder, DefaultName(table.Caption()) + KindExtension(kind));
    if (kind == DocumentKind::Html)
        return CreateHtmlTemplate(table, file);
    return kind == DocumentKind::Word ? CreateWordTemplate(table, file)
                                      : CreateExcelTemplate(table, file);
}

// A folder that is already there counts as success. QDir::mkdir makes one level only, so a missing
// parent folder ends in the error message and false.
bool MakeFolder(const QString& folder, const QString& shownName) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Создаем папку \"%1\""_s.arg(shownName));
    if (QFileInfo(folder).isDir() || QDir().mkdir(folder))
        return true;
    messages.ShowStatus(u"Не удалось создать папку \"%1\""_s.arg(shownName), 3);
    return false;
}

/// Stops at the first failure, since the next file would fail for the same reason.
bool CreateTemplatesOfTabs(const QString& folder) {
    for (const QString& name : QStringList{u"qdfMain"_s} + GetVisibleTabs().others) {
        // A tab whose table does not exist is passed over and does not count as a failure.
        if (!TableExists(name))
            continue;
        const RowSource table = RowSource::ForTable(name);
        for (const DocumentKind kind :
             {DocumentKind::Word, DocumentKind::Excel, DocumentKind::Html}) {
            if (Create(table, kind, folder).isEmpty())
                return false;
        }
    }
    return true;
}

}  // namespace

QString FindDefaultTemplate(const QString& tableCaption, DocumentKind kind) {
    const QStringList folders{GetTemplatesFolder(), GetDataFolder(),
                              QCoreApplication::applicationDirPath()};
    // Without its last letter the caption also fits other forms of the word.
    QString stem = tableCaption.left(tableCaption.size() - 1);
    for (const QChar special : u"#[]/\\"_s)
        stem.replace(special, u'?');
    // "Пациенты" gives the stem "Пациент", and "Пациенты_шаблон.docx" is then found by the second
    // mask. The mask is the outermost loop, so a file in the program folder that fits the first
    // mask wins over one in the templates folder that fits only the second. The extension varies
    // fastest.
    for (const QString& mask : {u"*шаблон*%1*"_s.arg(stem), u"*%1*шаблон*"_s.arg(stem)}) {
        for (const QString& folder : folders) {
            for (const QString& ending : KindExtensions(kind)) {
                if (const QString file = FindFileByMask(mask + ending, {folder}); !file.isEmpty())
                    return file;
            }
        }
    }
    return {};
}

QString CreateDefaultTemplate(const RowSource& table, DocumentKind kind) {
    return Create(table, kind, GetTemplatesFolder());
}

void CreateFolderAndTemplates(const QString& folderName) {
    const QString folder = AddSuffixIfMissing(folderName, u"/");
    Messages& messages = Messages::Installed();
    if (!messages.AskYesNo(u"Папка для шаблонов \"%1\" не найдена. Создать ее вместе с шаблонами "
                           u"для всех основных таблиц?"_s.arg(folder)))
        return;
    // Set only when the job reaches its last step. A job that leaves early because the folder
    // could not be made keeps it false, so the success notice needs both this and the job's own
    // result.
    bool isWhole = false;
    const bool finished = RunDocumentJob(u"CreateFolderAndTemplates"_s, [&] {
        if (!MakeFolder(folder, folder))
            return;
        // The result is not used: the templates are written even when this second folder cannot be
        // made.
        MakeFolder(CombinePath(GetDataFolder(), u"Заключения"_s), u"Заключения"_s);
        isWhole = CreateTemplatesOfTabs(folder);
    });
    if (finished && isWhole)
        messages.ShowNotice(u"Папка с шаблонами \"%1\" успешно создана"_s.arg(folder), 2);
}
