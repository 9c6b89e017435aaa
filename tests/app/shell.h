/*
 * Base fixture for tests that need the main window: it installs a host and marks the program as
 * running before the window is first asked for, and at the end closes the window before it resets
 * that state.
 */
#pragma once

#include "app/frmmain.h"
#include "app/program.h"
#include "app/programhost.h"
#include "db/messagelog.h"
#include "db/practice.h"

/// The small practice of the lower libraries, in the main window of the program.
struct Shell : Practice {
    Shell() {
        Host::Install(&programHost);
        Program::Instance() = {.phase = Program::Phase::Running};
        MainWindow();
    }
    ~Shell() override {
        MainWindow().End();
        Program::Instance() = {};
    }

    // Hidden tabs give "-", so a position in the list is also the index of the tab.
    QStringList TabTexts() const {
        QStringList texts;
        for (int tab = 0; tab < MainWindow().sstMain->count(); ++tab)
            texts += MainWindow().sstMain->isTabVisible(tab) ? MainWindow().sstMain->tabText(tab)
                                                             : QStringLiteral("-");
        return texts;
    }

    ProgramHost programHost;
    MessageLog told;
};
