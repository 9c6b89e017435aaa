#pragma once

#include "ui/windows/appwindow.h"

#include <QPixmap>

#include <functional>

class MemoBox;

struct Tip {
    /// The wanted corner on the screen; the window stays inside it.
    QPoint place;
    QString text = {};
    QString header = {};
    QString footer = {};
    QString font = {};
    double points = 0;
    /// With it the text can be changed, and this takes it. False keeps the window open.
    std::function<bool(const QString&)> save = {};
    /// Shown in place of the text.
    QPixmap picture = {};
    QSize size = {440, 230};
};

/// Explanations and examples beside the control that they belong to. It goes when the user goes on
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

/// What a formula may look like.
Tip FormulaExamples(QPoint place);
