#pragma once

#include <QStringList>

class RecordView;
struct LookupSource;

/// Returns the texts that a drop-down or a checked list offers, without what is hidden from the
/// user. A query gets the values that it names from `record`. A query that fails offers nothing.
QStringList ReadChoices(const LookupSource& lookup, const RecordView& record);
