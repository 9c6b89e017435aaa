#pragma once

#include "ui/windows/appwindow.h"

#include <QStringList>

/// In the order of their loading, hidden ones too.
QList<AppWindow*> LoadedWindows();
/// The one loaded last of that name; nothing when there is none.
AppWindow* FindWindow(const QString& name);
bool IsFormLoaded(const QString& name, bool visibleOnly = false);

/// Unloads or hides it; nothing happens when it is not loaded.
void CloseFormByName(const QString& name, bool unload = true);
/// The one loaded last goes first. A window that refuses stays.
void UnloadFormsExcept(const QStringList& names);

/// The one window of its kind: made, hidden, when it is first asked for, and anew after it was
/// unloaded.
template <class Form>
Form& TheForm() {
    for (AppWindow* window : LoadedWindows()) {
        if (auto* form = qobject_cast<Form*>(window))
            return *form;
    }
    return *new Form;
}

/// Destroys an object when the outermost event loop is back, so that handlers still running in it
/// find it alive: `deleteLater` strikes under them when a box or a modal window opens. A widget is
/// hidden at once. Windows are unloaded instead.
void DestroyWhenIdle(QObject* object);
