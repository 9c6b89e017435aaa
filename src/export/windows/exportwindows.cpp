/*
 * Ties each key to the static function that opens its form, and wraps the call so that an
 * exception becomes an error message.
 */
#include "export/windows/exportwindows.h"

#include "export/windows/frmchart.h"
#include "export/windows/frmexporttocsv.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

QList<GridWindow> ExportWindows() {
    return {ExportWindow(u"ExportToCsv"_s, u"frmExportToCsv"_s, frmExportToCsv::FormOpen),
            ExportWindow(u"Chart"_s, u"frmChart"_s, frmChart::FormOpen)};
}

GridWindow ExportWindow(const QString& key, const QString& form,
                        std::function<void(MyGrid&)> open) {
    // Captured by copy, since the lambda runs after `form` and `open` have gone out of scope.
    return {key, [=](const GridWindowCall& call) {
                try {
                    open(call.owner);
                } catch (const std::exception& error) {
                    Messages::Installed().ShowErrorMessage(form + u".FormOpen"_s, error);
                }
            }};
}
