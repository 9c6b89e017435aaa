#include "grid/panes/problemlabel.h"

ProblemLabel::ProblemLabel() {
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    setMargin(6);
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::ToolTipBase);
    setForegroundRole(QPalette::ToolTipText);
    setTextInteractionFlags(Qt::TextSelectableByMouse);
    hide();
}

void ProblemLabel::ShowProblem(const QString& problem) {
    setText(problem);
    setVisible(!problem.isEmpty());
}
