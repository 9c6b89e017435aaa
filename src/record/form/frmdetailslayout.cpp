#include "db/currenterror.h"
#include "db/rows/navigation.h"
#include "db/users/rights.h"
#include "grid/boxes/mybox.h"
#include "grid/columns/columnstate.h"
#include "grid/dialogs/frmproperties.h"
#include "grid/table/mygrid.h"
#include "record/form/boxpage.h"
#include "record/form/frmdetails.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/looks/twips.h"
#include "ui/windows/formposition.h"
#include "ui/windows/screenroom.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QToolBar>

using namespace Qt::StringLiterals;

QStringList frmDetails::FieldsWithBoxes() const {
    QStringList fields;
    for (const GridColumn* column : m_grid->ColumnsInOrder()) {
        const QString field = column->DataField();
        const bool isShown =
            column->Visible() || m_layout.IsOn(u"ShowHiddenFields"_s) || IsHiddenByRule(*column);
        if (isShown && !field.isEmpty() && field != u"ID" && !IsColumnForbidden(*column) &&
            !IsReplicationField(field) &&
            (!IsCalcField(field) || m_layout.IsOn(u"ShowCalcFields"_s)))
            fields += field;
    }
    Recordset& rows = *m_grid->DataSource();
    for (int i = 0; i < rows.FieldCount(); ++i) {
        const QString field = rows.Fields(i).Name();
        if (rows.Fields(i).Type() == Ado::LongVarBinary && IsPictureField(field) &&
            !fields.contains(field))
            fields += field;
    }
    fields.removeIf([&](const QString& field) { return IsFieldHidden(DbTable(), field); });
    return fields;
}

void frmDetails::CreateFieldControls() {
    const QStringList captions = m_layout.TabCaptions();
    QList<QStringList> tabs(std::max<qsizetype>(captions.size(), 1));
    for (const QString& field : FieldsWithBoxes()) {
        if (const int tab = m_layout.TabOf(field); tab >= 0)
            tabs[tab] += field;
        else if (IsPictureField(field))
            tabs.last() += field;
    }
    tbsEdit->setTabBarAutoHide(captions.isEmpty());
    const BoxLayout looks = m_layout.Boxes();
    for (int tab = 0; tab < tabs.size(); ++tab) {
        m_pages += new BoxPage;
        tbsEdit->addTab(m_pages.last(), captions.value(tab).replace(u'&', u"&&"_s));
        std::ranges::stable_sort(
            tabs[tab], {}, [&](const QString& field) { return m_layout.PlaceInTab(tab, field); });
        for (const QString& field : tabs[tab]) {
            MyBox& box = m_pages.last()->AddBox();
            box.SetBoxLayout(looks);
            box.Init({.grid = m_grid,
                      .settings = &m_settings,
                      .field = field,
                      .form = this,
                      .onlyView = m_readOnly});
            box.show();
            m_record.AddBox(box);
            connect(&box, &MyBox::Changed, this, [this, &box] { BoxChanged(box); });
        }
    }
}

QLayout* frmDetails::MakeButtons() {
    auto* row = new QHBoxLayout;
    row->addWidget(tbrNav = Named<QToolBar>("tbrNav"), 1);
    tbrNav->setIconSize({16, 16});
    const auto add = [&](const char* name, const QString& caption, const QString& tip) {
        auto* button = Named<QPushButton>(name, caption);
        button->setToolTip(tip);
        row->addWidget(button);
        return button;
    };
    cmdOK = add("cmdOK", u"ОК"_s, u"Сохранить и закрыть"_s);
    cmdCancel = add("cmdCancel", u"Отмена"_s, u"Закрыть не сохраняя"_s);
    cmdApply = add("cmdApply", u"При&менить"_s, u"Сохранить не закрывая"_s);
    connect(cmdOK, &QPushButton::clicked, this, [this] {
        if (IsLoaded() && (!m_mayWrite || Save()))
            CloseUnasked();
    });
    connect(cmdCancel, &QPushButton::clicked, this, &frmDetails::CloseUnasked);
    connect(cmdApply, &QPushButton::clicked, this, [this] { std::ignore = Save(); });
    return row;
}

void frmDetails::FillToolbar() {
    const auto add = [&](const QString& key, const QString& tip, std::function<void()> run) {
        QAction* button = tbrNav->addAction(GetIcon(key), tip);
        button->setObjectName(key);
        connect(button, &QAction::triggered, this, std::move(run));
        return button;
    };
    if (!AddNewMode()) {
        add(u"MoveFirst"_s, u"Первая запись"_s, [this] { Move(RecordsetMoveFirst); });
        add(u"MovePrevious"_s, u"Предыдущая запись"_s, [this] { Move(RecordsetMovePrevious, -1); });
        add(u"MoveNext"_s, u"Следующая запись"_s, [this] { Move(RecordsetMoveNext, 1); });
        add(u"MoveLast"_s, u"Последняя запись"_s, [this] { Move(RecordsetMoveLast); });
        tbrNav->addSeparator();
    }
    add(u"Settings"_s, u"Настройки автоформы"_s, [this] {
        EditLayout();
    })->setEnabled(IsAdministrator());
    if (HasGridWindow(u"Triggers"_s))
        add(u"Triggers"_s, u"Триггеры"_s, [this] {
            if (m_host && m_grid)
                OpenGridWindow(u"Triggers"_s, {*m_host, *m_grid});
        })->setEnabled(IsAdministrator());
    if (!AddNewMode())
        add(u"History"_s, u"История изменений данной записи"_s, [this] {
            ShowHistory();
        })->setEnabled(IsAdministrator() && CDb::Instance().UpdatesHistoryOn());
}

void frmDetails::ApplyLayout() {
    const BoxLayout looks = m_layout.Boxes();
    for (MyBox* box : m_record.AllBoxes())
        box->SetBoxLayout(looks);
    for (BoxPage* page : m_pages)
        page->SetColumns(m_layout.Columns());
    cmdApply->setVisible(m_layout.IsOn(u"ShowApplyButton"_s));
    SetDefaultButton(m_layout.IsOn(u"OkByEnter"_s) ? cmdOK : nullptr);
    setWindowTitle(Caption());
}

void frmDetails::EditLayout() {
    const int columns = m_grid ? int(m_grid->ColumnsInOrder().size()) : 0;
    const std::optional<QString> text = frmProperties::FormOpen(
        this, {.formCaption = u"Настройки автоформы"_s,
               .tabCaption = u"Свойства"_s,
               .fullString = m_layout.ToText(),
               .defaultString = FormLayout::FromText({}, columns).ToText()});
    if (!text || text->isEmpty())
        return;
    m_layout = FormLayout::FromText(*text, columns);
    ApplyLayout();
    Arrange();
    if (!CDb::Instance().UpdateDbSetting(DbTable() + u".EditProperties"_s, *text))
        Messages::Installed().ShowMessage(u"Настройки автоформы не сохранены в базе данных."_s,
                                          Messages::Icon::Warning);
}

QSize frmDetails::Margins() const {
    return layout()->totalSizeHint() - m_pages.first()->sizeHint();
}

void frmDetails::Arrange() {
    const QSize margins = Margins();
    int needed = 0;
    for (BoxPage* page : m_pages)
        needed = std::max(needed, page->Arrange(height() - margins.height()).width());
    needed = std::min(needed + margins.width(), RoomOnScreen(*screen()).width());
    if (needed > width() && !isMaximized())
        resize(needed, height());
}

void frmDetails::Place() {
    SetFormMinSize(3000, 2200);
    const QSize room = RoomOnScreen(*screen()).size();
    const QSize margins = Margins();
    const int columns = int(std::ranges::count_if(m_grid->ColumnsInOrder(), &GridColumn::Visible));
    const QSize suggested = DefaultFormSize(columns, ToTwips(room.width())) / TwipsPerPixel;
    const auto sizeAt = [&](int pageHeight) {
        QSize content(0, 0);
        for (BoxPage* page : m_pages)
            content = content.expandedTo(page->Arrange(pageHeight));
        return content + margins;
    };
    // The window grows downwards until its columns fit the suggested width, and ends where its
    // boxes end. A layout that limits its columns has chosen the height itself.
    const int tallest = room.height() - margins.height();
    int pageHeight = m_layout.Columns().maxHeight > 0
                         ? tallest
                         : std::min(suggested.height() - margins.height(), tallest);
    while (pageHeight < tallest &&
           sizeAt(pageHeight).width() > std::min(suggested.width(), room.width()))
        pageHeight = std::min(pageHeight + 20, tallest);
    // A scaled screen rounds the size, and one pixel less would push a box into a column unseen.
    constexpr QSize spare(4, 4);
    const QSize size = ToTwips((sizeAt(pageHeight) + spare).boundedTo(room));
    LoadFormPosition(
        *this,
        {.key = PositionKey(), .defaultWidth = size.width(), .defaultHeight = size.height()});
    Arrange();
}

QString frmDetails::PositionKey() const {
    return u"frmDetails."_s + DbTable();
}

QString frmDetails::Caption() const {
    QString caption = m_layout.Value(AddNewMode() ? u"AddNewCaption"_s : u"EditCaption"_s);
    if (m_isSubTable && m_host && m_grid) {
        const QString table = QuoteValue(m_host->GetGridCaption(*m_grid), u'"');
        const bool isNarrow = ToTwips(width()) < 5600;
        if (caption == u"Добавление")
            caption += (isNarrow ? u" в подч. таблицу "_s : u" в подчиненную таблицу "_s) + table;
        else if (caption == u"Изменение")
            caption += (isNarrow ? u" в подч. таблице "_s : u" в подчиненной таблице "_s) + table;
    }
    const auto showsKey = [this] { return !IsFieldHidden(DbTable(), m_record.KeyField()); };
    if (Values::HasValue(Key()) && Quietly(false, showsKey))
        caption += u" (%1=%2)"_s.arg(m_record.KeyField(), Values::ToText(Key()));
    return m_mayWrite ? caption : caption + u" — только просмотр"_s;
}
