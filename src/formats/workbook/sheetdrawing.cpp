/*
 * Places pictures and charts on a sheet by appending anchors to its drawing part. The constructor
 * follows the sheet's relationship to that part, or makes and links a new one, and then finds the
 * highest id in use. AddPicture and AddChart each take the next id, link their target to the
 * drawing and hand the finished XML to AddAnchor. The package is held by reference and must
 * outlive the object.
 */
#include "formats/workbook/sheetdrawing.h"

#include "formats/workbook/sheetxml.h"

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

// Begins with a space because it is put directly behind an element's name.
const QString Namespaces =
    uR"( xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing")"
    uR"( xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main")"
    uR"( xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships")"_s;

}  // namespace

SheetDrawing::SheetDrawing(Package& package, const QString& sheetPart, pugi::xml_node sheet)
    : m_package(package),
      m_part(package.TargetOfId(sheetPart, GetRelationship(Child(sheet, "drawing")))) {
    // Whatever doesn't lead to a part in the package ends here, such as a sheet without a
    // `drawing` element.
    if (!package.Has(m_part)) {
        m_part = package.FreeName(u"xl/drawings/drawing%1.xml"_s);
        package.Put(m_part, AsPart(u"<xdr:wsDr%1/>"_s.arg(Namespaces)),
                    u"application/vnd.openxmlformats-officedocument.drawing+xml"_s);
        // The place in SheetOrder matters, as the schema prescribes the order of a worksheet's
        // children.
        SetRelationship(Ensure(sheet, "drawing", SheetOrder),
                        package.Relate(sheetPart, u"drawing"_s, m_part));
    }
    // Every `id` in the drawing counts, whichever element bears it, so a new number can't repeat
    // an existing one. Attributes with a prefix, such as `r:id`, have another name and are passed
    // over, and a text that is no number reads as 0.
    for (const pugi::xml_node element : AllElements(package.Read(m_part)))
        m_lastId = std::max(m_lastId, element.attribute("id").as_int());
}

void SheetDrawing::AddPicture(CellAddress cell, const EmbeddedPicture& picture) {
    const QString size = uR"(cx="%1" cy="%2")"_s.arg(picture.width).arg(picture.height);
    // Cell addresses count from 1 and anchors from 0, so a picture at B3 gets column 1 and row 2.
    // The size is written twice, for the anchor and for the shape.
    AddAnchor(u"oneCellAnchor"_s,
              uR"(<xdr:from><xdr:col>%1</xdr:col><xdr:colOff>0</xdr:colOff>)"
              uR"(<xdr:row>%2</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from><xdr:ext %3/>)"
              uR"(<xdr:pic><xdr:nvPicPr><xdr:cNvPr id="%4" name="Рисунок %4"/><xdr:cNvPicPr/>)"
              uR"(</xdr:nvPicPr><xdr:blipFill><a:blip r:embed="%5"/>)"
              uR"(<a:stretch><a:fillRect/></a:stretch></xdr:blipFill>)"
              uR"(<xdr:spPr><a:xfrm><a:off x="0" y="0"/><a:ext %3/></a:xfrm>)"
              uR"(<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></xdr:spPr></xdr:pic>)"_s.arg(
                  QString::number(cell.column - 1), QString::number(cell.row - 1), size,
                  QString::number(++m_lastId), m_package.AddPicture(m_part, picture)));
}

void SheetDrawing::AddChart(const QString& chartPart) {
    // The extent is in EMU, 360000 to the centimetre, which makes about 25.8 by 16.9 cm. The zero
    // extent inside the frame is only a formality, as the anchor gives the size.
    AddAnchor(u"absoluteAnchor"_s,
              uR"(<xdr:pos x="0" y="0"/><xdr:ext cx="9300000" cy="6080000"/><xdr:graphicFrame>)"
              uR"(<xdr:nvGraphicFramePr><xdr:cNvPr id="%1" name="Диаграмма %1"/>)"
              uR"(<xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr>)"
              uR"(<xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm>)"
              uR"(<a:graphic><a:graphicData uri="%2"><c:chart xmlns:c="%2" r:id="%3"/>)"
              uR"(</a:graphicData></a:graphic></xdr:graphicFrame>)"_s.arg(
                  QString::number(++m_lastId),
                  u"http://schemas.openxmlformats.org/drawingml/2006/chart"_s,
                  m_package.Relate(m_part, u"chart"_s, chartPart)));
}

/// The anchor declares its own prefixes, so those of the template's drawing don't matter.
void SheetDrawing::AddAnchor(const QString& element, const QString& content) {
    const QByteArray xml =
        u"<xdr:%1%2>%3<xdr:clientData/></xdr:%1>"_s.arg(element, Namespaces, content).toUtf8();
    // The bytes are parsed and added behind the existing anchors. pugixml copies the buffer, so it
    // may go when the method returns.
    m_package.Edit(m_part).append_buffer(xml.constData(), xml.size());
}
