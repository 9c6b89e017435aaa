#include "sql/engine.h"

#include <gtest/gtest.h>

TEST(Engine, OnlyItsExactNameMeansTheFileEngine) {
    EXPECT_EQ(EngineNamed(u"MS Access"), Engine::File);
    EXPECT_EQ(EngineNamed(u"ms access"), Engine::SqlServer);
}
