/*
 * Supplies the fallback store, which keeps nothing: reading gives an empty text, and writing a
 * real secret reports failure.
 */
#include "util/machine/secrets.h"

namespace {

class NoSecrets : public Secrets {
public:
    QString Read(const QString&) override { return {}; }
    // Deleting succeeds, since there is nothing to delete.
    bool Write(const QString&, const QString& secret) override { return secret.isEmpty(); }
};

}  // namespace

Secrets& Secrets::Default() {
    static NoSecrets none;
    return none;
}
