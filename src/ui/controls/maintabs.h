#pragma once

#include <QTabWidget>

/// Tabs with a page for each, numbered from 0. A hidden tab keeps its number but can't become the
/// current one; `SetTab` then selects the next visible one.
///
/// Use Qt's own functions for captions, pictures and pages, and to show or enable tabs.
class MainTabs : public QTabWidget {
    Q_OBJECT

public:
    explicit MainTabs(QWidget* parent = nullptr);

    int Tab() const { return currentIndex(); }
    void SetTab(int index);
    /// Adds or removes tabs at the end.
    void SetTabs(int count);

Q_SIGNALS:
    /// Emitted when another tab became the current one, by the user or by code.
    void Clicked();
    void RightClicked(QPoint globalPoint);

private:
    int NextShown(int index) const;

    bool m_filling = false;
};
