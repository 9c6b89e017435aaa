#pragma once

#include "formats/package/xml.h"

/// Short ways to the elements of a workbook's parts. A child there shares the namespace of its
/// parent, so it is found and made under the parent's prefix.
namespace SheetXml {

inline constexpr char MainUri[] = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";

/// The children of a `worksheet`, in the order of the schema.
inline constexpr const char* SheetOrder[] = {"sheetPr",
                                             "dimension",
                                             "sheetViews",
                                             "sheetFormatPr",
                                             "cols",
                                             "sheetData",
                                             "sheetCalcPr",
                                             "sheetProtection",
                                             "protectedRanges",
                                             "scenarios",
                                             "autoFilter",
                                             "sortState",
                                             "dataConsolidate",
                                             "customSheetViews",
                                             "mergeCells",
                                             "phoneticPr",
                                             "conditionalFormatting",
                                             "dataValidations",
                                             "hyperlinks",
                                             "printOptions",
                                             "pageMargins",
                                             "pageSetup",
                                             "headerFooter",
                                             "rowBreaks",
                                             "colBreaks",
                                             "customProperties",
                                             "cellWatches",
                                             "ignoredErrors",
                                             "smartTags",
                                             "drawing",
                                             "legacyDrawing",
                                             "legacyDrawingHF",
                                             "drawingHF",
                                             "picture",
                                             "oleObjects",
                                             "controls",
                                             "webPublishItems",
                                             "tableParts",
                                             "extLst"};

/// Returns the prefix of the element's name with its colon.
std::string PrefixOf(pugi::xml_node element);
pugi::xml_node Child(pugi::xml_node parent, const char* name);
std::vector<pugi::xml_node> Children(pugi::xml_node parent, const char* name);
/// Returns the node, if it is an element, and all elements below it.
std::vector<pugi::xml_node> AllElements(pugi::xml_node root);
pugi::xml_node Append(pugi::xml_node parent, const char* name);
/// Returns the child, which is inserted at its place in `order` when it is missing.
pugi::xml_node Ensure(pugi::xml_node parent, const char* name, std::span<const char* const> order);
/// Removes an entry of a list and corrects the list's count. Excel refuses most empty lists, so
/// the last entry takes its list along.
void RemoveEntry(pugi::xml_node entry);

QString Text(pugi::xml_node element);
QString Get(pugi::xml_node element, const char* attribute);
void Set(pugi::xml_node element, const char* attribute, const char* value);
void Set(pugi::xml_node element, const char* attribute, const QString& value);
void Set(pugi::xml_node element, const char* attribute, int value);

/// These read and write `r:id`.
QString GetRelationship(pugi::xml_node element);
void SetRelationship(pugi::xml_node element, const QString& id);

/// Returns the bytes of a part: the XML behind its declaration.
QByteArray AsPart(const QString& xml);
/// Returns the content type of a part such as "worksheet" or "styles".
QString SpreadsheetType(const QString& kind);

}  // namespace SheetXml
