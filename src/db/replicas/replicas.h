#pragma once

#include "data/replica/replica.h"

#include <QString>

// What making replicas and exchanging changes have in common.

/// The title of their message boxes.
inline const QString replicationTitle = QStringLiteral("Репликация");

/// Reads the open database's type anew. It is `None` on a server and when it can't be read.
ReplicaType GetRelicaType();
/// Returns the type as the status bar shows it.
QString ReplicaTypeText();

/// Returns whether the user may make replicas and exchange changes, and shows a box when not. Only
/// administrators may, since both go past all field and record rules.
[[nodiscard]] bool MayReplicate();

/// Shows the text in the status bar, and returns a function that adds the progress to it.
Replica::Progress ShowProgress(const QString& text);

/// Reads the settings, the signed-in user's account and rights, the menu and the tabs again, and
/// opens the grids. The caller closed those before his work, so that none stores an outdated layout
/// over a received one. Reports its own failures.
void RereadDatabase();
