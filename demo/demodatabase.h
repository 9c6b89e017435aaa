#pragma once

#include "data/dbfile.h"

#include <QString>

/// Makes the database that a new user meets first: a medical practice with three years of invented
/// work, set up as an administrator would have done it. Any two made on one day are alike.
///
/// It gets its name when it is whole; an error leaves nothing behind. A file that is there already
/// stays: another program may have been faster.
void MakeDemoDatabase(const QString& path);

/// Stores what the demonstration needs on this machine: the widths of its trees, its packets of
/// documents and their templates. Throws when a template can't be written.
void SetUpMachineForDemo();
