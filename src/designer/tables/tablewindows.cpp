/*
 * Pairs window names with the functions that open them; Triggers needs a lambda, because its
 * FormOpen takes the table's name separately.
 */
#include "designer/tables/tablewindows.h"

#include "designer/tables/frmtableprop.h"
#include "designer/tables/frmtriggers.h"
#include "grid/table/mygrid.h"

using namespace Qt::StringLiterals;

QList<GridWindow> TableDesignWindows() {
    return {
        {u"TableProp"_s, frmTableProp::FormOpen},
        {u"Triggers"_s,
         [](const GridWindowCall& call) {
             frmTriggers::FormOpen(call.owner, call.owner.DbTable());
         }},
    };
}
