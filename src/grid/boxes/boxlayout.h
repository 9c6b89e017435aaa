#pragma once

#include <QColor>
#include <QString>

/// The sizes, fonts and colours of a field box, as the layout of a record form sets them. Sizes are
/// in twips and are minimums: a box never clips its text. An invalid colour is the palette's.
struct BoxLayout {
    int labelHeight = 195;
    int belowLabel = 45;
    int controlHeight = 315;
    int checkboxControlHeight = 265;
    int checkedListControlHeight = 960;
    int pictureControlHeight = 1560;
    int memoControlHeight = 960;
    QString memoControlFontName = {};
    int memoControlFontSize = 0;  ///< In points; 0 keeps the program's size.

    bool labelsWrapText = false;
    /// Numbers, dates and check boxes stand on the line of their caption.
    bool numericInline = false;
    bool showDescriptions = false;
    /// Joins several values that are picked at once in a pick list.
    QString multiselectDelimiter = {};

    QColor backColor = {};
    QColor labelsForeColor = {};
    QColor labelsBackColor = {};
    QColor requiredForeColor = {};
    bool requiredFontBold = true;
    QColor descriptionsForeColor = {};

    bool operator==(const BoxLayout&) const = default;
};
