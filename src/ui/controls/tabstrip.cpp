#include "ui/controls/tabstrip.h"

#include "ui/windows/loadedwindows.h"

#include <QScopedValueRollback>

StripTab::StripTab(TabStrip& strip) : QObject(&strip), m_strip(strip) {}

QString StripTab::Caption() const {
    return m_strip.tabText(m_strip.IndexOf(*this));
}

void StripTab::SetCaption(const QString& caption) {
    m_strip.setTabText(m_strip.IndexOf(*this), caption);
}

void StripTab::SetToolTip(const QString& tip) {
    m_strip.setTabToolTip(m_strip.IndexOf(*this), tip);
}

bool StripTab::Visible() const {
    return m_strip.isTabVisible(m_strip.IndexOf(*this));
}

void StripTab::SetVisible(bool visible) {
    m_strip.setTabVisible(m_strip.IndexOf(*this), visible);
}

TabStrip::TabStrip(QWidget* parent) : QTabBar(parent) {
    setExpanding(false);
    setUsesScrollButtons(true);
    setElideMode(Qt::ElideNone);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QWidget::customContextMenuRequested, this, &TabStrip::RightClicked);
    connect(this, &QTabBar::currentChanged, this, [this] {
        if (!m_filling && Selected())
            Q_EMIT Clicked();
    });
}

int TabStrip::IndexOf(const StripTab& tab) const {
    return int(m_tabs.indexOf(&tab));
}

StripTab* TabStrip::Find(const QString& key) const {
    for (StripTab* tab : m_tabs) {
        if (tab->objectName() == key)
            return tab;
    }
    return nullptr;
}

StripTab& TabStrip::Add(const QString& key, const QString& caption) {
    auto* tab = new StripTab(*this);
    tab->setObjectName(key);
    m_tabs += tab;
    const QScopedValueRollback filling(m_filling, true);
    addTab(caption);
    // While the window is hidden, Qt does not inform the layout.
    updateGeometry();
    return *tab;
}

void TabStrip::Remove(StripTab& tab) {
    const int index = IndexOf(tab);
    m_tabs.removeAt(index);
    removeTab(index);
    DestroyWhenIdle(&tab);
}

StripTab* TabStrip::Selected() const {
    return m_tabs.value(currentIndex());
}

void TabStrip::Select(StripTab& tab) {
    setCurrentIndex(IndexOf(tab));
}
