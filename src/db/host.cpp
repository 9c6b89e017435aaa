#include "db/host.h"

#include "db/silenthost.h"

Host& Host::Default() {
    static SilentHost silent;
    return silent;
}
