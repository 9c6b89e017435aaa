#pragma once

#include <QStringList>

/// Returns, for each record that meets the condition and that the user may see, the texts by which
/// people know it: "Симонов Кирилл Петрович". `repeated` is a field that they have in common, so it
/// tells nothing. A record without such texts is told by its key. Returns at most `most` records,
/// and throws when they can't be read.
QStringList NamesOfRecords(const QString& table, const QString& condition, const QString& repeated,
                           int most = 1);
