#pragma once

#include <QString>

class GridColumn;

/// For `GridEvents::BeforeColUpdate`: tidies the text in the open cell and checks it against the
/// field's mask. Returns false, after showing why, when the cell must stay open.
bool CheckGridEditMask(GridColumn& column);

/// Removes what people type round a date or number: "12,05,2020г" becomes "12.05.2020", and "1
/// 234,50 руб." becomes "1234,50".
QString TidyTypedText(const QString& typed, int adoType);
