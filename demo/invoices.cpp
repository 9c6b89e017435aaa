/*
 * Builds two invoice templates as workbooks whose bracketed tokens mark the values to fill in. An
 * Invoice writes downwards, with m_row on the last row used: the constructor writes the
 * letterhead, AddServices the table, Finish the sums and the signature. Finish then turns the
 * workbook into a package and edits its XML for formulas, page setup and a repeated heading.
 * AddServices has to run once before Finish, whose formulas are built from the row it notes.
 */
#include "demo/templates.h"
#include "formats/workbook/workbook.h"

using namespace Qt::StringLiterals;

namespace {

using Horizontal = CellStyle::Horizontal;
using Vertical = CellStyle::Vertical;

constexpr QRgb Green = qRgb(0x1F, 0x6B, 0x52);
constexpr QRgb Grey = qRgb(0x66, 0x66, 0x66);
const QString Money = uR"(#,##0.00"р. ")"_s;

struct ServiceColumn {
    QStringView caption;
    int width;  ///< In characters.
    Horizontal horizontal;
    /// The blanks keep the values off the lines.
    QString format;
};
// The order counts: Finish names the columns D (paid) and E (sum) by their letters, and the tokens
// of AddServices are matched by position.
const ServiceColumn serviceColumns[] = {{u"Дата", 16, Horizontal::Right, uR"(dd\.mm\.yyyy\ )"_s},
                                        {u"Услуга", 38, Horizontal::Left, uR"(\ @)"_s},
                                        {u"Врач", 18, Horizontal::Left, uR"(\ @)"_s},
                                        {u"Оплачено", 11, Horizontal::Center, {}},
                                        {u"Сумма", 14, Horizontal::Right, Money}};
constexpr int LastColumn = std::size(serviceColumns);

/// Writes a sheet from top to bottom: the letterhead, the services, the sums and the signature.
class Invoice {
public:
    // Uses rows 1 to 9 and leaves row 10 empty, so the headings of the services land in row 11 and
    // the tokens in row 12.
    Invoice(const QString& title, const QString& payer) {
        Line(u"[НАША_ОРГАНИЗАЦИЯ]"_s, {.fontSize = 17, .bold = true, .color = Green}, 26);
        Line(u"[НАШ_АДРЕС]  ·  телефон [НАШ_ТЕЛЕФОН]"_s, {.fontSize = 9, .color = Grey}, 20);
        m_sheet.SetStyle({{m_row, 1}, {m_row, LastColumn}}, {.borders = CellStyle::Bottom});
        ++m_row;
        Fact(u"Получатель"_s, u"[НАША_ОРГАНИЗАЦИЯ], ИНН [НАШ_ИНН], КПП [НАШ_КПП]"_s);
        Fact(u"Расчётный счёт"_s, u"[НАШ_РАСЧЕТНЫЙ_СЧЕТ]"_s);
        Fact(u"Банк"_s, u"[НАШ_БАНК], БИК [НАШ_БИК], к/с [НАШ_КОРР_СЧЕТ]"_s);
        ++m_row;
        Line(title, {.fontSize = 14, .bold = true}, 28);
        Fact(u"Плательщик"_s, payer);
        ++m_row;
    }

    /// Adds the table with one row of tokens.
    void AddServices(const QStringList& tokens) {
        m_sheet.SetRowHeight(++m_row, 20);
        for (int column = 1; column <= LastColumn; ++column) {
            const ServiceColumn& service = serviceColumns[column - 1];
            Put({m_row, column}, service.caption.toString(),
                {.bold = true,
                 .fill = qRgb(0xE4, 0xF1, 0xEB),
                 .borders = CellStyle::AllBorders,
                 .horizontal = Horizontal::Center});
            // value() gives an empty text past the end of the list, so with a single token the
            // other four cells get only their style.
            Put({m_row + 1, column}, tokens.value(column - 1),
                {.borders = CellStyle::AllBorders,
                 .horizontal = service.horizontal,
                 .numberFormat = service.format});
        }
        m_sheet.SetRowHeight(m_row + 1, 18);
        m_servicesRow = ++m_row;
        // The sums reach over the empty row, so that they grow with the rows put in above it.
        m_sheet.SetRowHeight(++m_row, 6);
    }

    /// Finishes the invoice. The footer names its patient on every page.
    Package Finish(const QString& amountInWords, const QString& footer) {
        // With the tokens in row 12 this is D12:D13, the empty row 13 included, and the sums are
        // E12:E13.
        const QString paid = u"D%1:D%2"_s.arg(m_servicesRow).arg(m_servicesRow + 1);
        const QString sums = QString(paid).replace(u'D', u'E');
        Sum(u"Итого:"_s, u"SUM(%1)"_s.arg(sums), false);
        Sum(u"Оплачено:"_s, uR"(SUMIF(%1,"Да",%2))"_s.arg(paid, sums), false);
        // Both row numbers are taken before Sum moves on: with the total in row 14 and the paid
        // sum in row 15, row 16 gets =E14-E15.
        Sum(u"К оплате:"_s, u"E%1-E%2"_s.arg(m_row - 1).arg(m_row), true);
        ++m_row;
        Line(u"Оказано услуг на сумму: %1"_s.arg(amountInWords), {}, 16);
        Line(u"Медицинские услуги НДС не облагаются."_s, {.color = Grey}, 16);
        m_row += 2;
        Line(
            u"Руководитель  ______________________  [ФИО_РУКОВОДИТЕЛЯ], "
            u"[ДОЛЖНОСТЬ_РУКОВОДИТЕЛЯ]"_s,
            {}, 24);
        Line(u"М. П."_s, {.fontSize = 9, .color = Grey}, 20);

        Package package = m_book.ToPackage();
        const pugi::xml_node sheet =
            package.Edit(package.TargetOfType(package.MainPart(), u"worksheet"_s));
        TurnTextsIntoFormulas(sheet);
        SetUpPage(sheet, footer);
        RepeatRow(package, m_servicesRow - 1);
        return package;
    }

private:
    void Put(CellAddress cell, const QString& text, CellStyle style) {
        style.vertical = Vertical::Center;
        m_sheet.SetValue(cell, text.isEmpty() ? CellValue() : CellValue{text});
        m_sheet.SetStyle(cell, style);
    }

    // Moves to the next row first, so m_row stays on the row just written; Fact relies on that to
    // put its value beside the label.
    void Line(const QString& text, const CellStyle& style, double height) {
        Put({++m_row, 1}, text, style);
        m_sheet.SetRowHeight(m_row, height);
    }

    void Fact(const QString& label, const QString& value) {
        Line(label, {.color = Grey}, 16);
        Put({m_row, 2}, value, {});
    }

    void Sum(const QString& label, const QString& formula, bool bold) {
        m_sheet.SetRowHeight(++m_row, 16);
        Put({m_row, LastColumn - 1}, label, {.bold = bold, .horizontal = Horizontal::Right});
        // The equals sign is the mark by which TurnTextsIntoFormulas finds the cell.
        Put({m_row, LastColumn}, u'=' + formula, {.bold = bold, .numberFormat = Money});
    }

    /// A workbook writes no formulas of its own, so they were put in as texts.
    static void TurnTextsIntoFormulas(pugi::xml_node sheet) {
        // Takes any text cell that begins with an equals sign, so no other text of the sheet may
        // begin with one.
        for (const pugi::xpath_node& found : sheet.select_nodes("//c[starts-with(is/t, '=')]")) {
            pugi::xml_node cell = found.node();
            // Copies the text without its equals sign, so =E14-E15 becomes E14-E15. This has to
            // come before the removal of "is", which holds the text.
            cell.append_child("f").text() = cell.child("is").child("t").text().get() + 1;
            cell.remove_child("is");
            // The type named an inline string, which the cell no longer has.
            cell.remove_attribute("t");
        }
    }

    /// Has the row printed at the top of every page.
    static void RepeatRow(Package& package, int row) {
        pugi::xml_node book = package.Edit(package.MainPart());
        const pugi::xml_node sheets = book.child("sheets");
        // Excel expects definedNames after sheets. For row 11 the name refers to $11:$11 of the
        // first sheet, which localSheetId 0 stands for.
        pugi::xml_node name =
            book.insert_child_after("definedNames", sheets).append_child("definedName");
        name.append_attribute("name") = "_xlnm.Print_Titles";
        name.append_attribute("localSheetId") = 0;
        const QString sheet = QString::fromUtf8(sheets.child("sheet").attribute("name").value());
        name.text() = u"'%1'!$%2:$%2"_s.arg(sheet).arg(row).toUtf8().constData();
    }

    /// Sets the widths, hides the grid lines and has the sheet printed one A4 page wide.
    static void SetUpPage(pugi::xml_node sheet, const QString& footer) {
        QString columns;
        for (int i = 0; i < LastColumn; ++i)
            columns += uR"(<col min="%1" max="%1" width="%2" customWidth="1"/>)"_s.arg(i + 1).arg(
                serviceColumns[i].width);
        const QString xml =
            uR"(<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>)"
            uR"(<sheetViews><sheetView showGridLines="0" workbookViewId="0"/></sheetViews>)"
            uR"(<cols>%1</cols>)"_s.arg(columns);
        const pugi::xml_node cells = sheet.child("sheetData");
        // Clears everything ahead of the cells, to make room for sheetPr, sheetViews and cols in
        // the order that the schema demands.
        while (cells.previous_sibling())
            sheet.remove_child(cells.previous_sibling());
        pugi::xml_document head;
        head.load_string(xml.toUtf8().constData());
        for (const pugi::xml_node element : head.children())
            sheet.insert_copy_before(element, cells);

        // pageSetup has to stand between pageMargins and headerFooter. Without a pageMargins
        // element pugixml would insert nothing.
        sheet.remove_child("pageSetup");
        pugi::xml_node page = sheet.insert_child_after("pageSetup", sheet.child("pageMargins"));
        page.append_attribute("paperSize") = 9;
        // Zero leaves the number of pages open, so that only the width is fitted.
        page.append_attribute("fitToHeight") = 0;
        // Excel's codes: &C centres, the quoted name sets the font, &9 its size, &K the colour,
        // and &P is the page number.
        const QString text = uR"(&C&"Arial,Regular"&9&K666666%1  ·  страница &P)"_s.arg(footer);
        sheet.insert_child_after("headerFooter", page).append_child("oddFooter").text() =
            text.toUtf8().constData();
    }

    Workbook m_book;
    // Refers into m_book, which therefore has to be declared first.
    Worksheet& m_sheet = m_book.ActiveSheet();
    int m_row = 0;
    int m_servicesRow = 0;
};

}  // namespace

Package Demo::VisitInvoice() {
    Invoice invoice(u"Счёт № [ID] за медицинские услуги"_s,
                    u"[PatientNameCalc], карта № [qdfMain].[CardNumber]"_s);
    invoice.AddServices(
        {u"[ExamDate]"_s, u"[ExamNameCalc]"_s, u"[DoctorNameCalc]"_s, u"[Paid]"_s, u"[Price]"_s});
    return invoice.Finish(u"[Price_прописью]"_s,
                          u"[PatientNameCalc], карта № [qdfMain].[CardNumber], счёт № [ID]"_s);
}

Package Demo::CardInvoice() {
    Invoice invoice(u"Счёт за медицинские услуги по карте № [CardNumber]"_s, u"[FullNameCalc]"_s);
    invoice.AddServices({u"[qdfExams_ExamDate_ExamNameCalc_DoctorNameCalc_Paid_Price]"_s});
    return invoice.Finish(u"[qdfExams].[Price_Footer_прописью]"_s,
                          u"[FullNameCalc], карта № [CardNumber]"_s);
}
