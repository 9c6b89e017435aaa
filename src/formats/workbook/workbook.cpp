/*
 * Opens a package as a workbook, applies edits that reach beyond one sheet, and hands the package
 * back with them. The constructor reads the styles and shared strings, drops old formula results
 * and then loads the active sheet. A loaded sheet lives in m_sheets with an XML tree of its own,
 * and Store puts that back into the package. Hence a change to a sheet has to go to the loaded
 * tree if there is one and to the package's tree if not. Trees from Read are edited in place, with
 * a call to Edit afterwards to record the change.
 */
#include "formats/workbook/workbook.h"

#include "formats/workbook/newparts.h"
#include "formats/workbook/partreferences.h"
#include "formats/workbook/sheetxml.h"

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

// The schema fixes the order of these children. Ensure needs the list to put a new `calcPr` in its
// place, behind `definedNames` and before `oleSize`.
constexpr const char* BookOrder[] = {"fileVersion",    "fileSharing",
                                     "workbookPr",     "workbookProtection",
                                     "bookViews",      "sheets",
                                     "functionGroups", "externalReferences",
                                     "definedNames",   "calcPr",
                                     "oleSize",        "customWorkbookViews",
                                     "pivotCaches",    "smartTagPr",
                                     "smartTagTypes",  "webPublishing",
                                     "fileRecoveryPr", "webPublishObjects",
                                     "extLst"};

/// The parts of a sheet that refer to its cells.
constexpr QStringView TiedParts[] = {u"drawing", u"chart", u"table", u"comments",
                                     u"threadedComment"};

pugi::xml_node View(pugi::xml_node book) {
    return Child(Child(book, "bookViews"), "workbookView");
}

}  // namespace

Workbook::Workbook() : Workbook(NewWorkbookPackage()) {}

// The members are initialised in the order of their declaration, and each one here reads
// m_package, so it has to stay the first. EnsureStylesPart must run before the styles are read.
Workbook::Workbook(Package package)
    : m_package(std::move(package)),
      m_mainPart(m_package.MainPart()),
      m_stylesPart(EnsureStylesPart(m_package)),
      m_styles(m_package.Read(m_stylesPart)) {
    const pugi::xml_node book = m_package.Read(m_mainPart);
    m_countsFrom1904 = Child(book, "workbookPr").attribute("date1904").as_bool();
    if (const QString part = m_package.TargetOfType(m_mainPart, u"sharedStrings"_s);
        m_package.Has(part)) {
        // A cell with t="s" stores a position in this list, so an empty string must take its place
        // too.
        for (const pugi::xml_node string : Children(m_package.Read(part), "si"))
            m_strings.append(ReadCellString(string));
    }
    // Has to come before the sheet is loaded: Worksheet parses its own copy of the part and would
    // keep the old results.
    ResetAllFormulas();

    const std::vector<SheetEntry> entries = Entries();
    const size_t activeTab = View(book).attribute("activeTab").as_uint();
    // An activeTab out of range or on a chart sheet falls back to the first sheet with cells. With
    // two worksheets and then a chart, activeTab 2 gives entry 0.
    const auto active = activeTab < entries.size() && entries[activeTab].hasCells
                            ? entries.begin() + ptrdiff_t(activeTab)
                            : std::ranges::find(entries, true, &SheetEntry::hasCells);
    if (active == entries.end())
        m_package.FailAsDamaged();
    // A std::list does not move its elements, so references to this sheet survive a later
    // AddSheet.
    m_sheets.emplace_back(*this, active->name, active->part);
}

Worksheet& Workbook::AddSheet() {
    const AddedSheet added = AddWorksheetPart(m_package);
    return m_sheets.emplace_back(*this, added.name, added.part);
}

void Workbook::AddChartSheet(const SheetChart& chart, const Worksheet& data) {
    const QString chartPart = m_package.FreeName(u"xl/charts/chart%1.xml"_s);
    m_package.Put(chartPart, ChartPart(chart, data),
                  u"application/vnd.openxmlformats-officedocument.drawingml.chart+xml"_s);
    // The chart sheet is not added to m_sheets, since it has no cells to write to.
    const QString sheetPart = AddChartSheetPart(m_package).part;
    SheetDrawing(m_package, sheetPart, m_package.Edit(sheetPart)).AddChart(chartPart);
    // Entries is read again and now counts the new sheet. Tabs are numbered from 0, so the last of
    // three is 2.
    Set(View(m_package.Edit(m_mainPart)), "activeTab", int(Entries().size()) - 1);
}

const Package& Workbook::ToPackage() {
    for (Worksheet& sheet : m_sheets)
        sheet.Store();
    if (m_styles.IsChanged())
        m_package.Edit(m_stylesPart);
    return m_package;
}

std::vector<Workbook::SheetEntry> Workbook::Entries() const {
    const std::vector<PartRelationship> links = m_package.Relationships(m_mainPart);
    std::vector<SheetEntry> entries;
    for (const pugi::xml_node sheet :
         Children(Child(m_package.Read(m_mainPart), "sheets"), "sheet")) {
        // A sheet without a matching relationship stays in the list with an empty part and no
        // cells, so that positions still agree with activeTab.
        const auto link = std::ranges::find(links, GetRelationship(sheet), &PartRelationship::id);
        const PartRelationship found = link == links.end() ? PartRelationship() : *link;
        entries.push_back({Get(sheet, "name"), found.target, found.type == u"worksheet"});
    }
    return entries;
}

void Workbook::ResetAllFormulas() {
    bool hasFormulas = false;
    for (const SheetEntry& entry : Entries()) {
        if (entry.hasCells && ResetFormulas(m_package.Read(entry.part))) {
            m_package.Edit(entry.part);
            hasFormulas = true;
        }
    }
    // The chain lists the cells with formulas, which row shifts would make wrong. Excel builds a
    // new one when it is absent.
    if (const QString chain = m_package.TargetOfType(m_mainPart, u"calcChain"_s); !chain.isEmpty())
        m_package.Remove(chain);
    if (hasFormulas)
        Set(Ensure(m_package.Edit(m_mainPart), "calcPr", BookOrder), "fullCalcOnLoad", 1);
}

// A negative count in `shift` deletes rows. The cells move first, then the references to them
// throughout the workbook.
void Workbook::ShiftRows(Worksheet& sheet, RowShift shift) {
    const QString& shifted = sheet.Name();
    sheet.m_cells.Shift(shift);
    ShiftPlacesIn(sheet.Root(), shift);
    ShiftPlacesIn(sheet.m_cells.Sources(), shift);
    // Defined names belong to no sheet here, hence the empty name for the formula's own sheet.
    if (ShiftFormulasIn(m_package.Read(m_mainPart), {}, shifted, shift))
        m_package.Edit(m_mainPart);

    for (const SheetEntry& entry : Entries()) {
        // For a loaded sheet the package's copy is out of date and will be overwritten by Store,
        // so the formulas are shifted in the loaded tree.
        const auto written = std::ranges::find(m_sheets, entry.name, &Worksheet::Name);
        if (written != m_sheets.end()) {
            ShiftFormulasIn(written->Root(), entry.name, shifted, shift);
            ShiftFormulasIn(written->m_cells.Sources(), entry.name, shifted, shift);
        } else if (entry.hasCells &&
                   ShiftFormulasIn(m_package.Read(entry.part), entry.name, shifted, shift)) {
            m_package.Edit(entry.part);
        }
        // This also runs for chart sheets, whose charts may show cells of the shifted sheet.
        ShiftPartsOf(entry.part, entry.name, shifted, shift);
        if (const QString drawing = m_package.TargetOfType(entry.part, u"drawing"_s);
            !drawing.isEmpty())
            ShiftPartsOf(drawing, entry.name, shifted, shift);
    }
}

/// Shifts the parts that hang directly on a sheet or on its drawing.
void Workbook::ShiftPartsOf(const QString& part, const QString& ownSheet,
                            const QString& shiftedSheet, RowShift shift) {
    // Places such as anchors and table ranges move only with their own sheet. Formulas may point
    // to the shifted sheet from anywhere.
    const bool moves = ownSheet == shiftedSheet;
    for (const PartRelationship& link : m_package.Relationships(part)) {
        if (link.external || !m_package.Has(link.target))
            continue;
        if (link.type == u"vmlDrawing" && moves) {
            if (QByteArray bytes = m_package.Bytes(link.target); ShiftLegacyDrawing(bytes, shift))
                m_package.Put(link.target, bytes);
        }
        if (std::ranges::count(TiedParts, link.type) == 0)
            continue;
        const pugi::xml_node root = m_package.Read(link.target);
        const bool formulasChanged = ShiftFormulasIn(root, ownSheet, shiftedSheet, shift);
        // A chart's position is kept in the drawing, so the chart itself has just formulas to
        // shift. The two results are computed separately because a single `||` would skip the
        // second shift after a successful first.
        const bool placesChanged = moves && link.type != u"chart" && ShiftPlacesIn(root, shift);
        if (formulasChanged || placesChanged)
            m_package.Edit(link.target);
    }
}
