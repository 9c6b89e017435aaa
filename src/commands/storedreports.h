#pragma once

/// Asks which reports to delete and, after a confirmation, removes them from the database and the
/// menu.
void DeleteStoredReports();
