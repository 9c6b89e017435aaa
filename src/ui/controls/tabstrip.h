#pragma once

#include <QList>
#include <QTabBar>

class TabStrip;

/// One tab of a strip. Its object name is its key.
class StripTab : public QObject {
    Q_OBJECT

public:
    QString Caption() const;
    void SetCaption(const QString& caption);
    void SetToolTip(const QString& tip);
    bool Visible() const;
    void SetVisible(bool visible);

private:
    friend class TabStrip;
    explicit StripTab(TabStrip& strip);

    TabStrip& m_strip;
};

/// Tabs without pages. The window that contains the strip shows what belongs to the selected tab.
class TabStrip : public QTabBar {
    Q_OBJECT

public:
    explicit TabStrip(QWidget* parent = nullptr);

    const QList<StripTab*>& Tabs() const { return m_tabs; }
    /// Returns null when there is none.
    StripTab* Find(const QString& key) const;
    StripTab& Add(const QString& key, const QString& caption);
    void Remove(StripTab& tab);

    /// Returns null when the strip is empty.
    StripTab* Selected() const;
    void Select(StripTab& tab);

Q_SIGNALS:
    /// Emitted when another tab was selected, by the user or by code.
    void Clicked();
    void RightClicked();

private:
    friend class StripTab;
    int IndexOf(const StripTab& tab) const;

    QList<StripTab*> m_tabs;
    bool m_filling = false;
};
