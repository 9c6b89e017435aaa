#include "ui/controls/maintabs.h"

#include "ui/windows/loadedwindows.h"

#include <QScopedValueRollback>
#include <QTabBar>

#include <algorithm>

MainTabs::MainTabs(QWidget* parent) : QTabWidget(parent) {
    setUsesScrollButtons(true);
    setElideMode(Qt::ElideNone);
    setDocumentMode(true);
    tabBar()->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(tabBar(), &QWidget::customContextMenuRequested, this,
            [this](QPoint point) { Q_EMIT RightClicked(tabBar()->mapToGlobal(point)); });
    connect(this, &QTabWidget::currentChanged, this, [this] {
        if (!m_filling && currentIndex() >= 0)
            Q_EMIT Clicked();
    });
}

int MainTabs::NextShown(int index) const {
    for (int step = 0; step < count(); ++step) {
        if (const int next = (index + step) % count(); isTabVisible(next))
            return next;
    }
    return -1;
}

void MainTabs::SetTab(int index) {
    if (index < 0 || index >= count())
        return;
    if (const int shown = NextShown(index); shown >= 0)
        setCurrentIndex(shown);
}

void MainTabs::SetTabs(int count) {
    while (this->count() < count) {
        const QScopedValueRollback filling(m_filling, true);
        addTab(new QWidget, {});
    }
    while (this->count() > std::max(count, 0)) {
        QWidget* page = widget(this->count() - 1);
        removeTab(this->count() - 1);
        // Without a parent, the controls on the page can no longer be found by name.
        page->setParent(nullptr);
        DestroyWhenIdle(page);
    }
}
