/*
 * Shows the chosen fields of the current row in a scrolling column of read-only boxes. SetFields
 * only stores the names; the boxes are made by ShowRecord through Build, when the grid's columns
 * can be looked up. Build runs for each record but adds only what is missing, so a field whose
 * column appears later gets its box then, below the others.
 */
#include "grid/panes/rightpanel.h"

#include "db/users/rights.h"
#include "grid/boxes/mybox.h"
#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"
#include "ui/menus/menuarray.h"

#include <QContextMenuEvent>
#include <QMetaMethod>
#include <QScrollArea>
#include <QTextEdit>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

RightPanel::RightPanel(const OpenTable& table, GridControl& rows, QWidget* parent)
    : QWidget(parent), m_table(table), m_rows(rows), m_places(new QVBoxLayout) {
    auto* content = new QWidget;
    content->setLayout(m_places);
    m_places->setContentsMargins(8, 8, 8, 8);
    m_places->setSpacing(8);
    // The stretch must stay the last item, since it pushes the boxes to the top. Build relies on
    // this.
    m_places->addStretch(1);
    auto* scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll->setWidget(content);
    scroll->setBackgroundRole(QPalette::Base);
    content->setBackgroundRole(QPalette::Base);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(scroll);
}

QString RightPanel::Fields() const {
    return m_fields.join(u';');
}

void RightPanel::SetFields(const QString& fields) {
    // Clear empties m_fields too, so it must run before the new names are stored. Empty parts are
    // dropped: "A;;B" is kept as "A" and "B".
    Clear();
    m_fields = fields.split(u';', Qt::SkipEmptyParts);
}

void RightPanel::Clear() {
    qDeleteAll(m_boxes);
    m_boxes.clear();
    m_fields.clear();
}

void RightPanel::Build() {
    const TableIdentity& table = m_table.identity;
    for (const QString& field : m_fields) {
        // The test of m_boxes also skips a name that was listed twice.
        const GridColumn* column = FindFieldColumn(m_rows, field);
        if (!column || m_boxes.contains(field) || IsFieldHidden(table.name, field))
            continue;
        auto* box = new MyBox;
        box->SetBoxLayout({.belowLabel = 15, .labelsWrapText = true});
        box->Init(
            {.grid = &m_rows, .settings = &m_table.settings, .field = field, .onlyView = true});
        // The texts of a full panel leave no other place to click on.
        for (QTextEdit* text : box->findChildren<QTextEdit*>()) {
            // A text field would otherwise open its own menu, and the set-up item would be missing
            // from it.
            text->setContextMenuPolicy(Qt::CustomContextMenu);
            connect(text, &QWidget::customContextMenuRequested, this, [this, text](QPoint place) {
                ShowMenu(*text->createStandardContextMenu(), text->mapToGlobal(place));
            });
        }
        // Inserts before the stretch: with two boxes the count is 3, so the new one goes to index
        // 2, and the stretch moves to 3.
        m_places->insertWidget(m_places->count() - 1, box);
        m_boxes.insert(field, box);
    }
}

void RightPanel::ShowRecord() {
    Build();
    for (const auto& [field, box] : m_boxes.asKeyValueRange()) {
        // The column is looked up again because it may have gone since the box was made; the box
        // is then emptied.
        const GridColumn* column = FindFieldColumn(m_rows, field);
        box->Load(column ? column->Value() : QVariant());
    }
}

void RightPanel::contextMenuEvent(QContextMenuEvent* event) {
    ShowMenu(*new QMenu(this), event->globalPos());
}

void RightPanel::ShowMenu(QMenu& menu, QPoint place) {
    menu.setAttribute(Qt::WA_DeleteOnClose);
    if (isSignalConnected(QMetaMethod::fromSignal(&RightPanel::SetupWanted))) {
        AddMenuArrayItem(menu, {.caption = u"-"_s});
        connect(AddMenuArrayItem(menu, {.caption = u"Настройка панели..."_s}), &QAction::triggered,
                this, &RightPanel::SetupWanted);
    }
    // A menu that never opens never closes either, so WA_DeleteOnClose wouldn't delete it.
    if (menu.isEmpty())
        menu.deleteLater();
    else
        menu.popup(place);
}
