#pragma once

#include <QString>
#include <QStringList>

/// The tables on a user's main tabs: "qdfMain|1~qdfExams|1". The main view is always the first, and
/// the only one that may be there and hidden ("0").
struct VisibleTabs {
    bool mainShown = true;
    QStringList others;

    /// Also what people and older versions wrote: tables by their captions, a line for each, the
    /// main view elsewhere, missing or twice.
    static VisibleTabs FromText(const QString& text);
    QString ToText() const;
    bool operator==(const VisibleTabs&) const = default;
};

/// The user's own, else the administrator's, else the main view alone. User 0 is the signed-in one.
VisibleTabs GetVisibleTabs(int userId = 0);
/// Returns the tabs of the signed-in user, and stores them for him if their text needed repair.
VisibleTabs RepairVisibleTabs();
bool SaveVisibleTabs(const VisibleTabs& tabs, int userId = 0);
