#pragma once

class CDb;
class Connection;

namespace Demo {

/// The tables with their keys and indexes, then the views.
void CreateTables(Connection& connection);
/// Everything that the program reads about them, in the forms in which it stores it.
void WriteSettings(CDb& db);

}  // namespace Demo
