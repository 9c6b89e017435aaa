#pragma once

#include "demo/illnesses.h"
#include "demo/people.h"

#include <QDateTime>
#include <QString>

#include <optional>
#include <vector>

namespace Demo {

struct Conclusion {
    QString text;
    QString advice;
    QDate nextVisit;  ///< invalid when none is needed
};

struct Exam {
    QDateTime time;
    ExamKind kind;
    const Illness* illness;
    QString complaints;
    int price = 0;
    QString payment;  ///< empty: not paid yet
    std::optional<Conclusion> conclusion;
};

struct Patient {
    Person person;
    QDate registered;
    std::vector<const Illness*> illnesses;
    std::vector<Exam> exams;
    int doctor = 0;  ///< his place among `doctors`
    bool isObserved = false;
    bool isArchived = false;
    QString policyNumber;
    QString bloodGroup;
    QString allergies;
    QString remarks;
};

/// Three years of a practice up to the day before `today`, its patients in the order in which they
/// first came.
std::vector<Patient> MakePractice(QDate today);

}  // namespace Demo
