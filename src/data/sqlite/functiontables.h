#pragma once

#include "data/sqlite/sqlfunction.h"

#include <span>

// The functions that `RegisterFunctions` adds to SQLite, grouped by subject.

std::span<const SqlFunction> TextFunctions();
std::span<const SqlFunction> NumberFunctions();
std::span<const SqlFunction> DateFunctions();
std::span<const SqlFunction> Conversions();

struct SqlAggregate {
    const char* name;
    void (*add)(sqlite3_context*, int, sqlite3_value**);
    void (*finish)(sqlite3_context*);
};
std::span<const SqlAggregate> Aggregates();
