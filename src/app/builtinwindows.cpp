/*
 * Gathers the windows that can be opened from a grid into one list, asking each library in turn
 * and keeping the order of the calls.
 */
#include "app/builtinwindows.h"

#include "commands/editors/toolbarwindows.h"
#include "commands/settingscopies.h"
#include "designer/fields/frmaddfield.h"
#include "designer/tables/tablewindows.h"
#include "export/windows/exportwindows.h"
#include "grid/table/commands/deletefield.h"
#include "office/windows/officewindows.h"
#include "record/find/frmfind.h"
#include "record/form/frmdetails.h"
#include "settings/columns/frmsetfields.h"
#include "settings/upkeep/frmmakesequential.h"

QList<GridWindow> BuiltInGridWindows() {
    QList<GridWindow> windows = RecordFormWindows();
    windows += ExportWindows();
    windows += OfficeWindows();
    // These braces make a single window from its name and the function that opens it.
    windows += {QStringLiteral("Find"), frmFind::FormOpen};
    windows += CopyUserSettingsWindow();
    windows += ToolbarWindows();
    windows += {QStringLiteral("SetFields"), frmSetFields::FormOpen};
    windows += DeleteFieldWindow();
    // Here the braces hold two finished windows, which are appended one after the other.
    windows += {AddFieldWindow(), FieldPropertiesWindow()};
    windows += TableDesignWindows();
    windows += MakeSequentialWindow();
    return windows;
}
