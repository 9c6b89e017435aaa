#pragma once

#include <QString>

/// The axis of a chart's values. It has round steps, and one of its ticks is zero.
class ChartAxis {
public:
    /// Covers both values in about `wantedSteps` steps or fewer.
    ChartAxis(double least, double greatest, int wantedSteps);

    int TickCount() const { return m_last - m_first + 1; }
    /// Ticks count from 0 at the bottom.
    double Tick(int index) const { return (m_first + index) * m_step; }
    QString TickText(int index) const;
    /// Returns 0 for the lowest tick and 1 for the highest.
    double Share(double value) const { return (value / m_step - m_first) / (m_last - m_first); }

private:
    double m_step;
    /// The ends, in steps from zero.
    int m_first;
    int m_last;
};
