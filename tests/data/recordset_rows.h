#pragma once

#include "data/dberror.h"
#include "data/recordset.h"
#include "util/values/value.h"

#include <QString>

#include <functional>
#include <optional>

/// All rows as text, so that a test names the whole result: "1 Ржев; 2 Тверь".
inline QString Rows(Recordset& recordset) {
    QStringList rows;
    const auto copy = recordset.Clone();
    copy->SetSort(recordset.Sort());
    copy->SetFilter(recordset.Filter());
    for (; !copy->Eof(); copy->MoveNext()) {
        QStringList values;
        for (int i = 0; i < copy->FieldCount(); ++i)
            values += Values::ToText(copy->Fields(i).Value());
        rows += values.join(u' ');
    }
    return rows.join(QStringLiteral("; "));
}

/// The kind of error that the work ends with; nothing when it succeeds.
inline std::optional<DbError::Kind> Failure(const std::function<void()>& work) {
    try {
        work();
    } catch (const DbError& error) {
        return error.kind();
    }
    return {};
}
