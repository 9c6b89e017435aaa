#pragma once

#include <functional>
#include <optional>
#include <vector>

/// Finds the parts that keep a query from being understood. `works` is asked whether it would be if
/// only the marked parts were left. Returns the marks of those that can stay, or nothing when the
/// query does not even work without any.
inline std::optional<std::vector<bool>> FindWorkingParts(
    size_t count, const std::function<bool(const std::vector<bool>& kept)>& works) {
    std::vector<bool> kept(count, true);
    if (works(kept))
        return kept;
    kept.assign(count, false);
    if (!works(kept))
        return {};
    for (size_t i = 0; i < count; ++i) {
        kept[i] = true;
        kept[i] = works(kept);
    }
    return kept;
}
