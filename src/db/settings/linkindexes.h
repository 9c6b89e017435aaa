#pragma once

#include "db/cdb.h"

#include <QString>

// A sub-table is looked up by its link field at every step in the table above it. No window makes
// a plain index, so these functions give link fields theirs. They throw when the file refuses.

/// Indexes one field. The field of a view is indexed in the table that it comes from.
void IndexLinkField(CDb& db, const QString& table, const QString& field);
/// Indexes the bound fields of sub-table definitions, given in their stored form. A definition
/// whose table or field is missing or calculated is passed over.
void IndexBoundFields(CDb& db, const QString& definitions);
/// Indexes both key fields of a table that links two others many to many.
void IndexLinkTable(CDb& db, const QString& table);
/// Does both for the definitions of all users and for all link tables.
void IndexAllLinkFields(CDb& db);
