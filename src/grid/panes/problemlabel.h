#pragma once

#include <QLabel>

/// A label above a grid that tells why its rows can't be read.
class ProblemLabel : public QLabel {
public:
    ProblemLabel();

    /// Shows the text. An empty text hides the label.
    void ShowProblem(const QString& problem);
};
