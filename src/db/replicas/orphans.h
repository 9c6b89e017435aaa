#pragma once

#include <QString>

#include <map>
#include <optional>
#include <set>

// A branch may add a visit to a patient whom the head office has deleted meanwhile. No value is
// overwritten, so that is no conflict, yet after the exchange no card shows the visit.

/// The keys of the records that name a deleted one, by their table.
using Orphans = std::map<QString, std::set<qint64>>;

/// Returns those of the open database and of the other replica together, or no value when one of
/// the files can't be read.
std::optional<Orphans> FindOrphans(const QString& otherPath);

/// Returns a warning that names those which neither file had before, or an empty text.
QString NewOrphansText(const Orphans& before, const QString& otherPath);
