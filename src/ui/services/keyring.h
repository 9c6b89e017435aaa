#pragma once

#include "util/machine/secrets.h"

/// Stores secrets in the keyring of the desktop, and nowhere else.
class Keyring : public Secrets {
public:
    QString Read(const QString& name) override;
    [[nodiscard]] bool Write(const QString& name, const QString& secret) override;
};
