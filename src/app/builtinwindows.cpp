#include "app/builtinwindows.h"

#include "record/find/frmfind.h"

QList<GridWindow> BuiltInGridWindows() {
    return {{QStringLiteral("Find"), frmFind::FormOpen}};
}
