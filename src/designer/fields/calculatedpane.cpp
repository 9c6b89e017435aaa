/*
 * Builds the pane for a field that is either computed by a formula or shown from another table
 * through a join. The constructor creates the controls, fills them from a `FieldDesign` by `Show`
 * and connects their signals last. From then on one choice leads to the next: the other table
 * decides which fields are offered, and the chosen field makes `ProposeJoin` fill in the keys.
 * `StoreIn` copies the state of the controls into the caller's field.
 */
#include "designer/fields/calculatedpane.h"

#include "db/records/foreignkeys.h"
#include "db/rows/choicelists.h"
#include "db/schema/linkfields.h"
#include "db/schema/views.h"
#include "db/tables/keyfield.h"
#include "designer/fields/fieldtips.h"
#include "designer/fields/proposednames.h"
#include "ui/boxes/inputbox.h"
#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/controls/memobox.h"
#include "ui/controls/namebox.h"
#include "ui/forms/dialogparts.h"
#include "util/text/listedtexts.h"
#include "util/text/quote.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;
using Kind = FieldDesign::Kind;

namespace {

// Gives an empty list for a name that isn't a table. Pictures are asked for only where a field is
// to be shown, since the boxes for keys have no use for them.
QStringList FieldItems(const QString& table, bool withPictures) {
    if (!TableExists(table))
        return {};
    return GetTableFieldsByKind(
        table,
        {.text = true, .numeric = true, .boolean = true, .date = true, .picture = withPictures},
        TableItem::CaptionAndName);
}

/// Returns what other tables call their foreign key to a table: "PatientID" for "tblMain".
QString KeyNameElsewhere(const QString& otherTable, const QString& table) {
    // Takes the first key that ends in "ID", but passes over "MainID", keys of tables with an
    // underscore in their name, and names that `table` already has, which would clash. If a table
    // tblVisits refers to tblMain by PatientID, the answer is "PatientID".
    for (const ForeignKey& key : ForeignKeysTo(GetBaseTable(otherTable)))
        if (key.field.endsWith(u"ID") && key.field != u"MainID" && !key.table.contains(u'_') &&
            !FieldExistsInTable(table, key.field))
            return key.field;
    return {};
}

}  // namespace

// `m_table` must be declared before `m_isGrouped` in the class, because the second initializer
// reads it.
CalculatedPane::CalculatedPane(const FieldDesign& field)
    : m_table(field.table),
      m_isGrouped(GetViewDefinition(m_table).contains(u" GROUP BY ", Qt::CaseInsensitive)) {
    auto* rows = new QVBoxLayout(this);
    // The two Make methods create the controls that the focus proxy, `Show` and `ConnectInputs`
    // use, so they must run first.
    rows->addLayout(MakeFormula(), 1);
    rows->addLayout(MakeOtherTable());
    setFocusProxy(txtFormula);
    Show(field);
    // Connected after `Show`, or else filling the boxes could start `ProposeJoin`, which would
    // replace the field's stored keys by proposed ones.
    ConnectInputs();
}

QBoxLayout* CalculatedPane::MakeFormula() {
    txtFormula = Named<MemoBox>("txtFormula");
    lblFormula = LabelFor(
        txtFormula, u"Формула"_s,
        u"Вычисляемые поля вычисляются на основе значений других полей по заданной формуле"_s);
    lblFormulaTip = LinkLabel("lblFormulaTip", u"примеры формул"_s, [this](QPoint place) {
        frmTip::Show(*this, FieldFormulaTip(place));
    });
    return Headed(lblFormula, txtFormula, lblFormulaTip);
}

QBoxLayout* CalculatedPane::MakeOtherTable() {
    chkOtherTable = MakeCheckBox("chkOtherTable", u"Вывести поле из другой таблицы"_s);
    fraOtherTable = Named<QGroupBox>("fraOtherTable");
    auto* rows = new QVBoxLayout(fraOtherTable);
    rows->addLayout(MakeSource());
    auto* fraBind = Named<QGroupBox>("fraBind", u"Связь"_s);
    SetTip(
        fraBind,
        u"Условие присоединения другой таблицы, часть ' JOIN ... ON ' выражения SQL, например: LEFT JOIN [tblContacts] ON [tblContacts].[ClientID] = [tblClients].[ID]  Важно правильно задать привязку!"_s);
    rows->addWidget(fraBind);

    auto* bind = new QVBoxLayout(fraBind);
    bind->addLayout(MakeJoin());
    chkCreateForeignKey = MakeCheckBox(
        "chkCreateForeignKey", u"Создать поле внешнего ключа в таблице"_s,
        u"В этой таблице сначала будет создано хранимое поле внешнего ключа, по которому затем привяжется другая таблица для вывода нужного поля из нее"_s);
    chkOtherTableFieldInput = MakeCheckBox(
        "chkOtherTableFieldInput", u"Разрешить ввод в поле другой таблицы"_s,
        u"При выборе значения в данное вычисляемое поле будет также заполняться и поле внешнего ключа"_s);
    bind->addWidget(chkCreateForeignKey);
    bind->addWidget(chkOtherTableFieldInput);
    return Headed(chkOtherTable, fraOtherTable);
}

QLayout* CalculatedPane::MakeSource() {
    cboOtherTable = Named<NameBox>("cboOtherTable");
    Offer(cboOtherTable, GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s}));
    QLabel* lblOtherTable = LabelFor(
        cboOtherTable, u"Таблица"_s,
        u"Другая таблица. Она будет присоединена к этой с помощью связи LEFT JOIN для вывода нужного поля из нее"_s);
    cboOtherTableField = Named<NameBox>("cboOtherTableField");
    QLabel* lblOtherTableField =
        LabelFor(cboOtherTableField, u"Поле"_s, u"Поле, которое нужно вывести из другой таблицы"_s);
    QLabel* lblBindTip = LinkLabel("lblBindTip", u"подсказка"_s,
                                   [this](QPoint place) { frmTip::Show(*this, JoinTip(place)); });
    auto* cells = new QGridLayout;
    cells->setColumnStretch(1, 1);
    cells->addWidget(lblOtherTable, 0, 0);
    cells->addWidget(cboOtherTable, 0, 1, 1, 2);
    cells->addWidget(lblOtherTableField, 1, 0);
    cells->addWidget(cboOtherTableField, 1, 1);
    cells->addWidget(lblBindTip, 1, 2);
    return cells;
}

QBoxLayout* CalculatedPane::MakeJoin() {
    cboForeignKey = Named<NameBox>("cboForeignKey");
    QStringList fields = FieldItems(m_table, false);
    // The join needs a stored field in this table, so calculated ones are taken out. An item holds
    // caption and name together, hence `NameInItem`.
    fields.removeIf([](const QString& item) { return IsCalcField(NameInItem(item)); });
    Offer(cboForeignKey, fields);
    QLabel* lblForeignKey = LabelFor(
        cboForeignKey, u"Поле внешнего ключа\nэтой таблицы"_s,
        u"Внутреннее имя поля, по которому будет осуществляться связь с другой таблицей, например: ClientID, ProductID, BookID. Позиция полей - внешних ключей, как правило, в конце"_s);
    auto* lblEqual = Named<QLabel>("lblEqual", u"="_s);
    SetBold(lblEqual);
    // As tall as the boxes beside it, so that the sign, aligned to the bottom of the row, stands
    // level with their text.
    lblEqual->setMinimumHeight(cboForeignKey->sizeHint().height());
    cboOtherTableKey = Named<NameBox>("cboOtherTableKey");
    QLabel* lblOtherTableKey = LabelFor(
        cboOtherTableKey, u"Ключевое поле\nдругой таблицы"_s,
        u"Ключевое поле присоединяемой таблицы. Как и во всех таблицах ключевое поле таблицы должно быть первым и иметь внутреннее имя \"ID\""_s);
    auto* row = new QHBoxLayout;
    row->addLayout(Headed(lblForeignKey, cboForeignKey), 1);
    row->addWidget(lblEqual, 0, Qt::AlignBottom);
    row->addLayout(Headed(lblOtherTableKey, cboOtherTableKey), 1);
    return row;
}

void CalculatedPane::Show(const FieldDesign& field) {
    txtFormula->SetText(field.properties.formula);
    // Must follow `SetText`. From here on the flag tells `StoreIn` whether the user has edited the
    // formula.
    txtFormula->document()->setModified(false);
    chkOtherTable->setChecked(field.kind == Kind::Joined);
    cboOtherTable->SetName(field.source.otherTable);
    // Has to run between setting the table and setting its fields: it reads the table from its box
    // and empties field names that the table lacks. It is called by hand because no signal is
    // connected yet.
    OfferOtherTableFields();
    cboOtherTableField->SetName(field.source.otherTableField);
    MarkAsStructural(cboOtherTableField, field.kind == Kind::Joined);
    cboForeignKey->SetName(field.source.foreignKey);
    cboOtherTableKey->SetName(field.source.otherTableKey);
    chkOtherTableFieldInput->setChecked(field.properties.otherTableFieldInput);
    // Once the field exists, neither its kind nor its join can be changed here. The permission to
    // type into the other table's field isn't in this list and stays open.
    SetEnabled({chkOtherTable, cboOtherTable, cboOtherTableField, cboForeignKey, cboOtherTableKey,
                chkCreateForeignKey},
               field.IsNew());
    RefreshControls();
}

void CalculatedPane::ConnectInputs() {
    connect(chkOtherTable, &QCheckBox::toggled, this, &CalculatedPane::RefreshControls);
    connect(cboOtherTable, &ComboBox::Clicked, this, &CalculatedPane::OfferOtherTableFields);
    connect(cboOtherTable, &ComboBox::Changed, this, &CalculatedPane::OfferOtherTableFields);
    connect(cboOtherTableField, &ComboBox::Clicked, this, &CalculatedPane::ProposeJoin);
    connect(cboOtherTableField, &ComboBox::Changed, this, &CalculatedPane::ProposeJoin);
    // `clicked` and not `toggled`, so that only the user's own click asks for a name. When
    // `AskForNewForeignKey` unticks the box itself, this doesn't run again and the key's box keeps
    // its text.
    connect(chkCreateForeignKey, &QCheckBox::clicked, this, [this](bool checked) {
        if (checked)
            AskForNewForeignKey();
        else if (FindListItem(*cboForeignKey, cboForeignKey->Item()) < 0)
            cboForeignKey->SetText({});
    });
}

void CalculatedPane::StoreIn(FieldDesign& field) const {
    // Formula and join are both stored whichever is chosen, and `kind` tells which of them counts.
    field.kind = chkOtherTable->isChecked() ? Kind::Joined : Kind::Calculated;
    // An untouched formula is left exactly as it was in `field`, rather than replaced by what the
    // box returns.
    if (txtFormula->document()->isModified())
        field.properties.formula = txtFormula->Text();
    field.source = Source();
    field.createForeignKey = chkCreateForeignKey->isChecked();
    field.properties.otherTableFieldInput = chkOtherTableFieldInput->isChecked();
}

// Reads the boxes anew at each call, so the result changes as soon as one of them does.
ViewFieldSource CalculatedPane::Source() const {
    return {.otherTable = cboOtherTable->Name(),
            .otherTableField = cboOtherTableField->Name(),
            .foreignKey = cboForeignKey->Name(),
            .otherTableKey = cboOtherTableKey->Name()};
}

void CalculatedPane::RefreshControls() {
    const bool isJoined = chkOtherTable->isChecked();
    SetEnabled({lblFormula, lblFormulaTip}, !isJoined);
    // In a view that groups its rows the formula stays locked even when no other table is used,
    // but its label and the link to examples remain enabled.
    txtFormula->setEnabled(!isJoined && !m_isGrouped);
    // Disabling the group box disables everything in it. The controls that `Show` has turned off
    // stay off when the box is enabled again.
    fraOtherTable->setEnabled(isJoined);
}

void CalculatedPane::OfferOtherTableFields() {
    // Each name is read before the new items come in and set again after them, so a choice
    // survives a change of table when the new one has a field of that name. "Phone" stays if both
    // tables have it; otherwise the box is emptied.
    for (NameBox* box : {cboOtherTableField, cboOtherTableKey}) {
        const QString field = box->Name();
        Offer(box, FieldItems(Source().otherTable, box == cboOtherTableField));
        box->SetName(FieldExistsInTable(Source().otherTable, field) ? field : QString());
    }
}

void CalculatedPane::ProposeJoin() {
    const ViewFieldSource source = Source();
    // Nothing is proposed until the box holds one of the offered fields, so an unfinished name
    // doesn't move the keys.
    if (FindListItem(*cboOtherTableField, cboOtherTableField->Item()) < 0)
        return;
    // The other table's key is filled in only when the first offered field ends in "ID". If the
    // list begins with "Title", the box keeps what it has. Item 0 exists, since the check above
    // found an item.
    if (NameInItem(cboOtherTableField->itemText(0)).endsWith(u"ID"))
        cboOtherTableKey->SetName(KeyFieldOf(source.otherTable));
    // The search that also takes the chosen field into account goes first, and the one by table
    // alone is the fallback. When neither finds a key, the box is left as it is.
    QString foreignKey =
        FindLinkFieldToTable(GetBaseTable(m_table), source.otherTable, source.otherTableField);
    if (foreignKey.isEmpty())
        foreignKey = FindForeignKey(GetBaseTable(m_table), source.otherTable);
    // While a new key is to be created, its name stands in this box and must not give way to an
    // existing key.
    if (!foreignKey.isEmpty() && !chkCreateForeignKey->isChecked())
        cboForeignKey->SetName(foreignKey);
    // Also sent when no foreign key was found, but not after the early return above.
    Q_EMIT SourceFieldChosen();
}

void CalculatedPane::AskForNewForeignKey() {
    std::vector<FieldAndCaption> others;
    for (const QString& field : GetTableFieldNames(m_table))
        others.push_back({field, CaptionOf(m_table, field)});
    // Prefers the name that other tables already use for such a key. If there is none, a name is
    // made from the chosen table and field.
    QString name = KeyNameElsewhere(Source().otherTable, m_table);
    if (name.isEmpty())
        name = GetNewFieldName(m_table, NameForForeignKey(Source()), false);
    // Asks again, with the last answer filled in, as long as `PresentFindings` returns true. An
    // empty answer ends the loop without being reviewed.
    do {
        name = InputBox(
            {.prompt =
                 u"Введите имя поля-внешнего ключа, которое будет создано в данной таблице %1 для связи с другой таблицей\n\nПРИМЕРЫ:\nClientID\nProductID\nDocumentID\nBookID"_s
                     .arg(QuoteValue(m_table)),
             .title = u"Имя поля"_s,
             .text = name});
    } while (!name.isEmpty() && PresentFindings(ReviewFieldName(name, others, false)));
    // An empty name means that the user has given up, so the tick is taken back.
    if (name.isEmpty())
        return chkCreateForeignKey->setChecked(false);
    // Put in as text, since the field doesn't exist yet and isn't among the offered items.
    cboForeignKey->SetText(name);
    // Nobody would know the numbers to type into the new key.
    chkOtherTableFieldInput->setChecked(true);
}
