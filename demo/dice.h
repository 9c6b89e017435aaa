#pragma once

#include <QtGlobal>

#include <cstddef>
#include <iterator>
#include <random>

namespace Demo {

/// Chance that falls the same way each time. The distributions of the standard library would not:
/// each compiler brings its own.
class Dice {
public:
    explicit Dice(quint32 seed) : m_engine(seed) {}

    /// From 0 to `sides` - 1.
    int Throw(int sides) { return int(m_engine() % quint32(sides)); }
    /// Both ends count.
    int Between(int from, int to) { return from + Throw(to - from + 1); }
    bool Chance(int percent) { return Throw(100) < percent; }

    template <class Items>
    const auto& Pick(const Items& items) {
        return *std::next(std::begin(items), Throw(int(std::size(items))));
    }
    /// Picks by how often each should come; nobody's weight is below 0.
    template <class Items, class Weight>
    const auto& Pick(const Items& items, const Weight& weight) {
        int all = 0;
        for (const auto& item : items)
            all += weight(item);
        int left = Throw(all);
        auto item = std::begin(items);
        while ((left -= weight(*item)) >= 0)
            ++item;
        return *item;
    }

private:
    std::mt19937 m_engine;
};

}  // namespace Demo
