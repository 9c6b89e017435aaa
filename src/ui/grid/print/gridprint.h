#pragma once

#include <QFont>
#include <QPageLayout>
#include <QString>

/// The settings for printing a grid. Header and footer can contain codes: "\t" separates the left,
/// centre and right text, "\p" is the page number, and "\P" the number of pages.
struct GridPrint {
    QPageLayout::Orientation orientation = QPageLayout::Portrait;
    int margins = 360;  ///< In twips, on all sides.
    QString header = {};
    QFont headerFont = {};
    QString footer = {};
    QFont footerFont = {};
    /// The field whose column is repeated when the columns need several sheets. By default it is
    /// the one that tells the rows apart.
    QString namingField = {};
    /// Prints only the rows that are marked with the record selectors.
    bool markedOnly = false;
};
