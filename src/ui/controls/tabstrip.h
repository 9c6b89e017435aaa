#pragma once

#include <QList>
#include <QTabBar>

class TabStrip;

/// One tab of a strip. Its name is its key.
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

/// Tabs without pages: who owns the strip shows what belongs to the selected one.
class TabStrip : public QTabBar {
    Q_OBJECT

public:
    explicit TabStrip(QWidget* parent = nullptr);

    const QList<StripTab*>& Tabs() const { return m_tabs; }
    /// Nothing when there is none.
    StripTab* Find(const QString& key) const;
    StripTab& Add(const QString& key, const QString& caption);
    void Remove(StripTab& tab);

    /// Nothing in an empty strip.
    StripTab* Selected() const;
    void Select(StripTab& tab);

Q_SIGNALS:
    /// Another tab is selected, by the user or by code.
    void Clicked();
    void RightClicked();

private:
    friend class StripTab;
    int IndexOf(const StripTab& tab) const;

    QList<StripTab*> m_tabs;
    bool m_filling = false;
};
