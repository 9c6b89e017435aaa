#include "grid/panes/rightpanel.h"

#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/columns/columnlookup.h"
#include "ui/grid/celltext.h"
#include "ui/grid/gridcontrol.h"
#include "ui/menus/menuarray.h"

#include <QCheckBox>
#include <QContextMenuEvent>
#include <QLabel>
#include <QMetaMethod>
#include <QRegularExpression>
#include <QScrollArea>
#include <QTextEdit>
#include <QVBoxLayout>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// A text to be read, as high as it is long.
class ValueText : public QTextEdit {
public:
    ValueText() {
        setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        setFrameShape(QFrame::NoFrame);
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        document()->setDocumentMargin(0);
        QSizePolicy asLong(QSizePolicy::Ignored, QSizePolicy::Preferred);
        asLong.setHeightForWidth(true);
        setSizePolicy(asLong);
        connect(this, &QTextEdit::textChanged, this, &QWidget::updateGeometry);
    }

    void SetValue(const QString& text) {
        // Qt looks for the end of a word anew on every line, which takes minutes in a huge one.
        static const QRegularExpression hugeWord(u"(?<!\\S)\\S{1000}"_s);
        clear();
        m_heights.clear();
        setWordWrapMode(text.contains(hugeWord) ? QTextOption::WrapAnywhere
                                                : QTextOption::WrapAtWordBoundaryOrAnywhere);
        setPlainText(text);
    }

    int heightForWidth(int width) const override {
        if (m_heights.contains(width))
            return m_heights[width];
        QTextDocument& text = *document();
        const double shownWidth = text.textWidth();
        text.setTextWidth(width);
        const int height = int(std::ceil(text.size().height()));
        text.setTextWidth(shownWidth);
        return m_heights[width] = height;
    }
    QSize minimumSizeHint() const override { return {0, 0}; }

private:
    /// By width. Layouts ask many times, and a long text takes long to measure.
    mutable QHash<int, int> m_heights;
};

}  // namespace

/// One field: its caption above its value, or beside its tick.
class ShownField : public QWidget {
public:
    ShownField(const GridColumn& column, bool isSecret) : m_isSecret(isSecret) {
        const bool hasTick = column.Items().GetPresentation() == ValueItems::CheckBox && !isSecret;
        auto* heading = new QLabel(column.Caption());
        heading->setTextFormat(Qt::PlainText);
        heading->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        heading->setWordWrap(true);
        auto* parts =
            new QBoxLayout(hasTick ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
        parts->setContentsMargins({});
        if (hasTick) {
            m_tick = new QCheckBox;
            m_tick->setFocusPolicy(Qt::NoFocus);
            m_tick->setAttribute(Qt::WA_TransparentForMouseEvents);
            parts->setSpacing(4);
            parts->addWidget(m_tick, 0, Qt::AlignTop);
            parts->addWidget(heading, 1);
        } else {
            heading->setForegroundRole(QPalette::PlaceholderText);
            m_text = new ValueText;
            if (isSecret)
                m_text->SetValue(u"*****"_s);
            parts->setSpacing(1);
            parts->addWidget(heading);
            parts->addWidget(m_text);
        }
    }

    /// Nothing: its field is gone.
    void Show(const GridColumn* column) {
        const QVariant value = column ? column->Value() : QVariant();
        if (m_tick)
            m_tick->setChecked(IsTicked(value));
        else if (!m_isSecret)
            m_text->SetValue(column ? ShownText(*column, value) : QString());
    }

private:
    bool m_isSecret;
    ValueText* m_text = nullptr;
    QCheckBox* m_tick = nullptr;
};

namespace {

/// As the grid masks it. Passwords are masked whatever is set.
bool IsSecret(const GridColumn& column) {
    Recordset& rows = *column.Grid().DataSource();
    const int field = rows.FieldIndex(column.DataField());
    return column.NumberFormat() == u"FormatText Event" ||
           (field >= 0 && IsPasswordField(rows.Fields(field)));
}

}  // namespace

RightPanel::RightPanel(const OpenTable& table, GridControl& rows, QWidget* parent)
    : QWidget(parent), m_table(table), m_rows(rows), m_places(new QVBoxLayout) {
    auto* content = new QWidget;
    content->setLayout(m_places);
    m_places->setContentsMargins(8, 8, 8, 8);
    m_places->setSpacing(8);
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
        const GridColumn* column = FindFieldColumn(m_rows, field);
        if (!column || m_boxes.contains(field) || IsFieldHidden(table.name, field))
            continue;
        auto* box = new ShownField(*column, IsSecret(*column));
        box->setObjectName(u"mbx"_s + field);
        m_places->insertWidget(m_places->count() - 1, box);
        m_boxes.insert(field, box);
    }
}

void RightPanel::ShowRecord() {
    Build();
    for (const auto& [field, box] : m_boxes.asKeyValueRange())
        box->Show(FindFieldColumn(m_rows, field));
}

void RightPanel::contextMenuEvent(QContextMenuEvent* event) {
    if (!isSignalConnected(QMetaMethod::fromSignal(&RightPanel::SetupWanted)))
        return QWidget::contextMenuEvent(event);
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    connect(AddMenuArrayItem(*menu, {.caption = u"Настройка панели..."_s}), &QAction::triggered,
            this, &RightPanel::SetupWanted);
    menu->popup(event->globalPos());
}
