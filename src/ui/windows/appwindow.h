#pragma once

#include "ui/windows/keys.h"

#include <QList>
#include <QPointer>
#include <QSize>
#include <QWidget>

#include <functional>

class QEventLoop;
class QPushButton;

/// The base of all windows of the program. A window is loaded from its construction until `Unload`,
/// whether it is visible or not. A hidden window keeps all its values.
///
/// Never delete a window. `Unload` hides it at once and destroys it when none of its event handlers
/// can be running any more.
class AppWindow : public QWidget, public KeyPreview {
    Q_OBJECT

public:
    explicit AppWindow(QWidget* owner = nullptr);
    ~AppWindow() override;

    /// Returns the object name or, if that is empty, the name of the class.
    QString Name() const;
    /// Sets the window above which this one stays and with which it is unloaded.
    void SetOwner(QWidget* owner);

    /// Shows the window, or raises it when it is visible already. If a modal window is open, this
    /// one becomes modal too.
    void Open();
    /// Shows the window and returns when it is hidden or unloaded. Returns true when it was hidden:
    /// the caller can then read its values and must unload it. Returns false when it was unloaded
    /// or was open already.
    bool OpenModal();
    /// Returns false, with nothing changed, when `AboutToClose` returned false.
    bool Unload();
    bool IsLoaded() const { return m_loaded; }

    /// Returns whether the user is working in this window, with no message box or modal window
    /// above it. This does not change while another program has the focus.
    bool IsActive() const;

    /// Set the buttons that Enter and Esc press, wherever the focus is, unless the focused control
    /// handles the key. Enter on another button presses that one. Null stands for no button.
    void SetDefaultButton(QPushButton* button);
    void SetCancelButton(QPushButton* button);

    /// In twips. The window is never smaller than this and than its contents require.
    void SetFormMinSize(int width, int height);
    /// Returns the smallest size for that width, in pixels. Wrapped texts need more height in a
    /// narrow window.
    QSize MinimumFor(int width) const;

protected:
    /// Runs `work` and returns whether it succeeded. Shows an error of the database with the name
    /// of the window.
    bool Try(const std::function<void()>& work);

    /// Called before the window is shown for the first time.
    virtual void Load() {}
    /// Returns whether the window also gets the keys that were pressed before it was there. Never
    /// do it for a question, which the user must have read before he answers.
    virtual bool TakesEarlierKeys() const { return false; }
    /// Called when the user comes from or goes to another window of the program. Message boxes
    /// don't count.
    virtual void Activate() {}
    virtual void Deactivate() {}
    /// Called before the window is closed by the user, by code or with its owner. Return false to
    /// keep it open.
    virtual bool AboutToClose() { return true; }
    /// Called when the window is closed. The controls still have their values.
    virtual void Unloading() {}
    virtual void Resized() {}
    /// Called before any control receives the key. Return true to keep the key from them.
    virtual bool KeyDown(QKeyEvent& /*event*/) { return false; }

    bool PreviewKey(QKeyEvent& event) override { return KeyDown(event); }
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    friend QList<AppWindow*> LoadedWindows();

    void ShowWithKeys(Qt::WindowModality modality);
    void Show(Qt::WindowModality modality);
    void WaitForKeyboard();
    /// Centres the window on its owner or on the screen. Window managers may put it into a corner.
    void PlaceInMiddle();
    void LeaveOwnedWindows();
    void BecomeActive();
    void KeepMinimum();

    static QList<AppWindow*> s_loaded;
    static QPointer<AppWindow> s_active;

    bool m_loaded = true;
    bool m_closing = false;
    bool m_shownBefore = false;
    QSize m_minimum{0, 0};
    QEventLoop* m_modalLoop = nullptr;
    QPointer<QPushButton> m_defaultButton;
    QPointer<QPushButton> m_cancelButton;
};
