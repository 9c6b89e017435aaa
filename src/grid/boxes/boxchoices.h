#pragma once

#include <QStringList>

class RecordView;
struct LookupSource;

/// Returns the texts that a drop-down or a checked list offers, without what is hidden from the
/// user. A query gets the values that it names from `record`. A query that fails offers nothing.
QStringList ReadChoices(const LookupSource& lookup, const RecordView& record);

/// Returns the values of the lookup's table that begin with the text, in any letter case and in
/// order, each spelling once. Of very many, some are left out. `mostRows` ends the search early in
/// a long table; 0 searches all of it.
QStringList ChoicesBeginning(const LookupSource& lookup, const QString& text, int mostRows = 0);
