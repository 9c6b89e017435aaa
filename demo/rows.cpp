#include "demo/rows.h"

#include "data/connection.h"
#include "data/recordset.h"
#include "demo/names.h"
#include "demo/portrait.h"
#include "demo/practice.h"
#include "demo/tableplan.h"
#include "util/values/clock.h"

#include <QHash>
#include <QVariant>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

class TableWriter {
public:
    TableWriter(Connection& connection, const QString& table) {
        m_rows.Open(u"SELECT * FROM ["_s + table + u']', connection, Recordset::Keyset,
                    Recordset::Optimistic);
    }

    /// Gives back the key of the new row.
    int Add(const std::vector<std::pair<QString, QVariant>>& values) {
        m_rows.AddNew();
        for (const auto& [field, value] : values)
            if (value.isValid())
                m_rows.Fields(field).SetValue(value);
        m_rows.Update();
        return ++m_count;
    }

private:
    Recordset m_rows;
    int m_count = 0;
};

QVariant Day(QDate day) {
    return day.isValid() ? QDateTime(day, QTime(0, 0), Qt::UTC) : QVariant();
}

void FillLists(Connection& connection) {
    TableWriter doctorRows(connection, u"tblDoctors"_s);
    for (const Doctor& doctor : doctors)
        doctorRows.Add({{u"DoctorName"_s, doctor.name.toString()},
                        {u"Speciality"_s, doctor.speciality.toString()},
                        {u"Room"_s, doctor.room}});

    TableWriter cityRows(connection, u"tblCities"_s);
    for (const Town& town : towns)
        cityRows.Add(
            {{u"CityName"_s, town.name.toString()}, {u"PostalCode"_s, town.postalCode.toString()}});

    TableWriter kindRows(connection, u"tblExamTypes"_s);
    for (const ExamKindPlan& kind : examKinds)
        kindRows.Add({{u"ExamName"_s, kind.name.toString()},
                      {u"Price"_s, kind.price},
                      {u"Duration"_s, kind.minutes}});

    TableWriter diagnosisRows(connection, u"tblDiagnoses"_s);
    for (const Illness& illness : illnesses)
        diagnosisRows.Add({{u"IcdCode"_s, illness.code.toString()},
                           {u"DiagnosisName"_s, illness.name.toString()},
                           {u"DiseaseClass"_s, illness.group.toString()}});
}

int KeyOf(const Illness* illness) {
    return int(illness - illnesses.data()) + 1;
}

/// The first in the alphabet, whom one sees at once, and some others.
QHash<const Patient*, QByteArray> TakePhotos(const std::vector<Patient>& patients, QDate today) {
    std::vector<const Patient*> sorted;
    for (const Patient& patient : patients)
        sorted.push_back(&patient);
    std::ranges::sort(sorted, {}, [](const Patient* each) { return each->person.FullName(); });
    Dice dice(7);
    QHash<const Patient*, QByteArray> photos;
    for (size_t i = 0; i < sorted.size(); ++i)
        if (i < 8 || i % 14 == 0)
            photos[sorted[i]] =
                DrawPortrait(sorted[i]->person.isWoman, sorted[i]->person.AgeOn(today), dice);
    return photos;
}

void FillPatients(Connection& connection, const std::vector<Patient>& patients, QDate today) {
    const auto photos = TakePhotos(patients, today);
    TableWriter patientRows(connection, u"tblMain"_s);
    TableWriter links(connection, diagnosisLinks.toString());
    for (const Patient& patient : patients) {
        const Person& person = patient.person;
        const QByteArray photo = photos.value(&patient);
        const int key = int(&patient - patients.data()) + 1;
        patientRows.Add({{u"CardNumber"_s, 1000 + key},
                         {u"LastName"_s, person.lastName},
                         {u"FirstName"_s, person.firstName},
                         {u"MiddleName"_s, person.middleName},
                         {u"Gender"_s, person.isWoman ? u"женский"_s : u"мужской"_s},
                         {u"BirthDate"_s, Day(person.born)},
                         {u"City"_s, person.city},
                         {u"Address"_s, person.address},
                         {u"Phone"_s, person.phone},
                         {u"PolicyNumber"_s, patient.policyNumber},
                         {u"DoctorID"_s, patient.doctor + 1},
                         {u"BloodGroup"_s, patient.bloodGroup},
                         {u"Allergies"_s, patient.allergies},
                         {u"Observed"_s, patient.isObserved},
                         {u"Archived"_s, patient.isArchived},
                         {u"Registered"_s, Day(patient.registered)},
                         {u"Remarks"_s, patient.remarks},
                         {u"PhotoPic"_s, photo.isEmpty() ? QVariant() : photo}});
        for (const Illness* illness : patient.illnesses)
            links.Add({{u"MainTableID"_s, key}, {u"BoundID"_s, KeyOf(illness)}});
    }
}

void FillExams(Connection& connection, const std::vector<Patient>& patients) {
    std::vector<std::pair<const Exam*, int>> exams;
    for (const Patient& patient : patients)
        for (const Exam& exam : patient.exams)
            exams.emplace_back(&exam, int(&patient - patients.data()) + 1);
    std::ranges::stable_sort(exams, {}, [](const auto& each) { return each.first->time; });

    TableWriter examRows(connection, u"tblExams"_s);
    TableWriter conclusionRows(connection, u"tblConclusions"_s);
    for (const auto& [exam, patient] : exams) {
        const int doctor = examKinds[int(exam->kind)].doctor + 1;
        const int key = examRows.Add({{u"PatientID"_s, patient},
                                      {u"ExamDate"_s, exam->time},
                                      {u"ExamTypeID"_s, int(exam->kind) + 1},
                                      {u"DoctorID"_s, doctor},
                                      {u"Complaints"_s, exam->complaints},
                                      {u"Price"_s, exam->price},
                                      {u"Paid"_s, !exam->payment.isEmpty()},
                                      {u"PaymentMethod"_s, exam->payment}});
        if (exam->conclusion)
            conclusionRows.Add({{u"PatientID"_s, patient},
                                {u"ExamID"_s, key},
                                {u"ConclusionDate"_s, Day(exam->time.date())},
                                {u"DoctorID"_s, doctor},
                                {u"DiagnosisID"_s, KeyOf(exam->illness)},
                                {u"ConclusionText"_s, exam->conclusion->text},
                                {u"Advice"_s, exam->conclusion->advice},
                                {u"NextVisit"_s, Day(exam->conclusion->nextVisit)}});
    }
}

}  // namespace

void Demo::FillTables(Connection& connection) {
    const QDate today = Values::Today().date();
    const std::vector<Patient> patients = MakePractice(today);
    FillLists(connection);
    FillPatients(connection, patients, today);
    FillExams(connection, patients);
}
