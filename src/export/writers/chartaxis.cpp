#include "export/writers/chartaxis.h"

#include "util/values/format.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr double SmallestStep = 1e-12;
/// Keeps 0.3 / 0.1 from counting as a little more or less than 3.
constexpr double Slack = 1e-9;

/// Returns the first of 1, 2, 5, 10, 20 and so on that is not less than `step`.
double RoundStep(double step) {
    const double power = std::pow(10, std::floor(std::log10(step)));
    for (const int factor : {1, 2, 5}) {
        if (step / power <= factor + Slack)
            return factor * power;
    }
    return 10 * power;
}

}  // namespace

ChartAxis::ChartAxis(double least, double greatest, int wantedSteps) {
    least = std::min(least, 0.0);
    greatest = std::max(greatest, 0.0);
    const int steps = std::max(wantedSteps, 2);
    m_step =
        least == greatest ? 1 : RoundStep(std::max(greatest / steps - least / steps, SmallestStep));
    m_first = int(std::floor(least / m_step + Slack));
    m_last = std::max(int(std::ceil(greatest / m_step - Slack)), m_first + 1);
}

QString ChartAxis::TickText(int index) const {
    const int decimals = int(std::ceil(-std::log10(m_step) - Slack));
    return Values::Format(Tick(index),
                          decimals > 0 ? u"#,##0."_s + QString(decimals, u'0') : u"#,##0"_s);
}
