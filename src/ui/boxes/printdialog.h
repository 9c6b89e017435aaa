#pragma once

class QPrinter;
class QWidget;

/// Lets the user choose where to print. Returns false when he cancels, and when the file that he
/// names for the pages must not be replaced, which he is told.
bool ChoosePrinter(QPrinter& printer, QWidget* window);
