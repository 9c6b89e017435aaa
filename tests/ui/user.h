#pragma once

#include <Qt>

#include <functional>
#include <vector>

class QWidget;

/// What a user does, as it comes from the window system: in a queue, which a wait holds back.
namespace User {

void Clicks(QWidget& control);
void Types(QWidget& window, Qt::Key key, Qt::KeyboardModifiers modifiers = {});
void ClicksCloseBox(QWidget& window);

}  // namespace User

/// Runs the steps as the program runs everything: as handlers of the outermost event loop, each
/// when the one before has ended, or has opened a box or a modal window, and no wait is running.
/// Comes back when they are done.
void RunProgram(std::vector<std::function<void()>> steps);
