#pragma once

#include <QString>

/// Returns the text as rich text, since Qt shows a plain tool tip in one line however long it is.
QString WrappedTip(const QString& text);
