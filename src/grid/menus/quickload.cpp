/*
 * Turns the recent configuration files of a key into menu items, each of which hands its own path
 * to the caller's `load`.
 */
#include "grid/menus/quickload.h"

#include "db/users/rights.h"
#include "grid/columns/configfiles.h"
#include "util/files/paths.h"

using namespace Qt::StringLiterals;

// Each item copies `path` and `load`, so it can run after this call has returned.
void AddQuickLoadItems(PopupMenu& menu, const QString& key,
                       const std::function<void(const QString& path)>& load) {
    for (const QString& path : GetRecentConfigFiles(key))
        menu.Add({.id = u"QuickLoad."_s + path,
                  .caption = u"Быстрая загрузка \"%1\""_s.arg(GetFileNameOfPath(path, true)),
                  .run = [=] { load(path); },
                  .enabled = !IsGuest()});
}
