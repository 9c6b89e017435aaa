/*
 * Adds up, averages or picks the first or last value of a group in SQL. `Define` wraps a state
 * class in two callbacks: the first creates the state at the group's first row and passes the
 * row's value to `Add`, the second hands `Result` to SQLite and deletes the state. `Aggregates`
 * gives out the finished table.
 */
#include "data/sqlite/functiontables.h"
#include "util/values/number.h"

#include <memory>

namespace {

/// Ignores Null. Without any number the result is Null.
template <class Adder, bool average>
class Totals {
public:
    void Add(sqlite3_value* value) {
        // Null rows aren't counted either, so 4, Null and 8 average to 12 / 2 = 6.
        if (sqlite3_value_type(value) == SQLITE_NULL)
            return;
        m_sum.Add(sqlite3_value_double(value));
        ++m_count;
    }

    std::optional<double> Result() const {
        if (m_count == 0)
            return std::nullopt;
        if constexpr (!average)
            return m_sum.Total();
        else if constexpr (std::is_same_v<Adder, Values::MoneySum>)
            return m_sum.Average(m_count);
        else
            return m_sum.Total() / double(m_count);
    }

private:
    Adder m_sum;
    qint64 m_count = 0;
};

/// Returns the value of the first or last row, even if it is Null.
template <bool last>
class End {
public:
    void Add(sqlite3_value* value) {
        // SQLite's argument is valid only during this call, so a copy is kept. The copy of a Null
        // is still a non-null pointer, so of the rows Null and 5 the first stays Null.
        if (last || !m_value)
            m_value.reset(sqlite3_value_dup(value));
        if (!m_value)
            throw std::bad_alloc();
    }
    sqlite3_value* Result() const { return m_value.get(); }

private:
    struct Free {
        void operator()(sqlite3_value* value) const { sqlite3_value_free(value); }
    };
    std::unique_ptr<sqlite3_value, Free> m_value;
};

// SQLite aligns the memory for a group to 8 bytes only, so it contains just a pointer to the state.
template <class State>
constexpr SqlAggregate Define(const char* name) {
    return {name,
            [](sqlite3_context* context, int, sqlite3_value** values) {
                SqlDetail::Guarded(context, [&] {
                    auto** state =
                        static_cast<State**>(sqlite3_aggregate_context(context, sizeof(State*)));
                    if (!state)
                        throw std::bad_alloc();
                    // SQLite zeroes this memory when it allocates it, so a null pointer marks the
                    // group's first row.
                    if (!*state)
                        *state = new State;
                    (*state)->Add(values[0]);
                });
            },
            [](sqlite3_context* context) {
                // Size 0 allocates nothing: without rows this is null, no result is set, and SQL
                // gets Null.
                auto** kept = static_cast<State**>(sqlite3_aggregate_context(context, 0));
                // SQLite also calls this for an aborted statement, so the state is freed then too.
                const std::unique_ptr<State> state(kept ? *kept : nullptr);
                if (state)
                    SqlDetail::Return(context, state->Result());
            }};
}

constexpr SqlAggregate aggregates[] = {
    Define<Totals<Values::CompensatedSum, false>>("jet_sum"),
    Define<Totals<Values::CompensatedSum, true>>("jet_avg"),
    Define<Totals<Values::MoneySum, false>>("jet_sum_money"),
    Define<Totals<Values::MoneySum, true>>("jet_avg_money"),
    Define<End<false>>("jet_first"),
    Define<End<true>>("jet_last"),
};

}  // namespace

std::span<const SqlAggregate> Aggregates() {
    return aggregates;
}
