#pragma once

#include <QString>

/// Passwords that the program keeps for the user: in the keyring of the desktop, nowhere else.
/// Tests install their own.
class Secrets {
public:
    Secrets() = default;
    virtual ~Secrets();
    Q_DISABLE_COPY_MOVE(Secrets)

    static Secrets& Installed();
    /// Nothing installs the keyring again. Gives back the one that was installed.
    static Secrets* Install(Secrets* secrets);

    /// Empty when there is none, or no keyring: ask the user.
    virtual QString Read(const QString& name);
    /// An empty secret is forgotten. False when it was not kept: the user is asked again next time.
    virtual bool Write(const QString& name, const QString& secret);
};
