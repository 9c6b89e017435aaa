#pragma once

#include "data/jetfile/jetfile.h"
#include "data/jetfile/jetquery.h"

#include <QStringList>

/// What a Jet database holds beside its tables.
struct JetObjects {
    std::vector<JetQuery> queries;
    QStringList linkedTables;  ///< their rows lie in another file
    /// Relations between tables that the engine enforces, such as "tblMain → tblExams".
    QStringList relations;

    static JetObjects Read(JetFile& file);
};
