#pragma once

#include <QApplication>

/// The application class of the program, the gallery and the tests. It loads Qt's Russian texts
/// whatever the system's language is, and icons that suit the palette. It delivers keys and clicks
/// as `KeyPreview`, `Wait` and `BusyInput` need it, and Enter in the same way on every desktop. If
/// an event handler throws, it shows the error and the program continues.
///
/// All code must run inside `exec()`, even the start of the program (post it as an event), since
/// unloaded windows are destroyed when the outermost event loop is idle. The program ends only by
/// `quit()`, not when its last window is closed.
class Application : public QApplication {
    Q_OBJECT

public:
    Application(int& argc, char** argv);

    bool notify(QObject* receiver, QEvent* event) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

protected:
    bool event(QEvent* event) override;
};
