/*
 * Lists the dialogs for exports and documents as windows of a grid, and carries out two commands
 * of menus and toolbars. The command for a single document takes a template name from the button's
 * parameter, asks for the grid's current record and reads the grid's own toolbar text to decide
 * how the new file is named.
 */
#include "office/windows/officewindows.h"

#include "db/host.h"
#include "db/upkeep/folders.h"
#include "export/windows/exportwindows.h"
#include "grid/table/mygrid.h"
#include "grid/toolbar/gridtoolbar.h"
#include "office/templates/defaulttemplates.h"
#include "office/templates/templatechoices.h"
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
    // The lambdas copy `kind`, because they are called long after the loop variable is gone.
    for (const DocumentKind kind : {DocumentKind::Word, DocumentKind::Excel}) {
        windows += ExportWindow(u"ExportTo"_s + KindName(kind), u"frmExportTable"_s,
                                [kind](MyGrid& grid) { frmExportTable::FormOpen(grid, kind); });
        windows +=
            ExportWindow(u"New%1Doc"_s.arg(KindName(kind)), u"frmExportByTemplate"_s,
                         [kind](MyGrid& grid) { frmExportByTemplate::FormOpen(grid, kind); });
    }
    return windows;
}

namespace {

// "Letter.docx, 2" gives "Letter.docx". A parameter without a comma is taken whole, and one that
// begins with a comma gives an empty name.
QString TemplateOf(const QString& parameter) {
    return parameter.section(u',', 0, 0).trimmed();
}

/// All templates of one kind share the table's formula for names. The first one on the toolbar uses
/// it as it is, and the others add their own names.
NamedBy NamingOf(const QString& templateName, const MyGrid& grid) {
    // The first button with a template of the same kind decides. With A.docx before B.docx, A gets
    // the plain formula and B the formula with its template's name.
    for (const ToolbarButtonRecord& button : ToolbarFromText(grid.ToolbarFullString())) {
        const QString first = TemplateOf(button.parameter);
        if (button.command == u"DocumentByTemplate" &&
            KindOfTemplate(first) == KindOfTemplate(templateName))
            return first == templateName ? NamedBy::Formula : NamedBy::FormulaAndTemplate;
    }
    // No button has a template of this kind, so there is none to share the plain formula with.
    return NamedBy::Formula;
}

}  // namespace

void DocumentByTemplate(const QString& parameter, MyGrid* grid) {
    const QString templateName = TemplateOf(parameter);
    if (templateName.isEmpty())
        return Messages::Installed().ShowMessage(
            u"Не указан файл-шаблон! Для генерации документа по шаблону необходимо указать "
            u"файл-шаблон в качестве параметра в настройке панели инструментов для данной кнопки."_s,
            Messages::Icon::Critical, u"Создание документа по шаблону"_s);
    try {
        // A missing grid gives an empty optional, so `*grid` is used below only when there is one.
        if (const auto record = grid ? RequireCurrentRecord(*grid) : std::nullopt)
            MakeDocumentAtOnce(*record, templateName, NamingOf(templateName, *grid));
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"DocumentByTemplate"_s, error);
    }
}

void OpenTemplatesFolder() {
    const QString folder = GetTemplatesFolder();
    if (!QFileInfo(folder).isDir())
        CreateFolderAndTemplates(folder);
    // Looked up again, because the folder may still be missing after the offer to make it.
    if (QFileInfo(folder).isDir())
        Host::Installed().OpenFileInShell(folder, {});
}
