#include "ui/controls/statusbar.h"

#include "util/text/numbers.h"

#include <QPainter>
#include <QStyle>

using namespace Qt::StringLiterals;

namespace {
constexpr int gap = 4;
}

StatusPanel::StatusPanel(QWidget* parent) : QFrame(parent) {
    setContentsMargins(gap, 1, gap, 1);
    m_nextFrame.setSingleShot(true);
    m_nextFrame.callOnTimeout(this, &StatusPanel::ShowNextFrame);
}

void StatusPanel::SetText(const QString& text, const QIcon& picture) {
    if (text == m_text && picture.cacheKey() == m_picture.cacheKey())
        return;
    m_text = text;
    m_picture = picture;
    m_frames.clear();
    m_nextFrame.stop();
    setAccessibleName(text);
    updateGeometry();
    update();
}

void StatusPanel::ShowNotice(const QString& text, double seconds, const QIcon& picture) {
    if (text != m_text) {
        SetText(text, picture);
        // Even a long text is complete after a second and a half.
        QList<Frame> typing;
        for (qsizetype length = 2; length < text.size() && typing.size() < 150; length += 2)
            typing += {length, 10};
        Play(typing);
    }
    // The same text may be shown again before its time is over.
    const int number = ++m_notices;
    QTimer::singleShot(int(seconds * 1000), this, [this, text, number] {
        if (m_text == text && m_notices == number)
            SetText(u"Готово"_s);
    });
}

void StatusPanel::Blink() {
    const Frame whole{m_text.size(), 100};
    const Frame blank{0, 100};
    Play({whole, blank, whole, blank});
}

void StatusPanel::Play(const QList<Frame>& frames) {
    m_frames += frames;
    if (!m_frames.isEmpty() && !m_nextFrame.isActive())
        m_nextFrame.start(m_frames.first().milliseconds);
}

void StatusPanel::ShowNextFrame() {
    m_frames.removeFirst();
    Play({});
    update();
}

int StatusPanel::PictureWidth() const {
    return m_picture.isNull() ? 0 : style()->pixelMetric(QStyle::PM_SmallIconSize) + gap;
}

QSize StatusPanel::sizeHint() const {
    const int height =
        std::max(fontMetrics().height(), style()->pixelMetric(QStyle::PM_SmallIconSize));
    return QSize(PictureWidth() + fontMetrics().horizontalAdvance(m_text) + 1, height)
        .grownBy(contentsMargins());
}

QSize StatusPanel::minimumSizeHint() const {
    return {PictureWidth() + fontMetrics().averageCharWidth() * 4, sizeHint().height()};
}

void StatusPanel::paintEvent(QPaintEvent* event) {
    QFrame::paintEvent(event);
    QPainter painter(this);
    QRect area = contentsRect();
    if (!m_picture.isNull())
        m_picture.paint(&painter, area, Qt::AlignLeft | Qt::AlignVCenter);
    area.setLeft(area.left() + PictureWidth());
    const QString drawn = m_frames.isEmpty() ? m_text : m_text.left(m_frames.first().length);
    style()->drawItemText(&painter, area, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(),
                          fontMetrics().elidedText(drawn, Qt::ElideRight, area.width()),
                          foregroundRole());
}

StatusPanel& StatusBar::AddPanel(const QString& key, const QString& tip) {
    auto* panel = new StatusPanel;
    panel->setObjectName(key);
    panel->setToolTip(tip);
    // Keeps the original tip while `setToolTip` shows another one for a while.
    panel->setWhatsThis(tip);
    if (m_panels.isEmpty())
        panel->setMinimumWidth(panel->fontMetrics().averageCharWidth() * 30);
    addWidget(panel, m_panels.isEmpty() ? 1 : 0);
    m_panels += panel;
    return *panel;
}

void SetVisibilityFromText(const StatusBar& bar, const QString& flags) {
    const QStringList shown = flags.split(u' ');
    const QList<StatusPanel*>& panels = bar.Panels();
    for (qsizetype index = 0; index < panels.size(); ++index)
        panels[index]->setVisible(shown.size() < panels.size() || TextToBoolean(shown[index]));
}
