#pragma once

#include <QStringView>

#include <span>

namespace Demo {

struct Doctor {
    QStringView name;
    QStringView speciality;
    int room;
};
extern const std::span<const Doctor> doctors;

enum class ExamKind {
    None = -1,
    Therapist,
    Children,
    Cardiologist,
    Neurologist,
    Endocrinologist,
    EarsNoseThroat,
    Eyes,
    Ecg,
    HeartUltrasound,
    PressureDay,
    BellyUltrasound,
    ThyroidUltrasound,
};

struct ExamKindPlan {
    QStringView name;
    int price;  ///< of today, in roubles
    int minutes;
    int doctor;  ///< his place among `doctors`
};
/// In the order of `ExamKind`.
extern const std::span<const ExamKindPlan> examKinds;

}  // namespace Demo
