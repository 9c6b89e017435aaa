#pragma once

#include "util/service.h"

#include <QString>

/// Stores passwords for the user of this machine. The default implementation stores none.
class Secrets : public Service<Secrets> {
public:
    static Secrets& Default();

    /// Returns an empty text when the secret is not stored. The user must be asked then.
    virtual QString Read(const QString& name) = 0;
    /// Stores the secret, or deletes it when it is empty. Returns false when that failed.
    [[nodiscard]] virtual bool Write(const QString& name, const QString& secret) = 0;
};
