#pragma once

#include <QApplication>

/// The application of the program, of the gallery and of the tests: Russian texts of Qt whatever
/// the system's language, icons for the palette, and the way of keys and clicks that `KeyPreview`
/// and `Wait` rely on. An error that a handler let out is told, and the program goes on.
///
/// Everything of the program runs inside `exec()`, its start too (post it): unloaded windows are
/// destroyed when the outermost event loop is back. It ends by `quit()` alone, not with its last
/// window.
class Application : public QApplication {
    Q_OBJECT

public:
    Application(int& argc, char** argv);

    bool notify(QObject* receiver, QEvent* event) override;

protected:
    bool event(QEvent* event) override;
};
