#pragma once

#include <QLabel>

/// A label above a grid that tells why its rows can't be read.
class ProblemLabel : public QLabel {
public:
    ProblemLabel();

    /// Shows the text. An empty text hides the label. `remedy` names what a click on it does: it is
    /// shown behind the text as a link, which emits `linkActivated`.
    void ShowProblem(const QString& problem, const QString& remedy = {});
};
