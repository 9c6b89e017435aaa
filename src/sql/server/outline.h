#pragma once

#include <QString>

/// Rewrites a translated expression or SELECT so that the Jet parser reads it, and finds the same
/// tables and fields in the same places. The result is for analysis: its functions may not exist.
/// A text without the server's own forms stays as it is.
QString OutlineAsJet(const QString& serverText);
