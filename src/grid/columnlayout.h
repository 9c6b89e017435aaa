#pragma once

#include <QHash>
#include <QString>

class GridControl;

/// How a user has laid out the columns of a grid, each named by its field. A column that is not
/// named stays as it is.
struct ColumnLayout {
    QHash<QString, int> widths;  ///< twips
    QHash<QString, int> places;  ///< from 1
    QHash<QString, int> shown;   ///< 0 hidden

    /// Of a stored text: "ID=430 Phone=2080".
    static QHash<QString, int> NumbersFromText(const QString& text);

    void ApplyTo(GridControl& grid) const;
};
