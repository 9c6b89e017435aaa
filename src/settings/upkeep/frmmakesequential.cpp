#include "settings/upkeep/frmmakesequential.h"

#include "db/cdb.h"
#include "db/schema/design/finding.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/fields.h"
#include "grid/dialogs/listeditor.h"
#include "ui/controls/find.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString renumberingTip =
    u"Если в таблице какие-то записи были удалены, то значения ключевого поля \"ID\" уже не "
    u"являются строго последовательными - в них присутствуют пропуски-дырки. Данная "
    u"функциональность и предназначена для удаления таких пропусков. После первого пропуска все "
    u"значения ID для всех последующих записей будут изменены (уменьшены). История изменений "
    u"записей, если ведется, учтена не будет. Рекомендуется ее очистить."_s;

enum LinkColumn { TurnOnColumn, TableColumn, FieldColumn };

QList<ListColumn> LinkColumns() {
    return {{u"TurnOn"_s, u"Включить"_s, 1150, ListColumn::Check},
            {u"Table"_s, u"Таблица"_s, 3000},
            {u"Field"_s, u"Поле"_s, 2700},
            {u"RelationType"_s, u"Тип связи"_s, 1900}};
}

QString SuccessText(const StoredField& key, bool withLinks, const RenumberedKeys& result) {
    QString text =
        u"Операция по замене значений ключевого поля \"%1\" таблицы \"%2\"%3 успешно завершена."_s
            .arg(key.field, key.table, withLinks ? u", а также подчиненных таблиц"_s : QString());
    if (result.orphans > 0)
        text +=
            u"\n\nНайдено ссылок на ранее удаленные записи: %1. Чтобы они не указывали на чужие "
            u"записи, их значения сделаны отрицательными."_s.arg(result.orphans);
    return text;
}

}  // namespace

void frmMakeSequential::FormOpen(const QString& table, const QString& field) {
    try {
        const StoredField key = GetStoredField(table, field);
        if (!MayMakeSequential(key))
            return;
        CloseFormByName(u"frmMakeSequential"_s);
        (new frmMakeSequential(key, FindKeyLinks(key)))->Open();
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"frmMakeSequential.FormOpen"_s, error);
    }
}

frmMakeSequential::frmMakeSequential(const StoredField& key,
                                     const std::vector<SubTableLinkRecord>& links)
    : AppWindow(FindWindow(u"frmMain"_s)),
      m_key(key),
      grdSubTables(new ListEditor("grdSubTables", u"Связанные таблицы"_s, LinkColumns())) {
    setWindowTitle(u"Сделать все значения поля \"ID\" последовательными"_s);
    auto* explanation = Named<QLabel>("txtTip", renumberingTip);
    explanation->setWordWrap(true);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(explanation);
    rows->addWidget(MakeMainBox(), 1);
    rows->addWidget(MakeButtons());
    FillSubTablesList(links);
    SetFormMinSize(7280, 4740);
    LoadFormPosition(*this, {.defaultWidth = 10200, .defaultHeight = 6300});
    grdSubTables->setFocus();
}

QWidget* frmMakeSequential::MakeMainBox() {
    auto* field = Named<QLabel>("staTableAndField", m_key.table + u'.' + m_key.field);
    field->setTextFormat(Qt::PlainText);
    field->setFrameShape(QFrame::StyledPanel);
    field->setMargin(2);
    auto* box = Named<QGroupBox>("picMain");
    auto* rows = new QVBoxLayout(box);
    rows->addWidget(Named<QLabel>("lblField", u"1. Изменить значения в поле:"_s));
    rows->addWidget(field);
    rows->addWidget(Named<QLabel>(
        "lblSubtables",
        u"2. Изменить также все значения полей внешнего ключа в подчиненных таблицах:"_s));
    rows->addWidget(grdSubTables, 1);
    return box;
}

QWidget* frmMakeSequential::MakeButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    buttons.ok->setText(u"Старт"_s);
    connect(buttons.ok, &QPushButton::clicked, this, &frmMakeSequential::Run);
    return buttons.box;
}

void frmMakeSequential::FillSubTablesList(const std::vector<SubTableLinkRecord>& links) {
    TextRows rows;
    for (const SubTableLinkRecord& link : links) {
        const QStringView relation =
            link.IsManyToMany() ? SubTableDefinition::manyToMany : SubTableDefinition::oneToMany;
        rows +=
            TextRow{u"1"_s, NamedItem(CDb::Instance().GetTableCaption(link.table), link.table),
                    NamedItem(CaptionOf(link.table, link.field), link.field), relation.toString()};
    }
    grdSubTables->Grid().SetAllowAddNew(false);
    grdSubTables->Grid().SetAllowDelete(false);
    grdSubTables->SetRows(rows);
    for (const ListColumn& column : LinkColumns())
        grdSubTables->Column(column.field).SetLocked(column.kind != ListColumn::Check);
}

std::vector<SubTableLinkRecord> frmMakeSequential::TickedLinks() const {
    std::vector<SubTableLinkRecord> links;
    for (const TextRow& row : grdSubTables->Rows())
        if (row[TurnOnColumn] == u"1")
            links.push_back({NameInItem(row[TableColumn]), NameInItem(row[FieldColumn])});
    return links;
}

/// An open record form would save its record under a key that is another's by then.
bool frmMakeSequential::CloseOtherWindows() {
    const QStringList staying = {u"frmMain"_s, Name()};
    UnloadFormsExcept(staying);
    return std::ranges::all_of(
        LoadedWindows(), [&](const AppWindow* window) { return staying.contains(window->Name()); });
}

void frmMakeSequential::Run() {
    try {
        if (!grdSubTables->Commit() || !MayMakeSequential(m_key) || !CloseOtherWindows())
            return;
        const std::vector<SubTableLinkRecord> links = TickedLinks();
        setEnabled(false);
        repaint();
        const RenumberedKeys result = MakeSequential(m_key, links);
        Unload();
        Messages::Installed().ShowMessage(SuccessText(m_key, !links.empty(), result),
                                          Messages::Icon::Information);
    } catch (const DbError& error) {
        setEnabled(true);
        ReportDesignError(u"frmMakeSequential.cmdOK_Click"_s, error);
    }
}

void frmMakeSequential::Unloading() {
    SaveFormPosition(*this);
}

GridWindow MakeSequentialWindow() {
    return {u"MakeSequential"_s, [](const GridWindowCall& call) {
                frmMakeSequential::FormOpen(
                    call.linkTable.isEmpty() ? call.grid.Table().name : call.linkTable, call.field);
            }};
}
