/*
 * Estimates a column's width from a small sample of what it holds. `AddText` keeps the texts with
 * the most characters for each style, and `AddNumber` just the least and the greatest number, so
 * the costly measuring with font metrics waits until `Width` is called. `WidthOf` then measures
 * the sample in units of the default font's digit, and `Width` adds reserve and margins and keeps
 * the result within the limits.
 */
#include "formats/workbook/columnfit.h"

#include "formats/workbook/cellvalue.h"
#include "formats/workbook/stylesheet.h"

#include <QFontMetricsF>

using namespace Qt::StringLiterals;

namespace {

constexpr size_t MeasuredTexts = 8;
constexpr double MaxWidth = 255;
constexpr double CellMargins = 1.3;
/// Small letters are drawn wider than in proportion, and the reader may have another font.
constexpr double Reserve = 1.1;
/// A wrapped text takes more lines rather than a column that is wider than 60.
constexpr double MaxWrappedWidth = (60 - CellMargins) / Reserve;
/// What is lost at the ends of lines that break between words.
constexpr double BreakLoss = 1.25;
constexpr double LineSpacing = 1.25;

/// Returns the width of the widest line in points.
double Measure(const QString& text, const StyleSheet::Font& font) {
    // Text is measured at 100 pixels and scaled to the font's size: 250 pixels in a 10 point font
    // are 25 points.
    constexpr int pixels = 100;
    QFont large(font.name);
    large.setPixelSize(pixels);
    large.setBold(font.bold);
    return QFontMetricsF(large).size(0, text).width() * font.size / pixels;
}

}  // namespace

void ColumnFit::AddText(const QString& text, int style, double fixedHeight) {
    Candidates& candidates = CandidatesOf(style);
    auto& texts = candidates.texts;
    if (texts.size() == MeasuredTexts && text.size() <= texts.back().first.size())
        return;
    // With 38 points and a 10 point font, 38 / 12.5 leaves room for 3 whole lines. A `fixedHeight`
    // of 0 gives 0, which is raised to 1 below.
    const int lines =
        candidates.wraps ? int(fixedHeight / (m_styles.FontOf(style).size * LineSpacing)) : 1;
    const auto shorter = std::ranges::find_if(
        texts, [&text](const auto& known) { return known.first.size() < text.size(); });
    texts.insert(shorter, {text, std::max(lines, 1)});
    texts.resize(std::min(texts.size(), MeasuredTexts));
}

void ColumnFit::AddNumber(double number, int style) {
    auto& range = CandidatesOf(style).numberRange;
    const auto [least, greatest] = range.value_or(std::pair(number, number));
    range = {std::min(least, number), std::max(greatest, number)};
}

double ColumnFit::Width() const {
    double width = m_leastWidth;
    for (const auto& [style, candidates] : m_byStyle)
        width = std::max(width, WidthOf(candidates, style) * Reserve + CellMargins);
    return std::min(width, MaxWidth);
}

ColumnFit::Candidates& ColumnFit::CandidatesOf(int style) {
    auto known = m_byStyle.find(style);
    if (known == m_byStyle.end())
        known = m_byStyle.emplace(style, Candidates{m_styles.Wraps(style)}).first;
    return known->second;
}

double ColumnFit::WidthOf(const Candidates& candidates, int style) const {
    const StyleSheet::Font font = m_styles.FontOf(style);
    const double digit = std::max(Measure(u"0"_s, m_styles.FontOf(0)), 1.0);
    double width = 0;
    for (const auto& [text, lines] : candidates.texts) {
        // A text of 90 digits over 3 lines needs 90 * 1.25 / 3 = 37.5.
        const double needed = Measure(text, font) / digit * (lines > 1 ? BreakLoss / lines : 1);
        width = std::max(width, candidates.wraps ? std::min(needed, MaxWrappedWidth) : needed);
    }
    // Both ends are measured, since a minus sign can make the least number the longer one.
    if (const auto& range = candidates.numberRange) {
        for (const double number : {range->first, range->second}) {
            const QString shown = FormatAsExcel(number, m_styles.NumberFormatOf(style));
            width = std::max(width, Measure(shown, font) / digit);
        }
    }
    return width;
}
