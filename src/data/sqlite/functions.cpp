#include "data/sqlite/functions.h"

#include "data/sqlite/functiontables.h"
#include "util/values/compare.h"

#include <sqlite3.h>

namespace {

constexpr int flags = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS;

int CompareText(void*, int leftSize, const void* left, int rightSize, const void* right) {
    return Values::compareText({static_cast<const char*>(left), size_t(leftSize)},
                               {static_cast<const char*>(right), size_t(rightSize)});
}

void Register(sqlite3* database, std::span<const SqlFunction> functions,
              std::optional<DbError>* failure) {
    for (const SqlFunction& function : functions) {
        for (int count = function.fewestArguments; count <= function.mostArguments; ++count) {
            sqlite3_create_function_v2(database, function.name, count, flags, failure,
                                       function.call, nullptr, nullptr, nullptr);
        }
    }
}

}  // namespace

void RegisterFunctions(sqlite3* database, std::optional<DbError>* failure) {
    sqlite3_create_collation_v2(database, "RUSSIAN", SQLITE_UTF8, nullptr, CompareText, nullptr);
    for (const auto& functions :
         {TextFunctions(), NumberFunctions(), DateFunctions(), Conversions()})
        Register(database, functions, failure);
    for (const SqlAggregate& aggregate : Aggregates()) {
        sqlite3_create_function_v2(database, aggregate.name, 1, flags, failure, nullptr,
                                   aggregate.add, aggregate.finish, nullptr);
    }
}
