#include "app/builtinwindows.h"

QList<GridWindow> BuiltInGridWindows() {
    return {};
}
