/*
 * A label that stays hidden until there is a problem to tell, and uses rich text only when a
 * remedy is offered as a link.
 */
#include "grid/panes/problemlabel.h"

using namespace Qt::StringLiterals;

ProblemLabel::ProblemLabel() {
    setWordWrap(true);
    setMargin(6);
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::ToolTipBase);
    setForegroundRole(QPalette::ToolTipText);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::LinksAccessibleByMouse);
    hide();
}

void ProblemLabel::ShowProblem(const QString& problem, const QString& remedy) {
    setTextFormat(remedy.isEmpty() ? Qt::PlainText : Qt::RichText);
    // Both texts are escaped, so a "<" in an error isn't read as a tag. They go into one arg call,
    // so a "%2" inside the problem stays as it is.
    setText(remedy.isEmpty() ? problem
                             : u"%1 <a href=\"remedy\">%2</a>"_s.arg(problem.toHtmlEscaped(),
                                                                     remedy.toHtmlEscaped()));
    setVisible(!problem.isEmpty());
}
