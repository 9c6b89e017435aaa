#pragma once

#include "ui/boxes/frmtip.h"

// The examples and explanations behind the links of the field dialog.

Tip FormatTip(QPoint place);
Tip EditMaskTip(QPoint place);
Tip FieldFormulaTip(QPoint place);
/// Shows a drawing of two joined tables.
Tip JoinTip(QPoint place);
