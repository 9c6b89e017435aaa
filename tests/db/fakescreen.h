/*
 * Replaces the opening screen in tests by installing itself on construction, answering from chosen
 * and signIn, and logging sign-in and table calls. Each entry ends with the user name at that
 * moment, so tests can check the order of events against the change of user.
 */
#pragma once

#include "db/openingscreen.h"

#include <functional>

/// The program above, without windows: what it was asked to do, with the user at that moment.
struct FakeScreen : OpeningScreen {
    FakeScreen() { Install(this); }

    void Log(const QString& what) {
        log += what + QStringLiteral(" ") + CDb::Instance().UserName();
    }

    void ShowProgressStep(const QString&) override {}
    void ReviewMenuItems() override {}
    void RefreshStatusBarPanels() override {}
    QString ChooseDatabase() override { return chosen; }
    std::optional<ServerAccess> AskServerAccess() override { return {}; }
    std::optional<CDb::User> SignIn() override {
        Log(QStringLiteral("SignIn"));
        // Calling an empty std::function would throw, so an unset signIn counts as no user.
        return signIn ? signIn() : std::nullopt;
    }
    void CloseTables() override { Log(QStringLiteral("CloseTables")); }
    void OpenTables() override { Log(QStringLiteral("OpenTables")); }

    QString chosen;
    std::function<std::optional<CDb::User>()> signIn;
    QStringList log;
};
