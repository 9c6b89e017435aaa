/*
 * Turns the keychain's asynchronous jobs into plain calls: Run starts a job and waits until its
 * finished signal ends the wait.
 */
#include "ui/services/keyring.h"

#include "ui/windows/wait.h"
#include "util/product.h"

#include <qt6keychain/keychain.h>

namespace {

/// Runs a job and returns whether it succeeded.
bool Run(QKeychain::Job& job, const QString& name) {
    // The job is a local variable of the caller and is still read after it has finished, so it
    // must not delete itself.
    job.setAutoDelete(false);
    job.setKey(name);
    Wait wait;
    QObject::connect(&job, &QKeychain::Job::finished, [&] { wait.Stop(); });
    job.start();
    wait.Run();
    return job.error() == QKeychain::NoError;
}

}  // namespace

QString Keyring::Read(const QString& name) {
    QKeychain::ReadPasswordJob job(ApplicationName);
    return Run(job, name) ? job.textData() : QString();
}

bool Keyring::Write(const QString& name, const QString& secret) {
    if (secret.isEmpty()) {
        QKeychain::DeletePasswordJob job(ApplicationName);
        // An entry that never existed is as good as a deleted one.
        return Run(job, name) || job.error() == QKeychain::EntryNotFound;
    }
    QKeychain::WritePasswordJob job(ApplicationName);
    job.setTextData(secret);
    return Run(job, name);
}
