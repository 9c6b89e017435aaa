#pragma once

#include <QString>

namespace Jet {

/// The description of one column of a result. It is known without reading any row.
struct ResultColumn {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;
    /// The stored names of the field that the column shows. Empty for a calculated column.
    QString table;
    QString field;
    int source = -1;  ///< the index of that table in `Selection::sources`
    bool counter = false;
};

}  // namespace Jet
