#pragma once

#include "formats/workbook/cellreference.h"

#include <pugixml.hpp>

// These change the XML of one part and return true when they changed something.

/// Gives every cell of a shared formula its own text, and removes the stored results of all
/// formulas: LibreOffice would show them in place of the new ones.
bool ResetFormulas(pugi::xml_node sheet);

/// Corrects the formulas of cells, names, rules, tables and charts. `ownSheet` is the sheet that
/// the part belongs to, if any.
bool ShiftFormulasIn(pugi::xml_node root, const QString& ownSheet, const QString& shiftedSheet,
                     RowShift shift);

/// Moves what is tied to cells in the shifted sheet, or in one of its drawings, tables or lists of
/// notes. What lay wholly in deleted rows is removed.
bool ShiftPlacesIn(pugi::xml_node root, RowShift shift);

/// Does the same for the old kind of drawing that holds the boxes of notes and controls. It is
/// changed as text, since Excel does not always write it as well-formed XML.
bool ShiftLegacyDrawing(QByteArray& drawing, RowShift shift);
