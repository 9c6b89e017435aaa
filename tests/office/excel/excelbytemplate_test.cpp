/*
 * Checks that tokens in square brackets in an Excel workbook are replaced by the data of a record.
 * Each test writes its template with a Python snippet through Openpyxl::Make, exports it, and has
 * Openpyxl::Expect compare Python expressions about the finished file with the text they should
 * give. Row numbers there are those of the result, where tables may have pushed rows down.
 */
#include "office/excel/excelbytemplate.h"

#include "office/excel/defaultexceltemplate.h"
#include "office/excel/excelpractice.h"

using namespace Qt::StringLiterals;

namespace {

struct ExcelTemplates : ExcelPractice {
    // Exports the current record only, the one with ID 1 if there is no condition. Returns the
    // path of the result, or an empty string if nothing was made.
    QString Make(const SheetTableOptions& tables = {}, const QString& condition = {}) {
        return ExportToExcelByTemplate(*Rows(condition).Current(), model, OutputFile::Own(file),
                                       {.tables = tables});
    }

    // Only a path; there is no file until a test makes one.
    const QString model = folder.filePath(u"Шаблон.xlsx"_s);
};

TEST_F(ExcelTemplates, TokensBecomeTypedValuesOrPartsOfAText) {
    // A token alone in its cell gives a typed value, such as a date or the number 40; within a
    // text it gives the value as shown, 29.02.1992. An unknown token stays, and so does [City]
    // behind it in the same cell. [Name] inside the Notes data is not replaced either.
    Openpyxl::Make(model, R"(
ws.append(['Документ по данному шаблону делается так'])
ws.append(['[Born]', '[Paid]', '[Полное_имя]', '[tblVisits].[Price_Footer]', '[tblVisits.Count]'])
ws.append(['[Name_2], [Born]: [Price_прописью_2].', '[Name] [Nothing] [City]', '[Notes] [Name]'])
ws.append(['[FacePic]'])
ws['A54'] = ws['A105'] = '[Name]'
ws.oddFooter.center.text = '[City], [Nothing] &P'
ws.oddHeader.left.text = '[Name], [Born]')");
    // In a header or footer & begins a code such as &P, so the one in the city must come out
    // doubled.
    db.Con().Execute(u"UPDATE tblMain SET City = 'Ржев & Зубцов' WHERE ID = 1"_s);
    ASSERT_EQ(Make(), file);
    Openpyxl::Expect(
        file,
        {{"row(1), row(2)", "([], [datetime.datetime(1992, 2, 29, 0, 0), 'Да', 'Вера', 40, 2])"},
         {"row(3)",
          "['Вера, 29.02.1992: Тридцать рублей 00 копеек.', 'Вера [Nothing] [City]', "
          "'=1+1 [Name] и еще немного текста Вера']"},
         {"'A' in ws.column_dimensions and ws.column_dimensions['A'].width > 10", "True"},
         {"ws.oddHeader.left.text, ws.oddFooter.center.text",
          "('Вера, 29.02.1992', 'Ржев && Зубцов, [Nothing] &P')"},
         {"len(ws._images), row(4), row(54), row(105)", "(1, [], ['Вера'], ['[Name]'])"}});
    EXPECT_TRUE(log.boxes.value(0).contains(u"чего в базе нет: Nothing.\n"));
}

TEST_F(ExcelTemplates, AnInvoiceGrowsAtItsTokenAndLosesNoLine) {
    // The first token becomes a header, two visits and a footer in rows 2 to 5, using up the blank
    // row 3. The total therefore moves from row 4 to 6, and its sum grows from B2:B3 to B2:B4. The
    // merged A7:B7 moves along to A15:B15.
    Openpyxl::Make(model, R"(
ws['A2'] = '[tblVisits_Notes_Price]'
ws.merge_cells('A2:B2')
ws['A4'], ws['B4'] = 'Итого, [Name]', '=SUM(B2:B3)'
ws['A5'] = '[tblDrugs_2_0]'
ws['A6'] = '[tblMain]'
ws['A7'] = 'Подпись: [City]'
ws.merge_cells('A7:B7'))");
    ASSERT_EQ(Make({.subTableHeaders = true, .subTableFooters = true}), file);
    Openpyxl::Expect(
        file, {{"row(2), row(3)", "(['Notes', 'Price'], ['=1+1 [Name] и еще немного текста', 30])"},
               {"row(4), row(5), row(6)",
                "([None, 10], [None, '40,00'], ['Итого, Вера', '=SUM(B2:B4)'])"},
               {"row(7), row(8), ws['B8'].border.left.style", "(['Drug'], ['Йод'], 'thin')"},
               {"row(13)[2], row(14), ws['A14'].fill.fgColor.rgb", "('Борис', ['6'], 'FFFFFFCA')"},
               {"'[tbl' in everything, ws.row_dimensions[3].height > 50", "(False, True)"},
               {"row(15), str(ws.merged_cells)", "(['Подпись: Ржев'], 'A15:B15')"}});

    // Record 3 has no visits, so the token's row is left empty and nothing moves.
    ASSERT_EQ(Make({}, u"ID = 3"_s), file);
    Openpyxl::Expect(file, {{"row(2), row(4)", "([], ['Итого, Борис', '=SUM(B2:B3)'])"}});
}

TEST_F(ExcelTemplates, HiddenFieldsAndRecordsStayOut) {
    // Asks for the hidden city in three ways; Борис proves that the table itself was still filled.
    Openpyxl::Make(model, "ws.append(['[City]', '[tblMain].[City]', '[Город #]', '[tblMain]'])");
    HideCityAndAnna();
    ASSERT_EQ(Make(), file);
    Openpyxl::Expect(
        file, {{"[t in everything for t in ('Борис', 'Анна', 'Ржев')]", "[True, False, False]"}});
}

TEST_F(ExcelTemplates, TheDefaultTemplateGivesEachRecordAFileAndIsNotReplacedUnasked) {
    // The path given lacks the final x, and the one returned has it.
    ASSERT_EQ(CreateExcelTemplate(Rows(), model.chopped(1)), model);
    HideCityAndAnna();
    EXPECT_EQ(CreateExcelTemplate(Rows(), model), model);
    EXPECT_EQ(log.questions.size(), 1);
    // The old file was kept: it still has [City], which was hidden before the second call.
    Openpyxl::Expect(model, {{"row(6), row(10), row(11)",
                              "(['Город #:', '[City]'], ['Визиты'], ['[tblVisits]'])"}});

    // The same path is given for each record, so the second goes to "Документ (2).xlsx".
    ASSERT_TRUE(ExportEachToExcelByTemplate(
        Rows(), model, [&](const SourceRecord&) { return file; }, {.autoFit = true}));
    Openpyxl::Expect(folder.filePath(u"Документ (2).xlsx"_s),
                     {{"row(5), row(11), ws._images", "(['Полное имя:', 'Борис'], [], [])"}});
}

TEST_F(ExcelTemplates, BadTemplatesAreToldAndMakeNothing) {
    EXPECT_EQ(Make(), QString()) << "missing";
    Openpyxl::Make(model, "ws['A1'] = '[Name]'");
    // Writing over the template itself is refused, and the template keeps its token.
    EXPECT_EQ(ExportToExcelByTemplate(*Rows().Current(), model, OutputFile::Own(model)), QString());
    Openpyxl::Expect(model, {{"row(1)", "['[Name]']"}});
    // Cut short, the file is no longer a complete workbook.
    ASSERT_TRUE(QFile::resize(model, 1000));
    EXPECT_EQ(Make(), QString()) << "damaged";
    // One message for each of the three failures.
    EXPECT_EQ(log.boxes.size(), 3);
    EXPECT_FALSE(QFile::exists(file));
}

}  // namespace
