#pragma once

#include <QFont>
#include <QPageLayout>
#include <QString>

/// How a grid is printed. In header and footer a backslash and a letter stand for more: "\t" parts
/// the left, centre and right text, "\p" is the number of the page, "\P" how many there are.
struct GridPrint {
    QPageLayout::Orientation orientation = QPageLayout::Portrait;
    int margins = 360;  ///< Twips, on all sides.
    QString header = {};
    QFont headerFont = {};
    QString footer = {};
    QFont footerFont = {};
    /// Only the rows marked with the record selectors.
    bool markedOnly = false;
};
