/*
 * Remembers how a table was last exported and passes these choices to the Word or Excel export.
 * Load and Store build their setting names with KeyOf and share the list of flags, so the two stay
 * in step. The formulas are read by Load but saved by their own methods. ExportTable translates
 * the choices into the options of the chosen writer and works out the title at that moment.
 */
#include "office/templates/exportchoices.h"

#include "db/upkeep/folders.h"
#include "office/excel/tabletoexcel.h"
#include "office/word/tabletoword.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

// Pairs a setting's name with the member it fills. Load and Store both go through this list, so a
// flag added here is read and written without other changes. A changed name would lose the stored
// value and bring the default back.
constexpr std::pair<QStringView, bool ExportChoices::*> exportFlags[] = {
    {u"OpenAfter", &ExportChoices::openAfter},
    {u"FieldsHeaders", &ExportChoices::headers},
    {u"FieldsFooters", &ExportChoices::footers},
    {u"OrientLandscape", &ExportChoices::landscape},
    {u"SubtablesFieldsHeaders", &ExportChoices::subTableHeaders},
    {u"SubtablesFieldsFooters", &ExportChoices::subTableFooters},
    {u"SubtablesCaptions", &ExportChoices::subTableCaptions},
    {u"AlignSameFields", &ExportChoices::alignSameFields},
};

// An example is "qdfMain.ExportTableToWord.OpenAfter". The three texts go into one call of arg,
// which replaces them in a single pass, so a "%2" inside a table's name is left alone.
QString KeyOf(const ExportChoices& choices, QStringView name) {
    return u"%1.ExportTableTo%2.%3"_s.arg(choices.table, KindName(choices.kind), name);
}

// Without a current record the formula is not evaluated and no error is shown. An error in the
// formula is shown, but does not stop Load.
QString CaptionByFormula(const QString& formula, const RowSource& rows) {
    const std::optional<SourceRecord> record = rows.Current();
    const FormulaResult result = record ? record->Evaluate(formula) : FormulaResult();
    if (!result.error.isEmpty())
        Messages::Installed().ShowNotice(u"ОШИБКА ГЕНЕРАЦИИ ЗАГОЛОВКА ДОКУМЕНТА: "_s + result.error,
                                         4);
    return result.value.trimmed();
}

/// A field's name in brackets stands for its value in the current record.
QString TitleOf(const QString& caption, const RowSource& rows) {
    // "[ФИО]" loses its brackets and is looked up as the column "ФИО". If there is no such column
    // or no current record, the caption is used as written, brackets included.
    const SourceColumn* column = IsEnclosedOnce(caption, u"[", u"]")
                                     ? rows.FindColumn(caption.sliced(1).chopped(1))
                                     : nullptr;
    const std::optional<SourceRecord> record = column ? rows.Current() : std::nullopt;
    return record ? record->Text(*column) : caption;
}

}  // namespace

ExportChoices ExportChoices::Load(const RowSource& rows, DocumentKind kind) {
    // The table and the kind must be set before the first read, because KeyOf builds the setting's
    // name from them. The other members start with their defaults.
    ExportChoices choices{rows.Table(), kind};
    const auto read = [&](QStringView name, const QString& otherwise = {}) {
        return GetRegSetting(KeyOf(choices, name), otherwise);
    };
    choices.file = read(u"LastFolder", GetDocumentsFolder());
    choices.fileFormula = read(u"FileFormula");
    choices.captionFormula = read(u"DocumentCaptionFormula");
    choices.caption = CaptionByFormula(choices.captionFormula, rows);
    // A caption from the formula comes first. Otherwise Word takes the stored caption, or the
    // table's own when none is stored, while Excel starts without one. Store writes a cleared
    // caption as one space, which the trimming here turns back into an empty text.
    if (choices.caption.isEmpty() && kind == DocumentKind::Word)
        choices.caption = read(u"DocumentCaption", rows.Caption()).trimmed();
    // Empty parts are skipped, so a missing setting gives an empty list and not a list with one
    // empty caption.
    choices.fields = read(u"lstFields").split(u';', Qt::SkipEmptyParts);
    choices.subTables = read(u"lstSubTables").split(u';', Qt::SkipEmptyParts);
    choices.rules = ExportFieldRules::FromText(read(u"FieldsRools"));
    // The member's initial value serves as the default: with nothing stored, openAfter is read as
    // "1" and alignSameFields as "0".
    for (const auto& [name, flag] : exportFlags)
        choices.*flag = TextToBoolean(read(name, QString::number(choices.*flag)));
    return choices;
}

void ExportChoices::Store() const {
    const auto write = [this](QStringView name, const QString& value) {
        SaveRegSetting(KeyOf(*this, name), value);
    };
    for (const auto& [name, flag] : exportFlags)
        write(name, QString::number(this->*flag));
    // An empty value would bring the table's caption back.
    write(u"DocumentCaption", caption.isEmpty() ? u" "_s : caption);
    write(u"lstFields", fields.join(u';'));
    write(u"lstSubTables", subTables.join(u';'));
    write(u"FieldsRools", rules.ToText());
    write(u"LastFolder", GetFolderOfPath(file));
}

bool ExportChoices::StoreFileFormula(const QString& formula) const {
    return SaveRegSetting(KeyOf(*this, u"FileFormula"), formula);
}

bool ExportChoices::StoreCaptionFormula(const QString& formula) const {
    return SaveRegSetting(KeyOf(*this, u"DocumentCaptionFormula"), formula);
}

// Every kind but Word goes to the Excel export. A caption in brackets takes its value from the
// record that is current now, which may differ from the one at the time of Load.
bool ExportTable(const RowSource& rows, const ExportChoices& choices, const OutputFile& file) {
    if (choices.kind == DocumentKind::Word)
        return ExportTableToWord(
            rows, {.file = file,
                   .openAfter = choices.openAfter,
                   .landscape = choices.landscape,
                   .caption = TitleOf(choices.caption, rows),
                   .fields = choices.fields,
                   .fieldHeaders = choices.headers,
                   .fieldTotals = choices.footers,
                   .subTables = choices.subTables,
                   .subTableRows = {choices.subTableHeaders, choices.subTableFooters},
                   .subTableCaptions = choices.subTableCaptions,
                   .rules = choices.rules});
    // Mind the names: subTableCaptions is the list of chosen sub-tables in ExcelExport but a flag
    // in ExportChoices. The flag goes into subTableTitles, and the list comes from subTables.
    return ExportTableToExcel(rows, {.file = file,
                                     .openAfter = choices.openAfter,
                                     .landscape = choices.landscape,
                                     .caption = TitleOf(choices.caption, rows),
                                     .headers = choices.headers,
                                     .footers = choices.footers,
                                     .fieldCaptions = choices.fields,
                                     .subTableCaptions = choices.subTables,
                                     .subTableHeaders = choices.subTableHeaders,
                                     .subTableFooters = choices.subTableFooters,
                                     .subTableTitles = choices.subTableCaptions,
                                     .alignSameFields = choices.alignSameFields});
}
