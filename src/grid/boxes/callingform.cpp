#include "grid/boxes/callingform.h"

#include "db/schema/views.h"
#include "db/settings/tablesettings.h"
#include "grid/cells/joinedvalue.h"
#include "sql/fieldtypes.h"
#include "sql/text/selectlist.h"
#include "ui/boxes/frmmsgbox.h"
#include "util/text/quote.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

const QString doNotAsk = u"DoNotAskNamesakeFields"_s;

bool MayOverwrite(const Namesake& namesake, const TableSettings& settings) {
    const auto quoted = [](const QString& text) { return QuoteValue(text, u'"'); };
    const frmMsgBox::Answer answer = frmMsgBox::FormOpen(
        {.caption = u"Одноименные поля"_s,
         .message =
             u"Изменить значение одноименного поля %1 в данной форме с %2 на %3?\n\n"
             u"СПРАВКА: Одноименные поля в выбирающей и выбираемой таблице - это такие поля, "
             u"наименования которых одинаковы."_s.arg(quoted(namesake.box.caption),
                                                      quoted(Values::ToText(namesake.box.value)),
                                                      quoted(namesake.text)),
         .width = 11300,
         .height = 2100,
         .question = true,
         .showCheckBox = true});
    if (answer.ok && answer.dontAskAgain)
        settings.SaveUserValue(doNotAsk, u"1"_s);
    return answer.ok;
}

}  // namespace

void LinkToRecord(CallingForm& form, const QString& foreignKey, const QString& key) {
    const QList<FieldBox> boxes = form.Boxes();
    if (std::ranges::find(boxes, foreignKey, &FieldBox::dataField) != boxes.end())
        form.Fill(foreignKey, key);
    else
        form.SetForeignKey(foreignKey, key);

    const QString view = GetViewDefinition(form.DbTable());
    for (const FieldBox& box : boxes) {
        const ViewFieldSource source = box.foreignKey == foreignKey
                                           ? GetViewFieldSource(view, box.dataField)
                                           : ViewFieldSource();
        if (!source)
            continue;
        const ColumnJoin join{source.otherTable, source.otherTableField, source.otherTableKey};
        const QString text = key.isEmpty() ? QString() : Values::ToText(JoinedValue(join, key));
        if (text != Values::ToText(box.value))
            form.Fill(box.dataField, text);
    }
}

QList<Namesake> FindNamesakes(const QList<FieldBox>& boxes, const QString& chosenFor,
                              const ChosenText& textOf) {
    QList<Namesake> namesakes;
    bool isBehind = false;
    for (const FieldBox& box : boxes) {
        if (box.dataField == chosenFor) {
            isBehind = true;
            continue;
        }
        const bool showsChosen = IsCalcField(box.dataField) && box.foreignKey == chosenFor;
        const bool isNamesake = isBehind && box.enabled && box.type != Ado::Boolean &&
                                !IsCalcField(box.dataField) && !IsOwnField(box.dataField);
        if (!showsChosen && !isNamesake)
            continue;
        const QString before = Values::ToText(box.value);
        const std::optional<QString> text = textOf(box.caption);
        const bool isEmpty = before.trimmed().isEmpty() || before.trimmed() == u"0";
        if (text && *text != before)
            namesakes += {box, *text, isNamesake && !isEmpty};
    }
    return namesakes;
}

void CopyNamesakes(CallingForm& form, const QString& chosenFor, const ChosenText& textOf) {
    const TableSettings settings(form.DbTable());
    // Whoever ticks the box is asked for the other fields of this record nevertheless.
    const bool asks = settings.UserValue(doNotAsk) != u"1";
    for (const Namesake& namesake : FindNamesakes(form.Boxes(), chosenFor, textOf)) {
        if (!namesake.overwrites || !asks || MayOverwrite(namesake, settings))
            form.Fill(namesake.box.dataField, namesake.text);
    }
}
