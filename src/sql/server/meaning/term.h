#pragma once

#include "sql/text/sqltext.h"
#include "util/values/adotype.h"

namespace ServerRules {

/// An expression as the server should get it, with what is known about its value.
struct Term {
    enum class Form {
        Operand,    ///< Needs no parentheses anywhere.
        Operation,  ///< A value with an operator in it.
        Condition,  ///< The server takes it only where a condition is expected.
        Unread,     ///< Not understood, and therefore never converted.
    };

    /// Empty in the result of an operator or a function that stays as it is written.
    QString sql = {};
    int type = Ado::Unknown;
    Form form = Form::Operand;
    /// The value of a literal; otherwise empty.
    QVariant constant = {};
    /// The tokens that `sql` replaces.
    TokenRange range = {};

    /// Returns `sql`, in parentheses unless it is an operand.
    QString Enclosed() const;
    bool IsCallOf(QStringView function) const;
};

using Terms = std::vector<Term>;

// Each of these returns the term unchanged when it is of that kind already, or of an unknown type.

Term AsCondition(const Term& term);
/// A condition becomes a BIT.
Term AsValue(const Term& term);
/// Reads numbers and texts as yes or no.
Term AsYesNo(const Term& term);
/// Returns one of the texts, or Null for Null.
Term ChooseByYesNo(const Term& term, QStringView yes, QStringView no);
/// Writes dates and fractions in the Russian way, as a file does.
Term AsText(const Term& term);
/// A text that is no number becomes Null, yes becomes -1, and a date the number of its day.
Term AsNumber(const Term& term);
/// Rounds halves to the even neighbour, where the server would round them up.
Term Rounded(const Term& number, int decimals);
Term AsWhole(const Term& term);
/// Returns a number that keeps all its digits when it is divided. The server cuts the results of
/// whole numbers, money and literals.
Term AsFloat(const Term& term);
Term AsDate(const Term& term);

/// Returns the term as it must be written to be compared with a value of the type.
Term ComparedWith(const Term& term, int type);
/// Returns the term as it must be written to be stored in a field of the type. A text that does not
/// fit stays, so that the server refuses it.
Term StoredAs(const Term& term, int type);
/// Brings the alternatives of a choice to one type and returns it.
int Unify(const std::vector<Term*>& alternatives);

/// Tests for a text such as '2024-03-05', which is how the program writes dates for the server.
bool IsServerDate(const Term& term);

}  // namespace ServerRules
