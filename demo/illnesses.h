#pragma once

#include "demo/examkinds.h"

#include <QStringView>

#include <span>

namespace Demo {

enum class Who { Anyone, Women };
enum class Season { Any, Cold, Bloom };

/// What people come with, and what their doctors write about it. Texts are for `Phrase`.
struct Illness {
    QStringView code;
    QStringView name;
    QStringView group;
    ExamKind doctor;
    int fromAge;
    int toAge;
    int weight;  ///< how often among those who may have it
    Who who = Who::Anyone;
    Season season = Season::Any;
    /// How often it comes anew in three years; 0 when it stays for good.
    int episodes = 0;

    QStringView complaints;
    QStringView history;
    QStringView findings;
    QStringView laterFindings = {};  ///< empty: one visit is enough
    QStringView verdict;
    QStringView advice;

    ExamKind test = ExamKind::None;
    QStringView testReport = {};
};
extern const std::span<const Illness> illnesses;

}  // namespace Demo
