#pragma once

#include <QString>

namespace Jet {

/// What one column of a result is, told without a row read.
struct ResultColumn {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;
    /// Stored names of the field that it shows; empty for calculated ones.
    QString table;
    QString field;
    int source = -1;  ///< place of that table in `Selection::sources`
    bool counter = false;
};

}  // namespace Jet
