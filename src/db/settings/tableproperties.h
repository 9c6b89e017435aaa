#pragma once

#include "db/settings/colourrule.h"
#include "db/settings/subtabledefinition.h"
#include "db/settings/totalslines.h"
#include "db/settings/treelevels.h"
#include "db/settings/trigger.h"

#include <QString>

#include <vector>

/// The sub-tables of a table as one user has them.
struct UserSubTables {
    /// Each user has a list of their own. Otherwise one list serves all.
    bool isPersonal = false;
    int userId = 0;
    std::vector<SubTableDefinition> definitions = {};

    bool operator==(const UserSubTables&) const = default;
};

/// How a table or view is shown. All of it is shared, except the row height and personal
/// sub-tables.
struct TableProperties {
    QString caption;
    QString description;
    bool tipVisible = false;
    QString tip;
    QString fontName;
    QString fontSize;
    /// In twips, for the signed-in user.
    int rowHeight = 0;
    int headLines = 1;
    bool editInForm = false;
    bool floatingEditor = false;
    ColourRules colourRules;
    TotalsLines totals;
    TreeLevels treeLevels;
    UserSubTables subTables;

    bool operator==(const TableProperties&) const = default;
};

// All of these throw on failure. Those that write do so in one transaction, and refuse everybody
// but administrators.

/// Returns what is stored now, with the sub-tables of the given user.
TableProperties LoadTableProperties(const QString& table, int userId);
/// Writes only what differs between the two, so that it keeps what others have changed since
/// `before` was loaded. The caller refreshes the windows.
void SaveTableProperties(const QString& table, const TableProperties& before,
                         const TableProperties& after);
/// Returns the sub-tables that the user has when each user has a list of his own, or the shared
/// ones. It does not matter which of the two is in force now.
std::vector<SubTableDefinition> LoadSubTables(const QString& table, int userId, bool isPersonal);
/// Makes the sub-tables personal, and gives the targets those of the source user.
void CopySubTables(const QString& table, int sourceUserId, const std::vector<int>& targetUserIds);

Triggers LoadTriggers(const QString& table);
void SaveTriggers(const QString& table, const Triggers& triggers);
