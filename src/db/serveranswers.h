#pragma once

#include "data/backend.h"
#include "db/cdb.h"

/// Finds out whether a server has answered every question since this object was made. One that got
/// no answer may have been taken for "no such table" or "no such setting".
class ServerAnswers {
public:
    /// Throws an error with this text when an answer is missing.
    void Require(const QString& text) const {
        if (Outages() != m_outages)
            throw DbError(DbError::Kind::Disconnected, text);
    }

private:
    static quint64 Outages() { return CDb::Instance().Con().GetBackend().Outages(); }

    const quint64 m_outages = Outages();
};
