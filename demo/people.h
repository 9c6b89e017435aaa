#pragma once

#include "demo/dice.h"

#include <QDate>
#include <QString>

#include <vector>

namespace Demo {

struct Person {
    bool isWoman = false;
    QDate born;
    QString lastName;
    QString firstName;
    QString middleName;
    QString city;
    QString address;
    QString phone;

    QString FullName() const;
    int AgeOn(QDate day) const;
};

/// Households, so that spouses share a surname and an address, and children also their father's
/// name and a parent's telephone.
std::vector<Person> MakePeople(int count, QDate today, Dice& dice);

}  // namespace Demo
