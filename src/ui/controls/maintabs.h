#pragma once

#include <QTabWidget>

/// Tabs with a page each, numbered from 0. A hidden tab keeps its number and never becomes the
/// current one: asked for it, the next shown tab takes its place.
///
/// Captions, pictures and pages, shown and enabled tabs are Qt's own.
class MainTabs : public QTabWidget {
    Q_OBJECT

public:
    explicit MainTabs(QWidget* parent = nullptr);

    int Tab() const { return currentIndex(); }
    void SetTab(int index);
    /// Tabs come and go at the end.
    void SetTabs(int count);

Q_SIGNALS:
    /// Another tab is the current one, by the user or by code.
    void Clicked();
    void RightClicked(QPoint globalPoint);

private:
    int NextShown(int index) const;

    bool m_filling = false;
};
