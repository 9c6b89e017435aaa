#pragma once

#include <QString>

class GridColumn;

/// For `GridEvents::BeforeColUpdate`: tidies what was typed into the open cell, and tests it
/// against the mask that an administrator gave the field. False: the user was told, and the cell
/// has to stay open.
bool CheckGridEditMask(GridColumn& column);

/// A date or number without what people write round it: "12,05,2020г" becomes "12.05.2020",
/// "1 234,50 руб." becomes "1234,50".
QString TidyTypedText(const QString& typed, int adoType);
