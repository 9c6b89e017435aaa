#pragma once

#include "ui/windows/appwindow.h"

#include <QStringList>

/// Returns all loaded windows, including hidden ones, in the order in which they were loaded.
QList<AppWindow*> LoadedWindows();
/// Returns the last loaded window of that name, or null.
AppWindow* FindWindow(const QString& name);
bool IsFormLoaded(const QString& name, bool visibleOnly = false);

/// Unloads or hides the window. Does nothing if it is not loaded.
void CloseFormByName(const QString& name, bool unload = true);
/// Unloads the other windows, the last loaded first. A window that refuses stays open.
void UnloadFormsExcept(const QStringList& names);

/// Returns the only window of this class. Creates it, without showing it, when there is none.
template <class Form>
Form& TheForm() {
    for (AppWindow* window : LoadedWindows()) {
        if (auto* form = qobject_cast<Form*>(window))
            return *form;
    }
    return *new Form;
}

/// Destroys an object when the outermost event loop is idle, so that handlers which are still
/// running can use it. `deleteLater` would destroy it earlier if a handler opens a message box or a
/// modal window. A widget is hidden at once. For windows use `Unload`.
void DestroyWhenIdle(QObject* object);
