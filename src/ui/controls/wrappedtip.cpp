#include "ui/controls/wrappedtip.h"

using namespace Qt::StringLiterals;

QString WrappedTip(const QString& text) {
    return text.isEmpty() ? text : u"<p>"_s + text.toHtmlEscaped() + u"</p>"_s;
}
