#pragma once

#include <QString>
#include <QStringList>

/// Returns whether the text continues a condition and contains only comparisons of these columns: "
/// AND Visit < #2025-04-01# OR NOT (Paid = 1)". Functions are allowed, sub-selects are not.
bool IsFilterTail(const QString& text, const QStringList& columns);
