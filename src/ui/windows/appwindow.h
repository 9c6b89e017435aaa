#pragma once

#include "ui/windows/keys.h"

#include <QList>
#include <QPointer>
#include <QSize>
#include <QWidget>

#include <functional>

class QEventLoop;
class QPushButton;

/// The base of every window of the program. It is loaded from its construction until it is
/// unloaded, shown or hidden; a hidden one keeps all values.
///
/// Never delete one: `Unload` hides it at once and destroys it when no handler can be running in
/// it any more.
class AppWindow : public QWidget, public KeyPreview {
    Q_OBJECT

public:
    explicit AppWindow(QWidget* owner = nullptr);
    ~AppWindow() override;

    /// The object name, else the name of the class.
    QString Name() const;
    /// A window stays above its owner and is unloaded with it.
    void SetOwner(QWidget* owner);

    /// Shows the window, or raises it when it is open already. While a modal window is open, this
    /// one is modal over it.
    void Open();
    /// Comes back when the window is hidden or unloaded. True: it was hidden, its values can be
    /// read, and the caller unloads it. False: it was closed, or is open already.
    bool OpenModal();
    /// False when `AboutToClose` refused: nothing has changed then.
    bool Unload();
    bool IsLoaded() const { return m_loaded; }

    /// The user works in this window, and no box or modal window stands over it. It stays so while
    /// another program has the keyboard.
    bool IsActive() const;

    /// Pressed by Enter and by Esc wherever the focus is, unless the control with the focus takes
    /// the key. Nothing: no button. Enter on a button presses that one.
    void SetDefaultButton(QPushButton* button);
    void SetCancelButton(QPushButton* button);

    /// In twips. The window is never smaller than that, nor than its texts need.
    void SetFormMinSize(int width, int height);
    /// The smallest size in pixels at that width: wrapped texts make a narrow window higher.
    QSize MinimumFor(int width) const;

protected:
    /// Runs `work` and returns whether it succeeded. A failure of the database is reported under
    /// the window's name.
    bool Try(const std::function<void()>& work);

    /// Before it is shown for the first time.
    virtual void Load() {}
    /// The user comes from another window of the program, or goes to one; boxes don't count.
    virtual void Activate() {}
    virtual void Deactivate() {}
    /// Whatever closes it: its close box, the program, its owner. False keeps it loaded.
    virtual bool AboutToClose() { return true; }
    /// For good. The controls still have their values.
    virtual void Unloading() {}
    virtual void Resized() {}
    /// Before any control gets the key. True takes it away from them.
    virtual bool KeyDown(QKeyEvent& /*event*/) { return false; }

    bool PreviewKey(QKeyEvent& event) override { return KeyDown(event); }
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    friend QList<AppWindow*> LoadedWindows();

    void Show(Qt::WindowModality modality);
    /// Of its owner, else of the screen: left to window managers it lands in a corner.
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
