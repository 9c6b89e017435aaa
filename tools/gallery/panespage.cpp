/*
 * Builds a gallery page with explanatory text above a draggable bar and a tabbed list of names
 * below it. The page widget has no layout of its own: it places both panes from the bar's
 * position, on a resize and when the bar is released. The tabs are filled once from a grouping
 * query, while each click runs a new query for the chosen town, so the connection must outlive the
 * page.
 */
#include "data/connection.h"
#include "data/recordset.h"
#include "gallery.h"
#include "ui/controls/find.h"
#include "ui/controls/splitterbar.h"
#include "ui/controls/tabstrip.h"
#include "ui/looks/twips.h"

#include <QLabel>
#include <QResizeEvent>
#include <QTextBrowser>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// Two panes that the user parts with a bar, as a table and what lies under it.
class Panes : public QWidget {
public:
    Panes(QWidget* upper, QWidget* lower)
        : m_upper(upper),
          m_lower(lower),
          m_bar(new SplitterBar(
              Qt::Vertical,
              [this] {
                  // The limits are in twips but height() is in pixels, hence the conversion. The
                  // height is read at the moment of the call, so the limits follow a resized page.
                  return SplitterBar::Limits{1000, ToTwips(height()) - 1000};
              },
              this)) {
        // Parenting also hands over ownership: both widgets are deleted together with this one.
        m_upper->setParent(this);
        m_lower->setParent(this);
        connect(m_bar, &SplitterBar::Released, this, &Panes::Arrange);
    }

protected:
    void resizeEvent(QResizeEvent* event) override {
        // The first resize has no valid old size, so the bar starts in the middle. Later ones keep
        // its y, and the lower pane alone takes up the change in height.
        m_bar->setGeometry(0, event->oldSize().isValid() ? m_bar->y() : height() / 2, width(),
                           m_bar->height());
        Arrange();
    }

private:
    void Arrange() {
        // With a bar 6 pixels high at y 200 in a page of 500, the lower pane gets y 206 and height
        // 294.
        const int below = m_bar->y() + m_bar->height();
        m_upper->setGeometry(0, 0, width(), m_bar->y());
        m_lower->setGeometry(0, below, width(), height() - below);
    }

    QWidget* m_upper;
    QWidget* m_lower;
    SplitterBar* m_bar;
};

QString TextOf(Connection& database, const QString& town) {
    Recordset rows;
    // DISTINCT folds equal names, so the list can be shorter than the count on the tab, which
    // counts rows.
    rows.Open(u"SELECT DISTINCT FIO FROM tblMain WHERE City = '%1' ORDER BY FIO"_s.arg(town),
              database);
    QStringList lines;
    for (; !rows.Eof(); rows.MoveNext())
        lines += rows.Fields(0).Value().toString();
    return lines.join(u'\n');
}

QWidget* MakeTabs(Connection& database) {
    auto* pane = new QWidget;
    auto* strip = Named<TabStrip>("tbsSub");
    auto* text = new QTextBrowser;
    auto* layout = new QVBoxLayout(pane);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(strip);
    layout->addWidget(text, 1);

    Recordset rows;
    rows.Open(u"SELECT City, COUNT(*) FROM tblMain GROUP BY City ORDER BY City"_s, database);
    for (; !rows.Eof(); rows.MoveNext()) {
        const QString town = rows.Fields(0).Value().toString();
        strip->Add(town, u"%1 (%2)"_s.arg(town, rows.Fields(1).Value().toString()))
            .SetToolTip(u"Пациенты из города "_s + town);
    }
    // The widget pointers are captured by value, as these locals end with the function. The town
    // comes from the tab's object name because the caption also holds the count.
    const auto show = [=, &database] {
        text->setPlainText(TextOf(database, strip->Selected()->objectName()));
    };
    QObject::connect(strip, &TabStrip::Clicked, show);
    // No click has happened yet, so the first list is filled by a direct call.
    show();
    return pane;
}

}  // namespace

QWidget* MakePanesPage(Connection& database) {
    auto* explanation = new QLabel(
        u"Полосу под этим текстом можно перетащить левой кнопкой мыши: панели меняются, когда "
        u"кнопка отпущена. Вкладки внизу показывают пациентов каждого города."_s);
    explanation->setWordWrap(true);
    explanation->setAlignment(Qt::AlignTop);
    explanation->setMargin(8);
    return new Panes(explanation, MakeTabs(database));
}
