#pragma once

#include "data/declaration.h"

class Database;

// Changes that ALTER TABLE can't make. The caller holds the transaction.

/// Edits the declaration of a table in the stored text, so that no row is touched. Tables that
/// another program made have a text that is not ours to edit, and are written anew.
void Redeclare(const TableDeclaration& before, const TableDeclaration& after, Database& database);

/// Writes a table anew as it is declared now, with its rows, keys, counter and indexes. What the
/// dialect can't say (checks and foreign keys of another program) is not carried over.
void Rebuild(TableDeclaration table, Database& database);
