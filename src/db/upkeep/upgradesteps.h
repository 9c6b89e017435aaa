#pragma once

#include <vector>

/// What brings a database from one version to the next. Runs in a transaction with its number, and
/// raises when anything fails: the step counts as not taken then.
struct UpgradeStep {
    int version;
    void (*work)();
    /// Where it can be seen that there is nothing to do: the user isn't told of such a step.
    bool (*isDone)() = nullptr;
};

/// In their order. Whoever changes how something is stored adds the next one.
const std::vector<UpgradeStep>& UpgradeSteps();
