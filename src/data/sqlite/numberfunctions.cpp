#include "data/sqlite/functiontables.h"
#include "util/values/number.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

template <class Change>
SqlNumber ChangeFraction(SqlNumber number, const Change& change) {
    if (const auto* fraction = std::get_if<double>(&number))
        return change(*fraction);
    return number;
}

SqlNumber Int(SqlNumber number) {
    return ChangeFraction(number, [](double fraction) { return std::floor(fraction); });
}

SqlNumber Fix(SqlNumber number) {
    return ChangeFraction(number, [](double fraction) { return std::trunc(fraction); });
}

SqlNumber Round(SqlNumber number, std::optional<qint64> decimals) {
    // A double has no more digits than these.
    const int kept = int(std::clamp<qint64>(decimals.value_or(0), 0, 15));
    return ChangeFraction(number, [&](double fraction) { return Values::Round(fraction, kept); });
}

/// Rounds half to even. A number that does not fit into 64 bits stays as it is.
SqlNumber Whole(SqlNumber number) {
    constexpr double limit = 9223372036854775808.0;
    const auto* fraction = std::get_if<double>(&number);
    if (!fraction || !(std::abs(*fraction) < limit))
        return number;
    return qint64(Values::Round(*fraction));
}

/// Rounds both numbers first. Returns null when dividing by zero, and when a number does not fit
/// into 64 bits.
template <class Operation>
std::optional<qint64> OnWhole(SqlNumber left, SqlNumber right, const Operation& operation) {
    const SqlNumber sides[] = {Whole(left), Whole(right)};
    const auto* dividend = std::get_if<qint64>(&sides[0]);
    const auto* divisor = std::get_if<qint64>(&sides[1]);
    if (!dividend || !divisor || *divisor == 0)
        return std::nullopt;
    // Uses 128 bits, since dividing the smallest 64-bit number by -1 would crash.
    return qint64(operation(__int128(*dividend), __int128(*divisor)));
}

std::optional<qint64> DivideWhole(SqlNumber left, SqlNumber right) {
    return OnWhole(left, right, std::divides());
}

std::optional<qint64> Mod(SqlNumber left, SqlNumber right) {
    return OnWhole(left, right, std::modulus());
}

double Power(double base, double exponent) {
    return std::pow(base, exponent);
}

double Double(double number) {
    return number;
}

double Val(QString text) {
    return Values::Val(text);
}

/// Writes a decimal point, a blank in place of a plus sign, and no 0 before the point.
QString Str(double number) {
    QString text = QString::number(std::abs(number), 'g', 15).toUpper();
    if (text.startsWith(u"0."))
        text.remove(0, 1);
    return text.prepend(number < 0 ? u'-' : u' ');
}

constexpr SqlFunction numberFunctions[] = {
    DefineSql<Whole>("jet_whole"),   DefineSql<Values::RoundMoney>("jet_money"),
    DefineSql<Double>("jet_double"), DefineSql<Int>("jet_int"),
    DefineSql<Fix>("jet_fix"),       DefineSql<Round>("jet_round"),
    DefineSql<Power>("jet_power"),   DefineSql<DivideWhole>("jet_divide_whole"),
    DefineSql<Mod>("jet_mod"),       DefineSql<Val>("jet_val"),
    DefineSql<Str>("jet_str"),
};

}  // namespace

std::span<const SqlFunction> NumberFunctions() {
    return numberFunctions;
}
