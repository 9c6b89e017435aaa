#pragma once

#include <QtGlobal>

#include <gtest/gtest.h>

/// Returns the seeds of a random test: the few of every run, or as many as the environment variable
/// SEEDS says, for a long run by hand.
inline auto Seeds(int usual) {
    const int wanted = qEnvironmentVariableIntValue("SEEDS");
    return testing::Range(1u, 1u + unsigned(wanted > 0 ? wanted : usual));
}
