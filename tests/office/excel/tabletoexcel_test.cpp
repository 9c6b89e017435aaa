/*
 * Exports the patient table to a real workbook and reads it back with openpyxl expressions. The
 * fixture holds one set of options, which a test adjusts before it calls the export. Failures are
 * checked through the message boxes that log has collected and through what is left on disk.
 */
#include "office/excel/tabletoexcel.h"

#include "db/fulldisk.h"
#include "office/excel/excelpractice.h"

using namespace Qt::StringLiterals;

namespace {

struct TablesToExcel : ExcelPractice {
    // The base class is built first, so file is ready here. The captions stand in another order
    // than in the sheet, where ID comes first and Город # fourth.
    ExcelExport options{.file = OutputFile::Own(file),
                        .fieldCaptions = {u"Город #"_s, u"ID"_s, u"Born"_s, u"Полное имя"_s,
                                          u"Paid"_s, u"FacePic"_s}};
};

TEST_F(TablesToExcel, RecordsAreFollowedByTheirSubTablesAndTheTotals) {
    options.caption = u"Пациенты"_s;
    options.landscape = options.footers = options.subTableHeaders = options.subTableFooters = true;
    options.subTableCaptions = {u"Визиты"_s};
    ASSERT_TRUE(ExportTableToExcel(Rows(), options));
    // Rows 1 and 2 are the caption and the headers. Vera takes rows 3 to 8: her record, the visit
    // headers, two visits, their sum 30 + 10 = 40 and a blank row. Anna starts at 9 and Boris
    // stands at 14. Row 15 sums the IDs, 1 + 2 + 3 = 6. Notes that begin with "=" stay text.
    Openpyxl::Expect(file,
                     {{"row(1), ws.page_setup.orientation", "(['Пациенты'], 'landscape')"},
                      {"row(2)", "['ID', 'Born', 'Полное имя', 'Город #', 'Paid', 'FacePic']"},
                      {"row(3)", "[1, datetime.datetime(1992, 2, 29, 0, 0), 'Вера', 'Ржев', 'Да']"},
                      {"ws._images[0].anchor._from.col, ws.row_dimensions[3].height", "(5, 240.0)"},
                      {"row(4), ws['A4'].font.i, ws['A5'].font.sz",
                       "(['ID', 'MainID', 'Price', 'Notes'], True, 7.0)"},
                      {"row(5), ws['C5'].number_format, ws.row_dimensions[5].height",
                       "([1, 1, 30, '=1+1 [Name] и еще немного текста'], '#,##0.00', 36.0)"},
                      {"row(7), row(8), row(9)",
                       "([None, None, '40,00'], [], [2, None, 'Анна', 'Старица', 'Нет'])"},
                      {"row(14)[2], row(15), ws['A15'].font.b", "('Борис', ['6'], True)"}});
}

TEST_F(TablesToExcel, SubTableFieldsGoUnderColumnsOfTheSameCaption) {
    // The case differs from "Город #", yet both count as the same caption. Without headers for the
    // visits, row 5 is the second one, and its price 10 lands in the fourth column.
    Set(u"tblVisits.Price.Caption"_s, u"город #"_s);
    options.caption = u"Пациенты"_s;
    options.alignSameFields = true;
    options.subTableCaptions = {u"Визиты"_s};
    ASSERT_TRUE(ExportTableToExcel(Rows(), options));
    Openpyxl::Expect(file, {{"row(5)", "[2, None, None, 10]"}});
}

TEST_F(TablesToExcel, HiddenFieldsAndRecordsStayOut) {
    HideCityAndAnna();
    ASSERT_TRUE(ExportTableToExcel(Rows(), options));
    Openpyxl::Expect(file, {{"[t in everything for t in ('Вера', 'Анна', 'Ржев', 'Город')]",
                             "[True, False, False, False]"}});
}

TEST_F(TablesToExcel, FailuresAreToldAndLeaveTheOldFile) {
    // One header and one record make the two rows that must survive the failed export.
    ASSERT_TRUE(ExportTableToExcel(Rows(u"ID = 2"_s), options));
    {
        // The full disk lasts for this block, so the later export fails for its missing folder
        // instead.
        const FullDisk full(500);
        EXPECT_FALSE(ExportTableToExcel(Rows(), options));
    }
    Openpyxl::Expect(file, {{"ws.max_row", "2"}});
    options.file = OutputFile::Own(folder.filePath(u"a/b/c.xlsx"_s));
    EXPECT_FALSE(ExportTableToExcel(Rows(), options));
    ASSERT_EQ(log.boxes.size(), 2);
    EXPECT_TRUE(log.boxes[0].startsWith(u"Не удалось сохранить файл"));
    EXPECT_TRUE(log.boxes[1].endsWith(u"не найдена!"));
}

}  // namespace
