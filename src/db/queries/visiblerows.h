#pragma once

#include <QString>

/// Returns a SELECT that an administrator has written, with every table and view in it cut down to
/// the records that the signed-in user may see. Without rules on them the text comes back as it is.
QString WithRecordRules(const QString& query);
