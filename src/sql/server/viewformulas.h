#pragma once

#include "sql/server/translation.h"

/// Returns the formula that is stored for a column of a view, or an empty text.
using FormulaOfColumn = std::function<QString(const QString& column)>;

/// Returns a view's text from the server with the stored formulas in the place of their
/// translations. A translation no longer shows which other columns a formula uses, nor where it
/// joins texts, so it would not follow a change of them. A column that calculates anything else
/// than its stored formula stays as it is.
QString RestoreFormulas(const QString& select, const FormulaOfColumn& formulaOf,
                        const TypeOfField& typeOf);
