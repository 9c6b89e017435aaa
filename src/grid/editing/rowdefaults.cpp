#include "grid/editing/rowdefaults.h"

#include "db/currenterror.h"
#include "db/formulas/fielddefaults.h"
#include "db/formulas/formulas.h"
#include "db/records/foreignkeys.h"
#include "db/records/newrecord.h"
#include "db/settings/formulalabel.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "grid/cells/joinedvalue.h"
#include "grid/cells/otherrecord.h"
#include "grid/columns/columnstate.h"
#include "sql/text/sqltext.h"
#include "ui/boxes/messagebox.h"
#include "ui/grid/gridcontrol.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Returns the formula when it works with other fields, and otherwise an empty text.
FormulaText FormulaOverFields(const FormulaText& defaultValue) {
    const std::optional<QString> formula = FormulaBehindLabel(defaultValue);
    if (!formula)
        return {};
    const bool isSelect = formula->contains(u"SELECT", Qt::CaseInsensitive);
    const bool works = isSelect ? SqlText(*formula).HasTotal()
                                : formula->contains(u'[') && formula->contains(u']');
    return works ? defaultValue.As(*formula) : FormulaText();
}

/// Throws when the database is locked: the formula would give nothing then, and the row would be
/// saved with an outdated number.
QString Evaluate(const FormulaText& formula, const RecordView& view) {
    const ReadLock lock(CDb::Instance().Con());
    return EvaluateFormula(formula, view.DbTable(), {.view = &view}).value;
}

/// The texts that the question is made of. A foreign key is shown by the name of its record.
struct Question {
    QString caption;
    QString now;
    QString value;
};

/// Returns no question where one of the records has no name that the user may see.
std::optional<Question> QuestionByName(const QString& caption, const ColumnJoin& join,
                                       const QVariant& now, const QString& value) {
    if (join.table.isEmpty())
        return {};
    const Question question{caption, Values::ToText(JoinedValue(join, now)),
                            Values::ToText(JoinedValue(join, value))};
    return question.now.isEmpty() || question.value.isEmpty() ? std::nullopt
                                                              : std::optional(question);
}

/// Enter takes the formula's result, since a corrected quantity changes its sum too. Only another
/// record that the user has chosen stays unless he says otherwise. Returns Cancel when the row must
/// not be written.
QMessageBox::StandardButton Ask(const Question& question, const QString& table,
                                const QString& field, bool mayCancel) {
    QMessageBox::StandardButtons buttons = QMessageBox::Yes | QMessageBox::No;
    buttons.setFlag(QMessageBox::Cancel, mayCancel);
    const bool isRecord = IsForeignKey(table, field);
    return MsgBox({.text = u"Изменить текущее значение поля %1 (%2) на %3?\n\nНовое значение "
                           u"следует из других полей записи."_s.arg(
                               QuoteValue(question.caption, u'"'), question.now, question.value),
                   .title = u"Предупреждение"_s,
                   .icon = QMessageBox::Question,
                   .buttons = buttons,
                   .defaultButton = isRecord ? QMessageBox::No : QMessageBox::Yes});
}

/// Returns the column that names the record of a foreign key, if possible one on screen, or null.
const GridColumn* NameColumnOf(const GridColumn& key) {
    const GridColumn* name = nullptr;
    for (const GridColumn* column : key.Grid().ColumnsInOrder()) {
        const bool isName = column->IsJoined() && KeyColumnOf(*column) == &key &&
                            column->Access() != ColumnAccess::Hidden && !column->Confidential();
        if (isName && (!name || (column->Visible() && !name->Visible())))
            name = column;
    }
    return name;
}

}  // namespace

bool IsBlank(const Field& field) {
    const QVariant value = field.Value();
    return !Values::HasValue(value) ||
           (Ado::IsText(field.Type()) && value.toString().trimmed().isEmpty());
}

std::optional<QString> RecalculateDefault(const ViewField& field, const TableSettings& settings,
                                          const RecordView& view, const ColumnJoin& join) {
    const FormulaText stored = settings.FieldFormula(field.dataField, u"DefaultValue"_s);
    const QString now = Values::ToText(field.value);
    const FormulaText formula = FormulaOverFields(stored);
    if (formula.IsEmpty() || !IsNumericFieldType(field.type))
        return QString();
    const QString value = Evaluate(formula, view);
    if (value.isEmpty() || (!now.isEmpty() && TextToDouble(value) == TextToDouble(now)))
        return QString();
    const auto answer = now.isEmpty() ? QMessageBox::Yes
                                      : Ask(QuestionByName(field.caption, join, field.value, value)
                                                .value_or(Question{field.caption, now, value}),
                                            view.DbTable(), field.dataField, true);
    if (answer == QMessageBox::Cancel)
        return std::nullopt;
    return answer == QMessageBox::Yes ? value : QString();
}

void RowDefaults::SetUp(GridControl& grid, const TableSettings& settings, const RecordView& view) {
    m_grid = &grid;
    m_settings = &settings;
    m_view = &view;
}

void RowDefaults::StartRow() {
    if (!m_grid)
        return;
    m_filled.clear();
    // Each default is shown before the next, whose formula may name a joined column.
    FillDefaults(m_view->DbTable(), *m_view->Rows(), *m_view, [&](const QString& field) {
        m_filled += field;
        if (const GridColumn* column = m_grid->FindColumn(field))
            ShowOtherRecord(*column);
    });
}

void RowDefaults::FollowFields() {
    if (!m_grid)
        return;
    for (const GridColumn* column : m_grid->ColumnsInOrder()) {
        Field* field = FieldWithDefault(*column);
        if (field && !FormulaOverFields(DefaultOf(*column)).IsEmpty() &&
            (HoldsDefault(*field) || AwaitsDefault(*field)))
            Fill(*column, *field);
    }
}

void RowDefaults::EnterCell(GridColumn& column) {
    Field* field = m_grid ? FieldWithDefault(column) : nullptr;
    if (field && AwaitsDefault(*field))
        Fill(column, *field);
    else if (field && !IsBlank(*field))
        ConfirmFormula(column, false);
}

void RowDefaults::CompleteRow() {
    if (!m_grid)
        return;
    for (const GridColumn* column : m_grid->ColumnsInOrder()) {
        Field* field = FieldWithDefault(*column);
        if (field && AwaitsDefault(*field))
            Fill(*column, *field);
    }
    FollowFields();
}

bool RowDefaults::ConfirmFormulas() {
    return !m_grid || std::ranges::all_of(m_grid->ColumnsInOrder(), [this](GridColumn* column) {
        return ConfirmFormula(*column, true);
    });
}

FormulaText RowDefaults::DefaultOf(const GridColumn& column) const {
    return m_settings->FieldFormula(column.DataField(), u"DefaultValue"_s);
}

Field* RowDefaults::FieldWithDefault(const GridColumn& column) const {
    Recordset* rows = m_view->Rows();
    const QString name = column.DataField();
    if (!rows || rows->EditMode() == Recordset::NoEdit || rows->FieldIndex(name) < 0 ||
        name == u"ID" || IsCalcField(name) || DefaultOf(column).IsEmpty())
        return nullptr;
    return rows->Fields(name).Writable() ? &rows->Fields(name) : nullptr;
}

bool RowDefaults::HoldsDefault(const Field& field) const {
    return field.IsAutomatic() && m_filled.contains(field.Name());
}

/// Whoever corrects a stored record finds its empty fields empty afterwards.
bool RowDefaults::AwaitsDefault(const Field& field) const {
    return m_view->IsAddingRow() && !field.IsAssigned();
}

/// A default that does not fit its field is skipped.
void RowDefaults::Fill(const GridColumn& column, Field& field) {
    // Without the lock, a default that can't be read would look like no default.
    const ReadLock lock(CDb::Instance().Con());
    const QString text = GetDefaultValue(m_view->DbTable(), field.Name(), m_view);
    const QVariant value = text.isEmpty() ? Values::Null() : QVariant(text);
    if ((text.isEmpty() && IsBlank(field)) || !Step([&] { field.SetValue(value); }))
        return;
    field.MarkAutomatic();
    if (!m_filled.contains(field.Name()))
        m_filled += field.Name();
    ShowOtherRecord(column);
}

bool RowDefaults::ConfirmFormula(GridColumn& column, bool mayCancel) {
    const Field* field = FieldWithDefault(column);
    const FormulaText formula = field ? FormulaOverFields(DefaultOf(column)) : FormulaText();
    if (formula.IsEmpty() || !IsNumericFieldType(field->Type()))
        return true;
    const QString name = field->Name();
    const QString value = Evaluate(formula, *m_view);
    const QString now = Values::ToText(column.Value());
    if (value.isEmpty() || m_declined.value(name) == value ||
        (!now.isEmpty() && TextToDouble(value) == TextToDouble(now)))
        return true;
    const GridColumn* shown = NameColumnOf(column);
    const auto question =
        shown ? QuestionByName(shown->Caption(), shown->Join(), column.Value(), value)
              : std::nullopt;
    const auto answer =
        now.isEmpty() ? QMessageBox::Yes
                      : Ask(question.value_or(Question{column.Caption(), column.Text(), value}),
                            m_view->DbTable(), name, mayCancel);
    if (answer == QMessageBox::No)
        m_declined[name] = value;
    // The grid may have been closed behind the question, so the field is looked up again.
    if (answer == QMessageBox::Yes && column.SetText(value))
        m_view->Rows()->Fields(name).MarkAutomatic();
    return answer != QMessageBox::Cancel;
}
