#pragma once

#include "formats/package/package.h"
#include "formats/workbook/sheetchart.h"
#include "formats/workbook/stylesheet.h"
#include "formats/workbook/worksheet.h"

#include <list>

/// An Excel workbook, new or from a template. What is not written to stays as it was. Formulas are
/// never calculated here: whoever opens the file does that. Failures are thrown as FileError.
class Workbook {
public:
    /// Starts a workbook with one empty sheet, "Лист1".
    Workbook();
    explicit Workbook(Package package);
    Q_DISABLE_COPY_MOVE(Workbook)

    /// Returns the sheet that was saved as active; for a chart sheet, the first one with cells.
    Worksheet& ActiveSheet() { return m_sheets.front(); }
    /// Adds an empty sheet behind the others.
    Worksheet& AddSheet();
    /// Adds a chart of cells of `data` behind the other sheets. The file then opens at the chart.
    void AddChartSheet(const SheetChart& chart, const Worksheet& data);

    /// Returns the package with all that has been written so far.
    const Package& ToPackage();
    void Save(const OutputFile& file) { ToPackage().Save(file); }

private:
    friend class Worksheet;
    struct SheetEntry {
        QString name;
        QString part;
        bool hasCells;
    };

    std::vector<SheetEntry> Entries() const;
    void ResetAllFormulas();
    void ShiftRows(Worksheet& sheet, RowShift shift);
    void ShiftPartsOf(const QString& part, const QString& ownSheet, const QString& shiftedSheet,
                      RowShift shift);

    Package m_package;
    QString m_mainPart;
    QString m_stylesPart;
    StyleSheet m_styles;
    QStringList m_strings;
    bool m_countsFrom1904 = false;
    std::list<Worksheet> m_sheets;  ///< Those that are written to, the active one first.
};
