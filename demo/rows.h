#pragma once

class Connection;

namespace Demo {

/// Fills the tables. Keys are given in the order of the rows, from 1.
void FillTables(Connection& connection);

}  // namespace Demo
