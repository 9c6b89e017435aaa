/*
 * Turns one item of a combo box into a question for a formula. Signals of the box queue the
 * question, and the answer is checked against the table before it replaces the text. The last
 * formula is shared by the handlers and lives as long as they do.
 */
#include "designer/fields/formulaprompt.h"

#include "db/formulas/formulas.h"
#include "db/settings/formulalabel.h"
#include "ui/boxes/inputbox.h"
#include "ui/controls/combobox.h"
#include "ui/windows/runlater.h"

#include <memory>

using namespace Qt::StringLiterals;

namespace {

QString WithoutPrefix(const QString& text) {
    return FormulaBehindLabel(text).value_or(text.trimmed());
}

}  // namespace

void FormulaPrompt::AttachTo(ComboBox* box, const QString& table) const {
    const QString prompt =
        u"%1\n\nПРИМЕРЫ:\n%2\n\nВ квадратных скобках (или без них) - имена полей,\nв угловых "
        u"скобках - ссылка в поле текущей записи"_s.arg(request, examples.join(u'\n'));
    const auto formula = std::make_shared<QString>();
    QObject::connect(box, &ComboBox::Changed, box, [=] {
        // The two texts differ only when a label was taken off, so ordinary values don't replace
        // the remembered formula.
        if (WithoutPrefix(box->Text()) != box->Text().trimmed())
            *formula = WithoutPrefix(box->Text());
    });
    const auto ask = [=, title = title] {
        // One choice can queue the question twice, by both signals below. The second run finds the
        // text replaced and ends here.
        if (box->Text() != item)
            return;
        const QString answer = WithoutPrefix(InputBox({prompt, title, *formula}).trimmed());
        // This comes before the check, so a rejected formula is offered again for correction.
        if (!answer.isEmpty())
            *formula = answer;
        const bool works = CheckFieldFormula(answer, table, true);
        box->SetListIndex(-1);
        box->SetText(works ? prefix.toString() + answer : QString());
    };
    // The box has to finish choosing the item before its text is replaced.
    QObject::connect(box, &ComboBox::Clicked, box, [=] { RunLater(box, ask); });
    QObject::connect(box, &ComboBox::Changed, box, [=] { RunLater(box, ask); });
}
