#pragma once

#include <QByteArray>
#include <QString>

/// Some ways to connect a network folder keep file locks on this computer. Two users of a database
/// there would destroy it, and no trial of a lock can tell.
namespace NetworkFolder {

/// Returns in a sentence how to connect the folder so that its locks reach everybody, empty where
/// they do. `mounts` is the text of /proc/self/mountinfo, and `id` the number of the folder's line.
QString CureForLocks(const QByteArray& mounts, quint64 id);
/// The same for a folder of this computer.
QString CureForLocks(const QString& folder);

}  // namespace NetworkFolder
