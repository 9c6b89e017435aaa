#pragma once

#include <QLabel>

/// Why rows can't be read. It stands above them, where they would be.
class ProblemLabel : public QLabel {
public:
    ProblemLabel();

    /// Hidden while there is none.
    void ShowProblem(const QString& problem);
};
