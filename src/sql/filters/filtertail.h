#pragma once

#include <QString>
#include <QStringList>

/// Whether the text goes on a condition with comparisons of these columns and nothing else:
/// " AND Visit < #2025-04-01# OR NOT (Paid = 1)". It may use functions, but hold no sub-select.
bool IsFilterTail(const QString& text, const QStringList& columns);
