#pragma once

/// The user ticks reports, confirms, and they are gone from the database and the menu.
void DeleteStoredReports();
