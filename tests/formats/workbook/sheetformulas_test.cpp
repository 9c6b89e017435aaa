#include "formats/workbook/sheetformulas.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(SheetFormulas, ReferencesFollowTheirRowsAndLookAlikesStay) {
    constexpr RowShift insert{5, 10};
    constexpr RowShift remove{5, -1};
    const struct {
        const char* formula;
        RowShift shift;
        const char* expected;
    } cases[] = {
        {"SUM(D4:D5)+$E$9*A4", insert, "SUM(D4:D15)+$E$19*A4"},
        {"Счет!A7+'счет'!A7+Прочее!A7:B8+'It''s A7'!A7", insert,
         "Счет!A17+'счет'!A17+Прочее!A7:B8+'It''s A7'!A7"},
        {R"("A7 ""B7"""&A7)", insert, R"("A7 ""B7"""&A17)"},
        {"LOG10(A7)+ЦенаA7+_A7+ZZZ7+1E7+Итог.A7", insert, "LOG10(A17)+ЦенаA7+_A7+ZZZ7+1E7+Итог.A7"},
        {"T[[#All],[A7]]+[1]Счет!A7+Q7!A7", insert, "T[[#All],[A7]]+[1]Счет!A7+Q7!A7"},
        {"Счет!$3:$6,A:B,A7:A1048576", insert, "Счет!$3:$16,A:B,A17:A1048576"},
        {"SUM(D4:D5,D5:D7)+D6+D5", remove, "SUM(D4:D4,D5:D6)+D5+#REF!"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(
            ShiftFormula(QString::fromUtf8(c.formula), u"Счет"_s, u"Счет"_s, c.shift).toStdString(),
            c.expected);
    }
    EXPECT_EQ(ShiftFormula(u"A7+Счет!A7"_s, u"Прочее"_s, u"Счет"_s, insert), u"A7+Счет!A17"_s);
    EXPECT_EQ(ShiftRanges(u"A5:B5 C6"_s, remove), u"C5"_s);
    EXPECT_EQ(CopyFormula(u"Z1*$B$1+B$1+$B1"_s, 2, 1), u"AA3*$B$1+C$1+$B3"_s);
}

TEST(SheetFormulas, ColumnsAreNamedBeyondZ) {
    for (const auto& [number, name] : std::map<int, std::string>{
             {-1, ""}, {0, "A"}, {26, "Z"}, {27, "AA"}, {52, "AZ"}, {261, "JA"}, {16384, "XFD"}})
        EXPECT_EQ(GetExcelColumnName(number).toStdString(), name);
}
