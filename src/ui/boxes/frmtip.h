#pragma once

#include "ui/windows/appwindow.h"

#include <QPixmap>

#include <functional>

class MemoBox;

struct Tip {
    /// The top left corner on the screen. The window is moved if it would leave the screen.
    QPoint place;
    QString text = {};
    QString header = {};
    QString footer = {};
    QString font = {};
    double points = 0;
    /// If set, the text can be edited, and this function stores it. It returns false to keep the
    /// window open.
    std::function<bool(const QString&)> save = {};
    /// Shown instead of the text.
    QPixmap picture = {};
    QSize size = {440, 230};
};

/// Shows an explanation or examples beside a control. The window closes when the user goes on
/// elsewhere, unless he has changed the text.
class frmTip : public AppWindow {
    Q_OBJECT

public:
    static void Show(QWidget& owner, const Tip& tip);

private:
    frmTip(QWidget& owner, const Tip& tip);
    void AddButtons(const Tip& tip);
    void Deactivate() override;
    void paintEvent(QPaintEvent* event) override;

    MemoBox* const txtText;
};

/// Returns a tip with examples of formulas.
Tip FormulaExamples(QPoint place);
