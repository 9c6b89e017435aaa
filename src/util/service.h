#pragma once

#include <QtGlobal>

#include <utility>

/// Base of an interface through which a library asks for something that lies above it. The program
/// installs its implementation when it starts, and tests install theirs. Until then
/// `Interface::Default()` answers.
template <class Interface>
class Service {
public:
    Q_DISABLE_COPY_MOVE(Service)

    static Interface& Installed() {
        return s_installed ? static_cast<Interface&>(*s_installed) : Interface::Default();
    }
    /// Installs `service` and returns the previous one. Null restores the default.
    static Interface* Install(Interface* service) {
        return static_cast<Interface*>(std::exchange(s_installed, service));
    }

protected:
    Service() = default;
    /// An implementation that is destroyed while it is installed gives way to the default.
    virtual ~Service() {
        if (s_installed == this)
            s_installed = nullptr;
    }

private:
    static inline Service* s_installed = nullptr;
};
