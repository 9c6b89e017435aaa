#pragma once

#include "grid/panes/panelayout.h"

#include <QWidget>

/// Owns the panes of a grid and the splitter bars between them, and moves them to the places that
/// `ArrangePanes` calculates.
class PaneFrame : public QWidget {
    Q_OBJECT

public:
    struct Panes {
        QWidget* toolbar;
        QWidget* filterBar;
        QWidget* tip;
        QWidget* tree;
        QWidget* caption;
        QWidget* grid;
        QWidget* subTables;
        QWidget* pictures;
        QWidget* rightPanel;
    };
    explicit PaneFrame(const Panes& panes, QWidget* parent = nullptr);

    const PaneState& State() const { return m_state; }
    void SetState(const PaneState& state);

Q_SIGNALS:
    /// Emitted when the user has dragged a bar to a new place. `State` already has the new sizes.
    void Moved(PaneBar bar);

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void Arrange();
    PaneNeeds Needs() const;
    PaneRects Rects() const;
    void Release(PaneBar which);

    Panes m_panes;
    PaneState m_state;
    std::array<SplitterBar*, paneBarCount> m_bars;
};
