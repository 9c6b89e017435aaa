/*
 * Refreshes the dictionary, then loads the settings under one read lock.
 */
#include "db/settings/rereading.h"

#include "db/cdb.h"

void RereadSettings() {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    db.RefreshDictionary();
    db.Settings();
}
