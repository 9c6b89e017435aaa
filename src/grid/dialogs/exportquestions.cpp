#include "grid/dialogs/exportquestions.h"

#include "db/queries/filenameformula.h"
#include "ui/boxes/inputbox.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 ManyRecords = 1000;

QString Prompt(const QString& request, const QStringList& examples) {
    return request + u"\n\nПРИМЕРЫ:\n• "_s + examples.join(u"\n• "_s) +
           u"\n\n(где функция NOW выдает текущую дату и время, в квадратных скобках имя любого "
           u"поля таблицы)"_s;
}

/// Returns an example with the first column on screen and today's date.
QString DatedExample(const RowSource& rows) {
    const std::vector<SourceColumn> columns = rows.VisibleColumns();
    return u"[%1] & '_' & FORMAT(NOW, 'yyyy-mm-dd')"_s.arg(columns.empty() ? u"ID"_s
                                                                           : columns[0].field);
}

QString IfValid(const QString& formula, const RowSource& rows) {
    const std::optional<SourceRecord> record = rows.Current();
    const QString error = record ? record->Evaluate(formula).error : QString();
    if (error.isEmpty())
        return formula;
    Messages::Installed().ShowNotice(u"ОШИБКА В ФОРМУЛЕ: "_s + error, 5);
    return {};
}

}  // namespace

QString ConfirmExportLargeTable(const QString& caption, const QString& target, qint64 count,
                                qint64 threshold) {
    QString text = u"Экспортировать таблицу "_s;
    if (!caption.isEmpty())
        text += u'"' + caption + u'"';
    if (!target.isEmpty())
        text = text.trimmed() + u" в "_s + target;
    text += u'?';
    if (count >= 0)
        text += u" Всего записей: %1"_s.arg(count);
    if (count >= threshold)
        text +=
            u". Это довольно много и может занять много времени (в зависимости от "
            u"производительности компьютера)."_s;
    return text;
}

bool AgreesToExport(const QString& caption, const QString& target, qint64 count) {
    return count <= ManyRecords || Messages::Installed().AskYesNo(ConfirmExportLargeTable(
                                       caption, target, count, ManyRecords));
}

QString InputFileNameFormula(const RowSource& rows, const QString& proposed,
                             const QString& extension) {
    const QStringList examples{NumberFileFormula(rows, extension),
                               DatedExample(rows) + u" & "_s + QuoteValue(extension)};
    const QString answer =
        InputBox({.prompt = Prompt(u"Введите формулу для генерации имени файла"_s, examples),
                  .title = u"Имя файла по формуле"_s,
                  .text = proposed});
    return IfValid(answer.trimmed(), rows);
}

QString InputDocumentCaptionFormula(const RowSource& rows, const QString& proposed) {
    static const QRegularExpression formulaSigns(uR"([\[\]'"])"_s);
    const QString table = QuoteValue(rows.Caption());
    const QString answer =
        InputBox({.prompt = Prompt(u"Введите формулу для генерации заголовка документа"_s,
                                   {table, DatedExample(rows)}),
                  .title = u"Заголовок документа по формуле"_s,
                  .text = proposed.isEmpty() ? table : proposed})
            .trimmed();
    return IfValid(answer.contains(formulaSigns) ? answer : QuoteValue(answer, u'\'', true), rows);
}

void TellFormulaStored() {
    Messages::Installed().ShowNotice(
        u"Формула сохранена. Она подействует, когда вы снова откроете это окно."_s, 5);
}
