#pragma once

class QPrinter;
class QWidget;

/// Lets the user choose where to print. Returns false when he cancels, and when the file that he
/// names for the pages must not be replaced, which he is told.
bool ChoosePrinter(QPrinter& printer, QWidget* window);

/// Returns whether the print system has accepted the pages that were painted last. Call it right
/// after painting: Qt reports only that they were painted.
[[nodiscard]] bool TookPages(const QPrinter& printer);
