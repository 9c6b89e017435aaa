#pragma once

#include "util/values/format.h"

#include <QDateTime>
#include <QString>
#include <QVariant>

#include <optional>
#include <variant>

/// What is written into a cell. A text always stays a text, even "=1+1" or "007".
struct CellValue {
    std::variant<std::monostate, double, QDateTime, QString> content;
    /// In Excel's notation. It is used only where the cell has no format of its own.
    QString numberFormat = {};
};

/// Turns the values of one field into cells that show what the grid shows, while numbers stay
/// numbers and dates stay dates.
class CellFormat {
public:
    /// `pattern` is one of `Values::Format`, and may be empty.
    explicit CellFormat(int adoType, const QString& pattern = {});

    /// Null and binary values give an empty cell, yes/no values "Да" or "Нет". A value that Excel
    /// can't hold or show exactly becomes a text.
    CellValue ToCell(const QVariant& value) const;

private:
    CellValue NumberCell(const QVariant& value) const;
    CellValue DateCell(const QDateTime& date) const;

    int m_type;
    Values::FormatPattern m_pattern;
    std::optional<QString> m_numberFormat;
};

/// Translates a pattern of `Values::Format` for numbers or for dates into Excel's notation. Returns
/// an empty text for the default look, and nothing when Excel has no such format.
std::optional<QString> ToExcelNumberFormat(const QString& pattern, bool forDates);

/// Returns the value about as Excel shows it in that format, without colours and alignment.
QString FormatAsExcel(const QVariant& value, QString numberFormat);
