/*
 * Builds the XML of a new workbook and of the sheets and styles added to one. A sheet takes three
 * steps that belong together: its part goes into the package, an entry goes into the workbook's
 * `sheets` list, and a relationship ties the two. `NewWorkbookPackage` takes the same path for its
 * first sheet, so it puts the workbook part in place and relates it to the package before that.
 */
#include "formats/workbook/newparts.h"

#include "formats/workbook/sheetxml.h"

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

const QString PageMargins =
    uR"(<pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>)"_s;

QByteArray Part(const QString& root, const QString& content) {
    return AsPart(uR"(<%1 xmlns="%2">%3</%1>)"_s.arg(root, QLatin1StringView(MainUri), content));
}

/// `kind` names the root element, the folder, the content type and the relationship alike.
AddedSheet AddSheet(Package& package, const QString& kind, const QString& namePattern,
                    const QString& content) {
    const QString book = package.MainPart();
    const pugi::xml_node list = Child(package.Edit(book), "sheets");
    QStringList names;
    int lastId = 0;
    for (const pugi::xml_node sheet : Children(list, "sheet")) {
        names.append(Get(sheet, "name"));
        // The new id is one above the highest in use, so with ids 1 and 5 it is 6.
        lastId = std::max(lastId, sheet.attribute("sheetId").as_int());
    }
    int number = 1;
    // Sheet names must differ in more than case, so "лист1" also rules out "Лист1" and the next
    // number is tried.
    while (names.contains(namePattern.arg(number), Qt::CaseInsensitive))
        ++number;

    // For `worksheet` the pattern becomes "xl/worksheets/sheet%1.xml", whose number need not match
    // the one in the sheet's name.
    const AddedSheet added{namePattern.arg(number),
                           package.FreeName(u"xl/"_s + kind + u"s/sheet%1.xml"_s)};
    package.Put(added.part, Part(kind, content), SpreadsheetType(kind));
    const pugi::xml_node entry = Append(list, "sheet");
    Set(entry, "name", added.name);
    Set(entry, "sheetId", lastId + 1);
    SetRelationship(entry, package.Relate(book, kind, added.part));
    return added;
}

}  // namespace

Package NewWorkbookPackage() {
    const QString book = u"xl/workbook.xml"_s;
    Package package;
    package.Put(book, Part(u"workbook"_s, u"<bookViews><workbookView/></bookViews><sheets/>"_s),
                SpreadsheetType(u"sheet.main"_s));
    package.Relate({}, u"officeDocument"_s, book);
    AddWorksheetPart(package);
    return package;
}

QString EnsureStylesPart(Package& package) {
    QString part = package.TargetOfType(package.MainPart(), u"styles"_s);
    if (!part.isEmpty())
        return part;
    part = u"xl/styles.xml"_s;
    // Excel reserves the first two fills for `none` and `gray125`, so the second must stay
    // although no `xf` refers to it. Both `xf` elements get the same attributes, which point to
    // the first entry of each list.
    const QString styles =
        uR"(<fonts count="1"><font><sz val="10"/><name val="Arial"/><family val="2"/>)"
        uR"(<charset val="204"/></font></fonts>)"
        uR"(<fills count="2"><fill><patternFill patternType="none"/></fill>)"
        uR"(<fill><patternFill patternType="gray125"/></fill></fills>)"
        uR"(<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>)"
        uR"(<cellStyleXfs count="1"><xf %1/></cellStyleXfs>)"
        uR"(<cellXfs count="1"><xf %1 xfId="0"/></cellXfs>)"
        uR"(<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>)"_s
            .arg(uR"(numFmtId="0" fontId="0" fillId="0" borderId="0")"_s);
    package.Put(part, Part(u"styleSheet"_s, styles), SpreadsheetType(u"styles"_s));
    package.Relate(package.MainPart(), u"styles"_s, part);
    return part;
}

AddedSheet AddWorksheetPart(Package& package) {
    // The schema fixes the order of these elements: margins come after `sheetData` and before
    // `pageSetup`.
    return AddSheet(package, u"worksheet"_s, u"Лист%1"_s,
                    uR"(<sheetFormatPr defaultRowHeight="12.75"/><sheetData/>)"_s + PageMargins +
                        uR"(<pageSetup paperSize="9"/>)"_s);
}

AddedSheet AddChartSheetPart(Package& package) {
    return AddSheet(package, u"chartsheet"_s, u"Диаграмма%1"_s,
                    uR"(<sheetViews><sheetView workbookViewId="0" zoomToFit="1"/></sheetViews>)"_s +
                        PageMargins + uR"(<pageSetup paperSize="9" orientation="landscape"/>)"_s);
}
