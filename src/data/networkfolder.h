#pragma once

#include <QByteArray>
#include <QString>

/// Some ways to connect a network folder don't pass file locks on to the server. Two computers that
/// write to a database there damage it, and a trial lock doesn't reveal the fault.
namespace NetworkFolder {

/// Returns a sentence that says how to connect the folder so that its locks reach other computers,
/// or an empty text when they do. `mounts` is the text of /proc/self/mountinfo, and `id` is the
/// first number in the folder's line.
QString CureForLocks(const QByteArray& mounts, quint64 id);
/// The same for the folder with this path.
QString CureForLocks(const QString& folder);

}  // namespace NetworkFolder
