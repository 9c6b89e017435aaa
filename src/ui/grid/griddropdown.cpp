/*
 * Shows a second grid in a popup as the list of a cell, and searches and moves in it while the
 * cell keeps the keyboard focus. Searches and moves act on the list's recordset, and the list's
 * grid follows it. The row marquee tells whether a row appears as current: `Unmark` removes it,
 * and `Find` and `MoveBy` bring it back. Events go to the host of the inner grid.
 */
#include "ui/grid/griddropdown.h"

#include "ui/grid/gridparts.h"
#include "util/text/listedtexts.h"
#include "util/values/value.h"

#include <QRegularExpression>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Shows no row as the current one.
constexpr auto unmarked = GridControl::MarqueeStyle(0);

}  // namespace

// The popup is the parent of the list, so `m_list` is deleted with it and must not be deleted
// separately.
GridDropDown::GridDropDown(QObject* parent) : QObject(parent), m_list(new GridControl(&m_popup)) {
    m_popup.setWindowFlag(Qt::Popup);
    auto* layout = new QVBoxLayout(&m_popup);
    layout->setContentsMargins({});
    layout->addWidget(m_list);
    // The usual frame is as pale as the grid lines behind the list.
    m_list->setFrameStyle(QFrame::Box | QFrame::Plain);
    m_list->SetAllowUpdate(false);
    m_list->SetRecordSelectors(false);
    m_list->SetMarqueeStyle(GridControl::RowMarquee);
    // The cell keeps the keyboard focus.
    m_list->d->view.setFocusPolicy(Qt::NoFocus);
    // `clicked` is tested at the time of the click, so it can be set or emptied after
    // construction.
    m_list->d->rowClicked = [this] {
        if (clicked)
            clicked();
    };
}

GridDropDown::~GridDropDown() = default;

QString GridDropDown::DataField() const {
    if (!m_dataField.isEmpty())
        return m_dataField;
    const QList<GridColumn*> columns = m_list->ColumnsInOrder();
    const auto shown = std::ranges::find_if(columns, &GridColumn::Visible);
    return shown == columns.end() ? QString() : (*shown)->DataField();
}

// With neither field set, value and text both come from the first visible column.
QString GridDropDown::ListField() const {
    return m_listField.isEmpty() ? DataField() : m_listField;
}

QVariant GridDropDown::Value() const {
    const GridColumn* column = m_list->FindColumn(DataField());
    return column ? column->Value() : QVariant();
}

QString GridDropDown::Text() const {
    const GridColumn* column = m_list->FindColumn(ListField());
    return column ? column->Text() : QString();
}

QStringList GridDropDown::SearchedFields() const {
    return m_captionField.isEmpty() ? QStringList{ListField()}
                                    : QStringList{ListField(), m_captionField};
}

QString GridDropDown::ConditionFor(const QString& field, const QString& text,
                                   bool beginning) const {
    static const QRegularExpression special(u"([\\[%_])"_s);
    QString pattern = text;
    // One pass puts each special sign in brackets, so the added brackets are not escaped again;
    // then quotes are doubled. The text 5% o'clock becomes 5[%] o''clock.
    pattern.replace(special, u"[\\1]"_s).replace(u'\'', u"''"_s);
    // The closing "%" is added after the escaping, so it stays a wildcard.
    if (beginning)
        pattern = WithEitherYo(pattern) + u'%';
    return u"[%1] LIKE '%2'"_s.arg(field, pattern);
}

// The second field is searched only if the first has no match, each time from the first row. When
// nothing matches, the recordset is left at its end and the result is false.
bool GridDropDown::Find(const QString& text, bool beginning) {
    const std::shared_ptr<Recordset> rows = DataSource();
    if (!rows || rows->GetState() != Recordset::IsOpen)
        return false;
    m_list->SetMarqueeStyle(GridControl::RowMarquee);
    try {
        for (const QString& field : SearchedFields()) {
            rows->Find(ConditionFor(field, text, beginning), Recordset::Direction::Forward,
                       Recordset::From::First);
            if (!rows->Eof())
                break;
        }
    } catch (const DbError&) {
        return false;
    }
    ShowFromCurrent();
    return !rows->Eof();
}

/// Whoever looks for one of several records sees those that follow the first, too.
void GridDropDown::ShowFromCurrent() {
    GridView& view = m_list->d->view;
    view.scrollTo(view.currentIndex(), QAbstractItemView::PositionAtTop);
}

QStringList GridDropDown::TextsBeginning(const QString& text) const {
    const std::shared_ptr<Recordset> rows = DataSource();
    QStringList texts;
    if (!rows || rows->GetState() != Recordset::IsOpen || rows->FieldIndex(ListField()) < 0)
        return texts;
    // The filter and the moves below act on a clone, so the list keeps its rows and its current
    // row. The sort is set on it so that the texts come in the order of the list.
    const std::unique_ptr<Recordset> found = rows->Clone();
    found->SetSort(rows->Sort());
    for (const QString& field : SearchedFields()) {
        found->SetFilter(ConditionFor(field, text, true));
        // Relies on `SetFilter` leaving the clone on the first match. Texts come from the field
        // that matched, so they can be captions, but the two fields are never mixed.
        for (; !found->Eof(); found->MoveNext())
            texts += Values::ToText(found->Fields(field).Value());
        if (!texts.isEmpty())
            break;
    }
    return texts;
}

void GridDropDown::Unmark() {
    m_list->SetMarqueeStyle(unmarked);
}

void GridDropDown::MoveBy(int lines) {
    m_list->SetMarqueeStyle(GridControl::RowMarquee);
    const std::shared_ptr<Recordset> rows = DataSource();
    if (rows && rows->RecordCount() > 0) {
        // Positions count from 1, and a negative one, for no current row, is taken as 0, so one
        // line down gives the first row. From row 9 of 10, five lines down give 14, which is
        // limited to 10.
        rows->SetAbsolutePosition(std::clamp<qint64>(
            std::max<qint64>(rows->AbsolutePosition(), 0) + lines, 1, rows->RecordCount()));
    }
}

bool GridDropDown::HasChoice() const {
    return Values::HasValue(Bookmark());
}

// The host is told first because its handler may change the rows or the current one; scrolling
// then starts from the result.
void GridDropDown::TellShown() {
    m_list->d->Tell([this](GridEvents& events) { events.ListShown(*this); });
    ShowFromCurrent();
}

void GridDropDown::TellChosen(GridColumn& cell) {
    m_list->d->Tell([&](GridEvents& events) { events.RowChosen(*this, cell); });
}
