#include "demo/people.h"

#include "demo/names.h"
#include "demo/phrase.h"

#include <QSet>
#include <QStringBuilder>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

const Generation& GenerationOf(int year) {
    return *std::find_if(generations.rbegin(), generations.rend(),
                         [&](const Generation& each) { return each.fromYear <= year; });
}

QString FirstName(int year, bool isWoman, Dice& dice) {
    const Generation& generation = GenerationOf(year);
    return dice.Pick((isWoman ? generation.women : generation.men).toString().split(u' '));
}

QString MiddleName(const QString& father, bool isWoman) {
    const auto found = std::ranges::find(patronymics, father, &Patronymic::father);
    return (isWoman ? found->daughter : found->son).toString();
}

QString SurnameOf(const QString& man, bool isWoman) {
    if (!isWoman)
        return man;
    if (man.endsWith(u"ий"))
        return man.chopped(2) + u"ая"_s;
    return man.endsWith(u'в') || man.endsWith(u'н') ? man + u'а' : man;
}

/// Operators give out none of these codes, so that nobody is ever called.
constexpr QStringView phones = u"+7 ({943|945|946|948}) {200..999}-{10..99}-{10..99}";

QString Address(Dice& dice) {
    return dice.Pick(streets) % Phrase(u", д. {1..64}{|, кв. {1..90}|, кв. {1..90}}", dice, false);
}

/// Those who live together.
class Household {
public:
    Household(QDate today, Dice& dice)
        : m_today(today),
          m_dice(dice),
          m_surname(dice.Pick(surnames).toString()),
          m_city(dice.Pick(towns, [](const Town& town) { return town.weight; }).name.toString()),
          m_address(Address(dice)) {}

    std::vector<Person> Members() {
        const int kind = m_dice.Throw(100);
        if (kind < 30) {
            const bool isWoman = m_dice.Chance(68);
            AddAdult(isWoman, m_dice.Between(58, 88));
        } else if (kind < 50) {
            const bool isWoman = m_dice.Chance(55);
            AddAdult(isWoman, m_dice.Between(19, 57));
        } else if (kind < 72) {
            const int age = m_dice.Between(34, 80);
            AddAdult(false, age);
            AddAdult(true, age - m_dice.Between(-1, 5));
        } else {
            const int age = m_dice.Between(27, 46);
            const bool hasFather = m_dice.Chance(70);
            AddAdult(true, age);
            m_father = FirstName(m_today.year() - age, false, m_dice);
            if (hasFather)
                m_father = AddAdult(false, age + m_dice.Between(0, 5)).firstName;
            for (int child = m_dice.Between(1, 2); child > 0; --child)
                AddChild(m_dice.Between(2, std::min(17, age - 21)));
        }
        return std::move(m_members);
    }

private:
    Person& Add(bool isWoman, int age, const QString& father) {
        Person person{.isWoman = isWoman, .city = m_city, .address = m_address};
        person.born = m_today.addYears(-age).addDays(-m_dice.Between(1, 364));
        person.lastName = SurnameOf(m_surname, isWoman);
        do {
            person.firstName = FirstName(person.born.year(), isWoman, m_dice);
        } while (std::ranges::count(m_members, person.firstName, &Person::firstName) > 0);
        person.middleName = MiddleName(father, isWoman);
        return m_members.emplace_back(std::move(person));
    }

    Person& AddAdult(bool isWoman, int age) {
        const QString father = FirstName(m_today.year() - age - 28, false, m_dice);
        Person& adult = Add(isWoman, age, father);
        adult.phone = Phrase(phones, m_dice, isWoman);
        return adult;
    }

    void AddChild(int age) {
        // Adding somebody may move the others in memory.
        const QString phone = m_members.front().phone;
        Add(m_dice.Chance(50), age, m_father).phone = phone;
    }

    QDate m_today;
    Dice& m_dice;
    QString m_surname;
    QString m_city;
    QString m_address;
    QString m_father;
    std::vector<Person> m_members;
};

}  // namespace

QString Demo::Person::FullName() const {
    return lastName + u' ' + firstName + u' ' + middleName;
}

int Demo::Person::AgeOn(QDate day) const {
    const bool hadBirthday =
        std::pair(day.month(), day.day()) >= std::pair(born.month(), born.day());
    return day.year() - born.year() - !hadBirthday;
}

std::vector<Person> Demo::MakePeople(int count, QDate today, Dice& dice) {
    std::vector<Person> people;
    QSet<QString> names;
    while (int(people.size()) < count) {
        const std::vector<Person> members = Household(today, dice).Members();
        // Namesakes would only puzzle whoever looks at the list for the first time.
        if (std::ranges::any_of(
                members, [&](const Person& each) { return names.contains(each.FullName()); }))
            continue;
        for (const Person& person : members) {
            names += person.FullName();
            people.push_back(person);
        }
    }
    people.resize(count);
    return people;
}
