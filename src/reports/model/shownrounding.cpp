#include "reports/model/shownrounding.h"

#include "util/values/format.h"
#include "util/values/number.h"

namespace {

constexpr int MostDecimals = 12;

}  // namespace

ShownRounding::ShownRounding(const QString& format) {
    // The format itself is asked, since names, per cent signs and quoted texts all count: the last
    // decimal that it shows is the last one in which a change alters the text.
    const Values::FormatPattern pattern(format);
    const QString one = pattern.Apply(1.0);
    double step = 1;
    for (int decimals = 0; decimals < MostDecimals && !m_decimals; ++decimals) {
        step /= 10;
        if (pattern.Apply(1 + step) == one)
            m_decimals = decimals;
    }
}

double ShownRounding::Apply(double number) const {
    return m_decimals ? Values::Round(number, *m_decimals) : number;
}
