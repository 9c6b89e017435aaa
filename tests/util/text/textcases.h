/*
 * Compares finished results with expected texts, as std::string so that GoogleTest prints a
 * failure readably.
 */
#pragma once

#include <QString>

#include <gtest/gtest.h>
#include <initializer_list>

struct TextCase {
    const char* name;
    QString result;
    QString expected;
};

inline void CheckTexts(std::initializer_list<TextCase> cases) {
    for (const TextCase& c : cases)
        EXPECT_EQ(c.result.toStdString(), c.expected.toStdString()) << c.name;
}
