#pragma once

#include <QString>

class GridColumn;
class GridControl;

/// Rules name a column as the user sees it; the name of its field serves too. Nothing when there is
/// none, or when it shows no field.
GridColumn* FindRuleColumn(const GridControl& grid, const QString& captionOrField);
