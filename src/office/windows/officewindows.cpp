#include "office/windows/officewindows.h"

#include "db/host.h"
#include "db/upkeep/folders.h"
#include "export/windows/exportwindows.h"
#include "office/templates/defaulttemplates.h"
#include "office/windows/frmdocumentspacket.h"
#include "office/windows/frmexportbytemplate.h"
#include "office/windows/frmexporttable.h"
#include "office/windows/frmexporttohtml.h"
#include "util/messages.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

QList<GridWindow> OfficeWindows() {
    QList<GridWindow> windows{
        ExportWindow(u"DocumentsPacket"_s, u"frmDocumentsPacket"_s, frmDocumentsPacket::FormOpen),
        ExportWindow(u"ExportToHtml"_s, u"frmExportToHtml"_s, frmExportToHtml::FormOpen)};
    for (const DocumentKind kind : {DocumentKind::Word, DocumentKind::Excel}) {
        windows += ExportWindow(u"ExportTo"_s + KindName(kind), u"frmExportTable"_s,
                                [kind](MyGrid& grid) { frmExportTable::FormOpen(grid, kind); });
        windows +=
            ExportWindow(u"New%1Doc"_s.arg(KindName(kind)), u"frmExportByTemplate"_s,
                         [kind](MyGrid& grid) { frmExportByTemplate::FormOpen(grid, kind); });
    }
    return windows;
}

void DocumentByTemplate(const QString& parameter, MyGrid* grid) {
    const QString templateName = parameter.section(u',', 0, 0).trimmed();
    if (templateName.isEmpty())
        return Messages::Installed().ShowMessage(
            u"Не указан файл-шаблон! Для генерации документа по шаблону необходимо указать "
            u"файл-шаблон в качестве параметра в настройке панели инструментов для данной кнопки."_s,
            Messages::Icon::Critical, u"Создание документа по шаблону"_s);
    try {
        if (const auto record = grid ? RequireCurrentRecord(*grid) : std::nullopt)
            MakeDocumentAtOnce(*record, templateName);
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"DocumentByTemplate"_s, error);
    }
}

void OpenTemplatesFolder() {
    const QString folder = GetTemplatesFolder();
    if (!QFileInfo(folder).isDir())
        CreateFolderAndTemplates(folder);
    if (QFileInfo(folder).isDir())
        Host::Installed().OpenFileInShell(folder, {});
}
