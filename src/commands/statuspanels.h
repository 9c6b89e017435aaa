#pragma once

#include <QList>

#include <vector>

/// Which panels of the status bar a user sees, from left to right. It is stored as "1 0 1 ...".
struct StatusPanelFlags {
    QList<bool> shown;

    static StatusPanelFlags FromText(const QString& text);
    QString ToText() const;
};

/// Returns the user's stored choice, else the default for this screen.
StatusPanelFlags GetStatusPanels(int userId);

// These work in one transaction. They throw on failure, and for all but administrators.

void StoreStatusPanels(int userId, const StatusPanelFlags& flags);
/// When the source has no stored choice, the targets lose theirs.
void CopyStatusPanels(int sourceUserId, const std::vector<int>& targetUserIds);
