#pragma once

#include <QString>

#include <map>
#include <optional>
#include <vector>

class StyleSheet;

/// Works out how wide a column must be. Only its few longest texts and largest numbers are
/// measured.
class ColumnFit {
public:
    explicit ColumnFit(const StyleSheet& styles) : m_styles(styles) {}

    /// `fixedHeight` is that of the cell's row in points, or 0 when the row grows with its text.
    void AddText(const QString& text, int style, double fixedHeight);
    void AddNumber(double number, int style);
    /// Keeps the column from getting narrower for a formula, whose result is not known.
    void AddUnknown(double presentWidth) { m_leastWidth = presentWidth; }

    /// In digits of the default font; 0 for a column without values.
    double Width() const;

private:
    struct Candidates {
        bool wraps;
        /// Longest first, each with the number of lines over which it can be spread.
        std::vector<std::pair<QString, int>> texts = {};
        std::optional<std::pair<double, double>> numberRange = {};
    };

    Candidates& CandidatesOf(int style);
    double WidthOf(const Candidates& candidates, int style) const;

    const StyleSheet& m_styles;
    std::map<int, Candidates> m_byStyle;
    double m_leastWidth = 0;
};
