/*
 * Edits a table's triggers, one row for each: a switch, an event, a watched field, a kind of
 * action and its text. SetTriggers turns the enumerations into numbers for the cells, and
 * EditedTriggers turns them back. The event and the watched field are kept in step while the user
 * edits. Other gaps are allowed until Review, which checks the switched-on triggers in order and
 * stops at the first that can't work.
 */
#include "designer/tables/triggerspanel.h"

#include "db/tables/fields.h"
#include "sql/text/references.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString whenField = u"When"_s;
const QString watchedField = u"Field"_s;
const QString sqlField = u"Sql"_s;

/// Cells hold the enumerations as numbers, and show the words of their lists.
template <class Enum>
QString CodeOf(Enum value) {
    return QString::number(int(value));
}

// The part before the bar is what the cell stores, and the part after it is what the user reads: a
// value of 2 with the text "X" gives "2|X".
template <class Enum>
QString Item(Enum value, const QString& text) {
    return CodeOf(value) + u'|' + text;
}

QList<ListColumn> TriggerColumns(const QString& table) {
    using When = Trigger::When;
    using Operation = Trigger::Operation;
    // Each item joins a field's caption with its name, so the cell can store the name that
    // Trigger::field expects.
    QStringList fields;
    for (const QString& field : GetTableFieldNames(table))
        fields += NamedItem(CaptionOf(table, field), field);
    return {
        {.field = u"TurnOn"_s,
         .caption = u"Вкл."_s,
         .width = 600,
         .kind = ListColumn::Check,
         .defaultValue = u"1"_s},
        {.field = whenField,
         .caption = u"Когда"_s,
         .width = 2550,
         .items = {Item(When::Insert, u"При добавлении записи"_s),
                   Item(When::Update, u"При изменении записи"_s),
                   Item(When::FieldUpdate, u"При изменении поля"_s)},
         .onlyListed = true,
         .defaultValue = CodeOf(When::Insert)},
        {.field = watchedField,
         .caption = u"Поле"_s,
         .width = 3000,
         .items = WithNamesInFront(fields),
         .onlyListed = true,
         .tip = u"Поле, при изменении которого срабатывает триггер"_s},
        {.field = u"OperationType"_s,
         .caption = u"Действие"_s,
         .width = 1650,
         .items = {Item(Operation::Sql, u"SQL команда"_s),
                   Item(Operation::OpenFile, u"Открыть файл"_s)},
         .onlyListed = true,
         .defaultValue = CodeOf(Operation::Sql)},
        {.field = sqlField,
         .caption = u"Команда SQL или путь к файлу"_s,
         .width = 4500,
         .kind = ListColumn::FreeText},
    };
}

/// Returns the list's field that the trigger can't work without, or an empty text.
QString MissingField(const Trigger& trigger) {
    // Only the first gap is named. A trigger on a field's change that lacks both its field and its
    // command yields "Field", and the command is reported at the next attempt.
    if (trigger.when == Trigger::When::Unknown)
        return whenField;
    if (trigger.when == Trigger::When::FieldUpdate && trigger.field.isEmpty())
        return watchedField;
    return trigger.sql.isEmpty() ? sqlField : QString();
}

/// Returns the first field whose reference stands within a text literal. It would be stored there
/// as it is written, in place of the value.
QString QuotedField(const Trigger& trigger, const QStringList& fields) {
    // The text of any other action is not SQL, so quotes have no such meaning in it.
    if (trigger.operation != Trigger::Operation::Sql)
        return {};
    // The text is searched twice, without and with the insides of literals, and a reference found
    // only by the second search is quoted. In 'No <ID>' only the second search finds ID, so "ID"
    // is returned; in 'No ' & <ID> both find it at the same start, and it passes.
    const auto replaced = FindReferences(trigger.sql, {.brackets = ReferenceBrackets::Angle});
    for (const Reference& written :
         FindReferences(trigger.sql, {.brackets = ReferenceBrackets::Angle, .plainText = true})) {
        // Only names of the table's own fields count, in any case of letters, so other text in
        // angle brackets may stand within a literal.
        if (fields.contains(written.field, Qt::CaseInsensitive) &&
            std::ranges::find(replaced, written.start, &Reference::start) == replaced.end())
            return written.field;
    }
    return {};
}

}  // namespace

TriggersPanel::TriggersPanel(const QString& table)
    : ListPanel(u"Triggers"_s,
                {u"Триггеры"_s,
                 u"Выполняются по порядку при сохранении записи. Значения ее полей "
                 u"пишутся в угловых скобках: WHERE ID = <ID>"_s},
                TriggerColumns(table)),
      m_fields(GetTableFieldNames(table)) {
    AddButton(ListEditor::Button::Add);
    AddButton(ListEditor::Button::Delete);
    AddMoveButtons();
    List().Grid().SetRowHeight(900);
    List().Grid().SetAllowRowSizing(true);
    // Only this kind of trigger watches a field.
    connect(&List(), &ListEditor::CellChanged, this, [this](const GridColumn& column) {
        // Choosing a field makes the trigger one on that field's change, and choosing another
        // event clears the field. Neither assignment meets the condition of the other branch, so
        // the two can't set each other off in a loop.
        const QString fieldUpdate = CodeOf(Trigger::When::FieldUpdate);
        if (column.DataField() == watchedField && !Cell(watchedField).isEmpty())
            Column(whenField).SetValue(fieldUpdate);
        else if (column.DataField() == whenField && Cell(whenField) != fieldUpdate)
            Column(watchedField).SetValue(QString());
    });
}

void TriggersPanel::SetTriggers(const Triggers& triggers) {
    // The cells follow the order of TriggerColumns, and EditedTriggers reads them by the same
    // indexes. An unknown event becomes an empty cell instead of a number that the list has no
    // words for.
    TextRows rows;
    for (const Trigger& trigger : triggers)
        rows += {QString::number(trigger.turnOn),
                 trigger.when == Trigger::When::Unknown ? QString() : CodeOf(trigger.when),
                 trigger.field, CodeOf(trigger.operation), trigger.sql};
    List().SetRows(rows);
}

// Each row yields one trigger, unfinished ones included, so an index into the result is also a
// row's index; Review depends on that. toInt gives 0 for an empty cell.
Triggers TriggersPanel::EditedTriggers() const {
    Triggers triggers;
    for (const TextRow& row : List().Rows())
        triggers.push_back({.turnOn = row[0] == u"1",
                            .when = Trigger::When(row[1].toInt()),
                            .field = row[2],
                            .operation = Trigger::Operation(row[3].toInt()),
                            .sql = row[4].trimmed()});
    return triggers;
}

bool TriggersPanel::Review() {
    const Triggers triggers = EditedTriggers();
    for (int row = 0; row < std::ssize(triggers); ++row) {
        const QString missing = MissingField(triggers[row]);
        const QString quoted = QuotedField(triggers[row], m_fields);
        // A trigger that is switched off may stay unfinished.
        if (!triggers[row].turnOn || (missing.isEmpty() && quoted.isEmpty()))
            continue;
        // A missing cell takes precedence over a quoted reference, which can only stand in the
        // command's column.
        const GridColumn& column = Column(missing.isEmpty() ? sqlField : missing);
        // Setting the same rows again with this index brings the cursor to the row; the column is
        // chosen after that. The messages count rows from one, so index 0 is reported as row 1.
        List().ReplaceRows(List().Rows(), row);
        List().Grid().SetCol(column.ColIndex());
        SetFocusSafe(&List().Grid());
        Messages::Installed().ShowMessage(
            missing.isEmpty()
                ? u"В строке %1 <%2> стоит внутри кавычек и значением поля не заменится. Закройте "
                  u"кавычки перед ним: 'текст ' & <%2>"_s.arg(QString::number(row + 1), quoted)
                : u"Заполните столбец \"%1\" в строке %2!"_s.arg(column.Caption(),
                                                                 QString::number(row + 1)),
            Messages::Icon::Critical);
        return false;
    }
    return true;
}
