#include "data/networkfolder.h"

#include <QFile>
#include <QList>

#include <fcntl.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

/// A kind of connection that keeps locks on this computer.
struct KeptLocks {
    QByteArrayView fileSystem;
    QByteArrayView option;  ///< Empty if all options are meant.
    QString cure;
    bool ifMissing = false;  ///< The connection is meant that lacks the option.
};

const QList<KeptLocks>& AllKeptLocks() {
    static const QString nobrl = u"Подключите папку без параметра nobrl."_s;
    static const QString nolock = u"Подключите папку без параметра nolock."_s;
    static const QString localLock = u"Подключите папку без параметра local_lock."_s;
    static const QString mount = u"Подключите папку по SMB или NFS командой mount."_s;
    // The server lends the file to a computer that is alone in it. If that one is lost and comes
    // back, it still trusts its own memory, and writes old pages over the work of others.
    static const QString lease = u"Подключите папку с параметром nolease."_s;
    static const QList<KeptLocks> list = {
        {"cifs", "nobrl", nobrl},
        {"smb3", "nobrl", nobrl},
        {"cifs", "nolease", lease, true},
        {"smb3", "nolease", lease, true},
        {"nfs", "nolock", nolock},
        {"nfs", "local_lock=all", localLock},
        {"nfs", "local_lock=posix", localLock},
        {"fuse.sshfs", "", mount},
        {"fuse.gvfsd-fuse", "", mount},
        {"fuse.rclone", "", mount},
    };
    return list;
}

}  // namespace

QString NetworkFolder::CureForLocks(const QByteArray& mounts, quint64 id) {
    const QByteArray start = QByteArray::number(id) + ' ';
    for (const QByteArray& line : mounts.split('\n')) {
        const qsizetype end = line.indexOf(" - ");
        if (end < 0 || !line.startsWith(start))
            continue;
        // These are the file system, the source and the options.
        const QList<QByteArray> words = line.sliced(end + 3).split(' ');
        const QList<QByteArray> options = words.last().split(',');
        for (const KeptLocks& kept : AllKeptLocks())
            if (words.first() == kept.fileSystem &&
                (kept.option.isEmpty() || options.contains(kept.option) != kept.ifMissing))
                return kept.cure;
    }
    return {};
}

QString NetworkFolder::CureForLocks(const QString& folder) {
    struct statx id = {};
    QFile mounts(u"/proc/self/mountinfo"_s);
    if (::statx(AT_FDCWD, QFile::encodeName(folder).constData(), 0, STATX_MNT_ID, &id) != 0 ||
        !(id.stx_mask & STATX_MNT_ID) || !mounts.open(QFile::ReadOnly))
        return {};
    return CureForLocks(mounts.readAll(), id.stx_mnt_id);
}
