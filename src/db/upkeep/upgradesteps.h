#pragma once

#include <vector>

/// Upgrades a database from one version to the next. The step and the new version number are
/// written in one transaction, so a step that throws counts as not taken.
struct UpgradeStep {
    int version;
    void (*work)();
    /// Optionally returns whether there is nothing to do; such a step is not announced to the user.
    bool (*isDone)() = nullptr;
};

/// Returns the steps in order. Add one whenever a stored format changes.
const std::vector<UpgradeStep>& UpgradeSteps();
