#include "formats/workbook/workbook.h"

#include "formats/workbook/openpyxl.h"
#include "util/files/fileerror.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using Values::MakeDate;

namespace {

class Workbooks : public testing::Test {
protected:
    Package Template() const { return Package::Open(templatePath, PackageKind::Excel); }

    QTemporaryDir folder;
    const QString templatePath = folder.filePath(u"template.xlsx"_s);
    const QString path = folder.filePath(u"result.xlsx"_s);
};

EmbeddedPicture Square() {
    QImage image(40, 40, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer png;
    image.save(&png, "PNG");
    return EmbeddedPicture::FromBytes(png.data()).value();
}

TEST_F(Workbooks, ValuesKeepTheirTypesAndShowWhatTheGridShows) {
    const struct {
        int type;
        QString pattern;
        QVariant value;
        const char* expected;
    } cases[] = {
        {Ado::VarWChar, {}, u"=1+1 <b> & \"x\" ≥\x01"_s, R"(('s', '=1+1 <b> & "x" ≥', 'General'))"},
        {Ado::VarWChar, {}, u"007"_s, "('s', '007', 'General')"},
        {Ado::LongVarWChar, {}, u" a\r\nb\rc"_s, R"(('s', ' a\nb\nc', 'General'))"},
        {Ado::Boolean, {}, true, "('s', 'Да', 'General')"},
        {Ado::Integer, {}, Values::Null(), "('n', None, 'General')"},
        {Ado::Currency, u"Currency"_s, 1234567.89, R"(('n', 1234567.89, '#,##0.00"р."'))"},
        {Ado::Double, u"Percent"_s, 0.125, "('n', 0.125, '0.00%')"},
        {Ado::BigInt, {}, 790012345678LL, "('n', 790012345678, '0')"},
        {Ado::BigInt, {}, 1234567890123456789LL, "('s', '1234567890123456789', 'General')"},
        {Ado::Date,
         {},
         MakeDate(1992, 2, 29),
         R"(('d', datetime.datetime(1992, 2, 29, 0, 0), 'dd\\.mm\\.yyyy'))"},
        {Ado::Date, u"HH:nn"_s, MakeDate(1899, 12, 30, 10, 15),
         "('d', datetime.time(10, 15), 'hh:mm')"},
        {Ado::Date, {}, MakeDate(1900, 2, 28), "('s', '28.02.1900', 'General')"},
        {Ado::Date, u"q"_s, MakeDate(2020, 5, 1), "('s', '2', 'General')"},
    };
    Workbook book;
    std::vector<Openpyxl::Fact> facts{{"ws['A3'].alignment.wrap_text", "True"},
                                      {"'a_x005F_x0041_' in everything", "True"}};
    int row = 0;
    for (const auto& c : cases) {
        book.ActiveSheet().SetValue({++row, 1}, CellFormat(c.type, c.pattern).ToCell(c.value));
        facts.push_back(
            {"(c := ws.cell(" + std::to_string(row) + ", 1)).data_type, c.value, c.number_format",
             c.expected});
    }
    book.ActiveSheet().SetValue({1, 2}, {u"a_x0041_"_s});
    EXPECT_THROW(book.ActiveSheet().SetValue({MaxSheetRows + 1, 1}, {1.0}), FileError);
    book.Save(OutputFile::Own(path));
    Openpyxl::Expect(path, facts);
}

TEST_F(Workbooks, StylesAddUpAndTheTemplatesOwnLookStays) {
    Openpyxl::Make(templatePath, R"(
wb.epoch = openpyxl.utils.datetime.CALENDAR_MAC_1904
ws['A1'].font = Font(name='Times New Roman', size=14, italic=True)
ws['A1'].number_format = '0.000'
ws['A2'].number_format = '@'
ws.column_dimensions['B'].width = 30
ws.column_dimensions['B'].min, ws.column_dimensions['B'].max = 2, 4)");
    Workbook book(Template());
    Worksheet& sheet = book.ActiveSheet();
    const CellValue date = CellFormat(Ado::Date).ToCell(MakeDate(2020, 5, 1));
    sheet.SetValue({1, 1}, {1.5, u"0.0"_s});
    sheet.SetValue({2, 1}, date);
    sheet.SetValue({3, 1}, date);
    sheet.SetColumnStyle(3, {.fontSize = 20, .horizontal = CellStyle::Horizontal::Right});
    sheet.SetRowStyle(1, {.fontSize = 8, .bold = true, .fill = qRgb(255, 255, 77)});
    sheet.SetValue({1, 3}, {u"Иванов"_s});
    sheet.DrawFrame({{1, 1}, {2, 3}});
    sheet.FitColumn(3);
    book.Save(OutputFile::Own(path));
    Openpyxl::Expect(
        path,
        {{"(f := ws['A1'].font).name, f.sz, f.b, f.i", "('Times New Roman', 8.0, True, True)"},
         {"ws['A1'].number_format, ws['A2'].value", "('0.000', '01.05.2020')"},
         {"ws['A3'].value", "datetime.datetime(2020, 5, 1, 0, 0)"},
         {"(c := ws['C1']).font.sz, c.alignment.horizontal, c.fill.fgColor.rgb",
          "(8.0, 'right', 'FFFFFF4D')"},
         {"(b := ws['C1'].border).top.style, b.right.style, b.left.style",
          "('thin', 'thin', None)"},
         {"[w if w == 30 else 4 < w < 10 for w in (ws.column_dimensions[c].width for c in 'BCD')]",
          "[30.0, True, 30.0]"}});
}

TEST_F(Workbooks, InsertedRowsTakeEverythingBelowThemAlong) {
    Openpyxl::Make(templatePath, R"(
from openpyxl import chart, comments
from openpyxl.formatting.rule import CellIsRule
from openpyxl.worksheet import datavalidation, pagebreak, table
summary = ws
summary['A1'] = '=Счет!B5*2'
ws = wb.create_sheet('Счет')
wb.active = 1
ws['A2'], ws['B2'] = 'Услуга', 'Цена'
ws['B3'].font = Font(bold=True)
ws.add_table(table.Table(displayName='T', ref='A2:B4'))
ws['B5'] = '=SUM(B3:B4)'
ws['A7'] = 'Подпись'
ws.merge_cells('A7:C7')
ws.merge_cells('D4:E4')
ws.row_dimensions[7].height = 40
ws['A8'].comment = comments.Comment('note', 'me')
ws['A9'].hyperlink = 'https://example.org'
ws.conditional_formatting.add('B3:B5', CellIsRule(operator='equal', formula=['$B$5']))
ws.add_data_validation(datavalidation.DataValidation(type='list', formula1='$A$7:$A$8', sqref='C8'))
ws.row_breaks.append(pagebreak.Break(id=6))
ws.print_area = 'A1:E9'
for sheet in summary, ws:
    bars = chart.BarChart()
    bars.add_data(chart.Reference(ws, min_col=2, min_row=3, max_row=4))
    sheet.add_chart(bars, 'D8'))");
    Workbook book(Template());
    Worksheet& sheet = book.ActiveSheet();
    sheet.InsertRows(4, 30);
    sheet.DeleteRows(34, 1);
    sheet.SetValue({2, 1}, {u"Что сделано"_s});
    sheet.AddPicture({1, 1}, Square());
    book.Save(OutputFile::Own(path));
    Openpyxl::Expect(
        path,
        {{"ws['B34'].value, wb['Sheet']['A1'].value", "('=SUM(B3:B33)', '=Счет!B34*2')"},
         {"ws['B33'].font.b, ws['A36'].value, ws.row_dimensions[36].height",
          "(True, 'Подпись', 40.0)"},
         {"str(ws.merged_cells), '$A$1:$E$38' in str(ws.print_area)", "('A36:C36', True)"},
         {"ws['A37'].comment.text, ws['A38'].hyperlink.target", "('note', 'https://example.org')"},
         {"':Row>36<' in everything", "True"},
         {"[(str(c.sqref), c.rules[0].formula) for c in ws.conditional_formatting]",
          "[('B3:B34', ['$B$34'])]"},
         {"[(str(v.sqref), v.formula1) for v in ws.data_validations.dataValidation]",
          "[('C37', '$A$36:$A$37')]"},
         {"ws.row_breaks.brk[0].id", "35"},
         {"(t := ws.tables['T']).ref, t.autoFilter.ref, t.tableColumns[0].name",
          "('A2:B33', 'A2:B33', 'Что сделано')"},
         {"[((c := s._charts[0]).anchor._from.row, c.series[0].val.numRef.f) for s in wb]",
          R"([(7, "'Счет'!$B$3:$B$33"), (36, "'Счет'!$B$3:$B$33")])"},
         {"[i.anchor._from.row for i in ws._images]", "[0]"}});
}

TEST_F(Workbooks, SharedFormulasAreWrittenOutAndOldResultsDropped) {
    Openpyxl::Make(templatePath, "wb.create_sheet('Other')['A1'] = 1");
    Package source = Template();
    source.Put(u"xl/worksheets/sheet1.xml"_s, R"(
<x:worksheet xmlns:x="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><x:sheetData>
<x:row><x:c t="inlineStr"><x:is><x:r><x:t>[Last</x:t></x:r><x:r><x:t>Name]_x0021_</x:t></x:r>
<x:rPh sb="0" eb="1"><x:t>no</x:t></x:rPh></x:is></x:c></x:row>
<x:row r="2"><x:c r="B2"><x:f t="shared" ref="B2:B3" si="0">A2*2</x:f><x:v>777</x:v></x:c></x:row>
<x:row r="3" hidden="1"><x:c r="B3"><x:f t="shared" si="0"/><x:v>777</x:v></x:c></x:row>
</x:sheetData></x:worksheet>)"_ba);
    source.Put(u"xl/calcChain.xml"_s, "<calcChain/>");
    source.Relate(source.MainPart(), u"calcChain"_s, u"xl/calcChain.xml"_s);

    Workbook book(source);
    EXPECT_EQ(book.ActiveSheet().Text({1, 1}), u"[LastName]!"_s);
    book.ActiveSheet().InsertRows(3, 2);
    book.ActiveSheet().SetValue({3, 1}, {u"new"_s});
    book.Save(OutputFile::Own(path));
    Openpyxl::Expect(
        path, {{"row(2), row(3), row(5)", "([None, '=A2*2'], ['new'], [None, '=A5*2'])"},
               {"ws.row_dimensions[5].hidden, wb.calculation.fullCalcOnLoad", "(True, True)"},
               {"'>777<' in everything, 'calcChain' in everything", "(False, False)"}});
    for (const QString& untouched : {u"xl/worksheets/sheet2.xml"_s, u"xl/styles.xml"_s})
        EXPECT_EQ(book.ToPackage().Bytes(untouched), source.Bytes(untouched));
}

TEST_F(Workbooks, EveryKindOfChartGetsItsSheetWithStoredValues) {
    Workbook book;
    Worksheet& data = book.AddSheet();
    for (int row = 2; row <= 4; ++row) {
        data.SetValue({row, 1}, {row * 1.5});
        data.SetValue({row, 2}, {row * -2.0});
    }
    const CellRange first{{2, 1}, {4, 1}};
    for (int kind = 0; kind <= int(SheetChart::Kind::Areas3D); ++kind) {
        book.AddChartSheet({.kind = SheetChart::Kind(kind),
                            .series = {{u"Вес"_s, first}, {u"<Рост>"_s, {{2, 2}, {4, 2}}}},
                            .categories = first,
                            .title = u"Вес & рост"_s},
                           data);
    }
    book.Save(OutputFile::Own(path));
    Openpyxl::Expect(
        path,
        {{"wb.sheetnames[:4]", "['Лист1', 'Лист2', 'Диаграмма1', 'Диаграмма2']"},
         {"' '.join(s._charts[0].tagname for s in wb.chartsheets)",
          "'barChart barChart lineChart areaChart bar3DChart line3DChart area3DChart'"},
         {"(s := ws._charts[0].series[1]).tx.v, s.val.numRef.f, s.val.numRef.numCache.pt[2].v",
          R"(('<Рост>', "'Лист2'!$B$2:$B$4", -8.0))"}});
}

}  // namespace
