#pragma once

#include <QStringView>

#include <span>

namespace Demo {

/// First names that were usual from a year on, parted by blanks.
struct Generation {
    int fromYear;
    QStringView men;
    QStringView women;
};
/// The oldest first.
extern const std::span<const Generation> generations;

/// Of every father that the generations name.
struct Patronymic {
    QStringView father;
    QStringView son;
    QStringView daughter;
};
extern const std::span<const Patronymic> patronymics;

/// As a man bears them.
extern const std::span<const QStringView> surnames;

struct Town {
    QStringView name;
    QStringView postalCode;
    int weight;  ///< how many patients live there
};
extern const std::span<const Town> towns;
extern const std::span<const QStringView> streets;

}  // namespace Demo
