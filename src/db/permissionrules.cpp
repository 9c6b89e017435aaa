#include "db/permissionrules.h"

#include <algorithm>

namespace {

// In the order of `Permission`.
constexpr QStringView codes[] = {u"", u"RW", u"RO", u"NO"};

}  // namespace

Permission PermissionFromText(QStringView code) {
    const auto found = std::ranges::find(codes, code);
    return found == std::end(codes) ? Permission::Unset : Permission(found - codes);
}

QString PermissionToText(Permission permission) {
    return codes[size_t(permission)].toString();
}
