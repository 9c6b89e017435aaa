#include "data/networkfolder.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(NetworkFolder, IsRefusedWhereLocksReachNobody) {
    struct Case {
        const char* mount;
        QString cure;
    };
    const Case cases[] = {
        {"/ / rw,relatime shared:1 - ext4 /dev/sda1 rw", {}},
        {"/ /mnt/nobrl rw - cifs //nas/nobrl rw,vers=3.0,nolease", {}},
        {"/ /mnt/a rw - cifs //nas/nolease rw,vers=3.0,serverino", u"nolease"_s},
        {"/ /mnt/a rw shared:9 master:2 - cifs //nas/a\\040-\\040b rw,nobrl,soft", u"nobrl"_s},
        {"/ /mnt/a rw - smb3 //nas/a rw,nobrl", u"nobrl"_s},
        {"/ /mnt/a rw - nfs nas:/a rw,vers=3,local_lock=none", {}},
        {"/ /mnt/a rw - nfs nas:/a rw,vers=3,nolock,local_lock=all", u"nolock"_s},
        {"/ /mnt/a rw - nfs nas:/a rw,vers=3,local_lock=posix", u"local_lock"_s},
        {"/ /mnt/a rw - nfs nas:/a rw,vers=3,local_lock=flock", {}},
        {"/ /home/a rw - fuse.gocryptfs /home/.a rw,user_id=0", {}},
        {"/ /mnt/a rw - fuse.sshfs nas:/a rw,user_id=0", u"SMB"_s},
        {"/ /run/user/1000/gvfs rw - fuse.gvfsd-fuse gvfsd-fuse rw,user_id=0", u"SMB"_s},
        {"/ /mnt/a rw - fuse.rclone nas:a rw,user_id=0", u"SMB"_s},
    };
    for (const auto& [mount, cure] : cases) {
        // Another folder's line, whose number begins alike, says nothing.
        const QByteArray mounts = QByteArray("361 25 0:9 / /x rw - fuse.sshfs x rw\n36 25 0:42 ") +
                                  mount + "\n37 25 0:9 / /y rw - cifs //y rw,nobrl\n";
        const QString told = NetworkFolder::CureForLocks(mounts, 36);
        EXPECT_EQ(told.isEmpty(), cure.isEmpty()) << mount;
        EXPECT_TRUE(told.contains(cure)) << mount;
    }
}
