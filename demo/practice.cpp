#include "demo/practice.h"

#include "demo/phrase.h"

#include <QSet>
#include <QStringBuilder>
#include <QStringList>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

constexpr int patientCount = 280;

bool IsWorkingDay(QDate day) {
    static constexpr std::pair<int, int> holidays[] = {
        {1, 1}, {1, 2},  {1, 3}, {1, 4}, {1, 5}, {1, 6},  {1, 7},
        {1, 8}, {2, 23}, {3, 8}, {5, 1}, {5, 9}, {6, 12}, {11, 4},
    };
    return day.dayOfWeek() <= Qt::Friday &&
           std::ranges::count(holidays, std::pair(day.month(), day.day())) == 0;
}

QDate NextWorkingDay(QDate day) {
    while (!IsWorkingDay(day))
        day = day.addDays(1);
    return day;
}

/// How many come in each month, for each season.
constexpr std::array<int, 12> visits[] = {
    {10, 10, 9, 8, 7, 6, 5, 5, 7, 8, 9, 10},
    {10, 10, 8, 4, 2, 1, 1, 1, 4, 6, 8, 10},
    {0, 0, 1, 9, 10, 5, 1, 0, 0, 0, 0, 0},
};
constexpr int mostVisits = 10;

QStringView RemarksFor(int age) {
    if (age < 18)
        return u"{Боится уколов, заранее предупредить маму.|Приходит с бабушкой.|Нужна справка в "
               u"бассейн.|Занимается плаванием.}";
    if (age < 60)
        return u"{Звонить после 17 часов.|Работает посменно, удобны утренние часы.|Просит "
               u"напоминать о приёме накануне.|Нужна справка для работы.}";
    return u"{Плохо слышит, говорить громче.|Приезжает на автобусе, не раньше 10 часов.|Приходит с "
           u"дочерью.|Просит записывать рекомендации крупно.}";
}

/// The years of one practice: its days, its doctors' hours and its prices.
class Chronicle {
public:
    Chronicle(QDate today, Dice& dice)
        : m_today(today),
          m_first(today.addYears(-3)),
          m_opening(today.addYears(-12)),
          m_dice(dice) {}

    void Tell(Patient& patient) {
        m_patient = &patient;
        ChooseIllnesses();
        for (const Illness* illness : patient.illnesses)
            if (illness->episodes == 0)
                TellCourse(*illness);
            else
                for (int left = m_dice.Between(1, illness->episodes); left > 0; --left)
                    TellEpisode(*illness);
        std::ranges::sort(patient.exams, {}, &Exam::time);
        FillCard();
    }

private:
    QString Say(const QString& text) { return Phrase(text, m_dice, m_patient->person.isWoman); }
    QString Say(QStringView text) { return Phrase(text, m_dice, m_patient->person.isWoman); }

    /// The first day on which the patient can have come with it.
    QDate Onset(const Illness& illness) const {
        return std::max(illness.episodes == 0 ? m_opening : m_first,
                        m_patient->person.born.addYears(illness.fromAge));
    }

    int Weight(const Illness& illness) const {
        const Person& person = m_patient->person;
        // A year at least, so that every season lies in it.
        const bool fits = Onset(illness) <= m_today.addYears(-1) &&
                          person.AgeOn(m_today) <= illness.toAge &&
                          (illness.who == Who::Anyone || person.isWoman) &&
                          std::ranges::count(m_patient->illnesses, &illness) == 0;
        return fits ? illness.weight : 0;
    }

    void ChooseIllnesses() {
        const int age = m_patient->person.AgeOn(m_today);
        const int count = age < 46 ? m_dice.Between(1, 2) : age < 65 ? 2 : m_dice.Between(2, 3);
        for (int left = count; left > 0; --left) {
            const auto weight = [&](const Illness& illness) { return Weight(illness); };
            m_patient->illnesses.push_back(&m_dice.Pick(illnesses, weight));
        }
    }

    QDate PickDay(const Illness& illness) {
        const QDate from = Onset(illness);
        while (true) {
            const QDate day = from.addDays(m_dice.Throw(int(from.daysTo(m_today))));
            if (!IsWorkingDay(day) ||
                m_dice.Throw(mostVisits) >= visits[int(illness.season)][day.month() - 1])
                continue;
            QDate& registered = m_patient->registered;
            registered = registered.isValid() ? std::min(registered, day) : day;
            return day;
        }
    }

    /// Comes once, and once more when it needs a second look.
    void TellEpisode(const Illness& illness) {
        const QDate day = PickDay(illness);
        const bool comesAgain = !illness.laterFindings.isEmpty() && m_dice.Chance(60);
        const QDate next = comesAgain ? NextWorkingDay(day.addDays(m_dice.Between(5, 9))) : QDate();
        const QString verdict = Say(illness.verdict);
        AddFirstVisit(illness, day, verdict, next);
        if (comesAgain && next < m_today)
            AddLaterVisit(illness, next, verdict + u". Выздоровление."_s, QDate());
        if (m_dice.Chance(40))
            AddTest(illness, day);
    }

    /// Stays, and is looked after ever since; only the last years are written down.
    void TellCourse(const Illness& illness) {
        QDate day = PickDay(illness);
        const QString verdict = Say(illness.verdict);
        bool isFirst = true;
        while (day < m_today) {
            const QDate next = NextWorkingDay(day.addDays(m_dice.Between(80, 300)));
            if (day >= m_first) {
                if (isFirst)
                    AddFirstVisit(illness, day, verdict, next);
                else
                    AddLaterVisit(illness, day,
                                  verdict + Say(u". {Состояние стабильное.|Без отрицательной "
                                                u"динамики.}"),
                                  next);
                if (isFirst || m_dice.Chance(20))
                    AddTest(illness, day);
            }
            isFirst = false;
            day = next;
        }
    }

    void AddFirstVisit(const Illness& illness, QDate day, const QString& verdict, QDate next) {
        Exam& exam = AddExam(illness, VisitKind(illness, day), day);
        const QString complaints = Say(illness.complaints);
        exam.complaints = complaints.front().toUpper() + complaints.sliced(1);
        exam.conclusion = {Say(u"Жалобы: " % complaints % u".\r\nАнамнез: " % illness.history %
                               u"\r\nОбъективно: {Общее состояние|Состояние} удовлетворительное. " %
                               illness.findings % u"\r\nДиагноз: " % verdict % u'.'),
                           Say(illness.advice), next};
    }

    void AddLaterVisit(const Illness& illness, QDate day, const QString& verdict, QDate next) {
        Exam& exam = AddExam(illness, VisitKind(illness, day), day);
        exam.complaints =
            Say(illness.episodes == 0
                    ? u"{Самочувствие хорошее|Самочувствие удовлетворительное|Самочувствие прежнее}"
                    : u"{Чувствует себя лучше|Самочувствие хорошее|Жалобы почти прошли}");
        if (next.isValid() && m_dice.Chance(35))
            return;
        exam.conclusion = {
            Say(u"{Повторный|Контрольный} осмотр. " % exam.complaints %
                u", {рекомендации выполняет|новых жалоб нет|режим соблюдает}.\r\nОбъективно: " %
                illness.laterFindings % u"\r\nДиагноз: " % verdict),
            next.isValid() ? Say(illness.advice) : u"Специальных ограничений нет."_s, next};
    }

    void AddTest(const Illness& illness, QDate visit) {
        const QDate day = NextWorkingDay(visit.addDays(m_dice.Between(1, 7)));
        if (illness.test == ExamKind::None || day >= m_today)
            return;
        Exam& exam = AddExam(illness, illness.test, day);
        exam.conclusion = {Say(examKinds[int(illness.test)].name % u".\r\n" % illness.testReport),
                           u"Показать заключение лечащему врачу."_s, QDate()};
    }

    ExamKind VisitKind(const Illness& illness, QDate day) const {
        const bool isChild = m_patient->person.AgeOn(day) < 18;
        return isChild && illness.doctor == ExamKind::Therapist ? ExamKind::Children
                                                                : illness.doctor;
    }

    Exam& AddExam(const Illness& illness, ExamKind kind, QDate day) {
        const ExamKindPlan& plan = examKinds[int(kind)];
        Exam exam{.time = FreeHour(day, plan.doctor), .kind = kind, .illness = &illness};
        const int yearsAgo = int(day.daysTo(m_today)) / 365;
        exam.price = plan.price * (100 - 8 * yearsAgo) / 100 / 50 * 50;
        const bool isOwing = m_dice.Chance(day > m_today.addDays(-21) ? 25 : 1);
        if (!isOwing)
            exam.payment = Say(u"{карта|карта|карта|наличные|наличные|полис ДМС}");
        return m_patient->exams.emplace_back(std::move(exam));
    }

    QDateTime FreeHour(QDate day, int doctor) {
        QDateTime time(day, QTime(9, 0), Qt::UTC);
        time = time.addSecs(m_dice.Throw(14) * 1800);
        while (m_taken.contains({doctor, time}) ||
               std::ranges::count(m_patient->exams, time, &Exam::time) > 0)
            time = time.addSecs(1800);
        m_taken.insert({doctor, time});
        return time;
    }

    void FillCard() {
        Patient& patient = *m_patient;
        if (m_dice.Chance(45)) {
            // Came for the first time with something that isn't written down.
            const QDate from = std::max(m_opening, patient.person.born.addDays(40));
            const int days = int(from.daysTo(patient.registered));
            patient.registered = NextWorkingDay(from.addDays(m_dice.Between(0, days)));
        }
        const auto chronic = std::ranges::find(patient.illnesses, 0, &Illness::episodes);
        const int age = patient.person.AgeOn(m_today);
        const ExamKind doctor = age < 18                             ? ExamKind::Children
                                : chronic == patient.illnesses.end() ? ExamKind::Therapist
                                                                     : (*chronic)->doctor;
        patient.doctor = examKinds[int(doctor)].doctor;
        patient.isObserved = chronic != patient.illnesses.end() && m_dice.Chance(25);
        patient.isArchived = !patient.isObserved &&
                             patient.exams.back().time.date() < m_today.addYears(-2) &&
                             m_dice.Chance(40);

        for (int digit = 0; digit < 16; ++digit)
            patient.policyNumber += QChar(u'0' + m_dice.Throw(10));
        if (m_dice.Chance(70))
            patient.bloodGroup = Say(m_dice.Chance(85) ? u"{I (0)|II (A)|III (B)|IV (AB)} Rh+"
                                                       : u"{I (0)|II (A)|III (B)} Rh−");
        if (m_dice.Chance(15))
            patient.allergies =
                Say(u"{пенициллины|пенициллины, новокаин|новокаин|йод|цитрусовые|пыльца, "
                    u"шерсть животных|шерсть животных}");
        if (m_dice.Chance(18))
            patient.remarks = Say(RemarksFor(age));
    }

    QDate m_today;
    QDate m_first;
    QDate m_opening;
    Dice& m_dice;
    Patient* m_patient = nullptr;
    QSet<std::pair<int, QDateTime>> m_taken;
};

}  // namespace

std::vector<Patient> Demo::MakePractice(QDate today) {
    Dice dice(41);
    Chronicle chronicle(today, dice);
    std::vector<Patient> patients;
    for (const Person& person : MakePeople(patientCount, today, dice))
        chronicle.Tell(patients.emplace_back(Patient{.person = person}));
    std::ranges::stable_sort(patients, {}, &Patient::registered);
    return patients;
}
