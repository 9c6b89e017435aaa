#pragma once

#include "util/service.h"

#include <QString>

/// Passwords that the program keeps for the user of this machine. The default keeps nothing.
class Secrets : public Service<Secrets> {
public:
    static Secrets& Default();

    /// Returns an empty text when the secret is not kept; the user must be asked then.
    virtual QString Read(const QString& name) = 0;
    /// Keeps the secret, or forgets it when it is empty. Returns false when it could not be kept.
    [[nodiscard]] virtual bool Write(const QString& name, const QString& secret) = 0;
};
