#pragma once

class QWidget;

/// Lets an administrator edit the constants that templates, filters and formulas name.
void ShowGlobalConstants(QWidget* owner);
