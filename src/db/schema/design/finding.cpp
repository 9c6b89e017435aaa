/*
 * Carries objections to a design from the checks to the user. The review functions wrap the
 * verdicts of the name checks as findings, and an empty list means that nothing speaks against the
 * design. A dialog puts such a list before the user with `PresentFindings`. Code that can't ask
 * calls `RequireNoRefusal`, which throws the first refusal; `ReportDesignError` later unpacks it
 * into a message box and returns the finding, so that the dialog can go to its input.
 */
#include "db/schema/design/finding.h"

#include "data/replica/replica.h"
#include "sql/fieldtypes.h"

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;

namespace {

DesignFindings FindingsOf(const std::optional<NameFinding>& found, Input input,
                          const QString& title) {
    if (!found)
        return {};
    // The user may overrule advice, so it becomes a question with a warning icon. Any other kind
    // becomes a refusal.
    const bool isAdvice = found->kind == NameFinding::Kind::Advice;
    return {{input, found->text, title,
             isAdvice ? Messages::Icon::Warning : Messages::Icon::Critical, isAdvice}};
}

}  // namespace

std::optional<DesignFinding> PresentFindings(const DesignFindings& findings) {
    Messages& messages = Messages::Installed();
    // Nobody is asked about a design that is going to be refused anyway.
    for (const DesignFinding& finding : findings) {
        if (!finding.isQuestion) {
            messages.ShowMessage(finding.text, finding.icon, finding.title);
            return finding;
        }
    }
    for (const DesignFinding& finding : findings)
        if (!messages.AskYesNo(finding.text, finding.title))
            return finding;
    return {};
}

DesignFinding ReportDesignError(const QString& place, const std::exception& error) {
    // The result may be dereferenced because the finding is a refusal, which `PresentFindings`
    // returns in any case. An error built from a question would give nothing once it is answered
    // with "Да".
    if (const auto* refusal = dynamic_cast<const DesignError*>(&error))
        return *PresentFindings({refusal->Finding()});
    // An error of another class is recognised by its text alone, and gets a plain refusal box
    // instead of an error report.
    if (const QString text = QString::fromUtf8(error.what());
        text == Replica::fixedStructureRefusal)
        return *PresentFindings({{.text = text}});
    Messages::Installed().ShowErrorMessage(place, error);
    return {};
}

void RequireNoRefusal(const DesignFindings& findings) {
    for (const DesignFinding& finding : findings)
        if (!finding.isQuestion)
            throw DesignError(finding);
}

DesignFindings ReviewFieldName(const QString& name, const std::vector<FieldAndCaption>& others,
                               bool isCalculated) {
    return FindingsOf(CheckFieldName(name, others, isCalculated), Input::Name,
                      u"Проверка имени поля"_s);
}

DesignFindings ReviewFieldCaption(const QString& caption, const QString& field,
                                  const QString& table,
                                  const std::vector<FieldAndCaption>& others) {
    const QString title = u"Проверка наименования поля"_s;
    // Rules, totals and filters name their columns by captions between such bars.
    if (caption.contains(u'|'))
        return {{Input::Caption, u"Наименование поля не может содержать символ \"|\"!"_s, title}};
    return FindingsOf(CheckFieldCaption(caption, field, table, others), Input::Caption, title);
}

DesignFindings ReviewPictureName(const QString& name) {
    if (IsPictureField(name))
        return {};
    return {{Input::Name,
             u"Поля-картинки должны обязательно оканчиваться на 'Pic', за которым может следовать "
             u"цифра! Измените внутреннее имя поля."_s,
             u"Проверка"_s}};
}
