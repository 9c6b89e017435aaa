/*
 * Keeps a user's choices for one table and kind of document in the settings of the database, and
 * hands records to the HTML, Word or Excel writer with them. Loading and storing go through the
 * same table of flags and the same builder of keys, so the two sides change together.
 * `MakeDocumentByTemplate` picks the writer for a single record, and `MakeOrKeepDocument` puts the
 * answer about an existing file before it. Runs over all records go straight to the Word and Excel
 * writers.
 */
#include "office/templates/templatechoices.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/queries/filenameformula.h"
#include "db/upkeep/folders.h"
#include "export/writers/htmlexport.h"
#include "office/excel/excelbytemplate.h"
#include "office/templates/documentfiles.h"
#include "office/word/wordbytemplate.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/numbers.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

// `Load` and `Store` both walk this table, so a new flag needs just its line here to be kept. The
// texts are parts of stored keys: a changed one no longer finds what users have stored.
constexpr std::pair<QStringView, bool TemplateChoices::*> templateFlags[] = {
    {u"OpenAfter", &TemplateChoices::openAfter},
    {u"SubtablesFieldsHeaders", &TemplateChoices::subTableHeaders},
    {u"SubtablesFieldsFooters", &TemplateChoices::subTableFooters},
    {u"EachRecord", &TemplateChoices::eachRecord},
    {u"NewPageBefore", &TemplateChoices::newPageBefore},
    {u"AutoFit", &TemplateChoices::autoFit},
    {u"More", &TemplateChoices::showsMore},
    {u"UseTemplate", &TemplateChoices::useTemplate},
};

QString SettingOf(const TemplateChoices& choices, QStringView key) {
    // For user 7 this gives, for example, "7.tblExams.ExportToWord.AutoFit". All four parts are
    // put in at once, so a "%1" inside a table's name isn't replaced in its turn.
    return u"%1.%2.ExportTo%3.%4"_s.arg(QString::number(CDb::Instance().UserID()), choices.table,
                                        KindName(choices.kind), key);
}

WordTableRows WordTables(const TemplateChoices& choices) {
    return {.captions = choices.subTableHeaders, .totals = choices.subTableFooters};
}

SheetTableOptions SheetTables(const TemplateChoices& choices) {
    return {.autoFit = choices.autoFit,
            .subTableHeaders = choices.subTableHeaders,
            .subTableFooters = choices.subTableFooters};
}

QString MakeHtmlPage(const SourceRecord& record, const TemplateChoices& choices,
                     const OutputFile& file) {
    Messages::Installed().ShowStatus(u"Экспорт в формат HTML..."_s);
    const HtmlExport options{.file = file,
                             .templatePath = FindDocumentTemplate(choices.templateName),
                             .openAfter = choices.openAfter,
                             .captions = choices.subTableHeaders,
                             .totals = choices.subTableFooters};
    // Without a template the writer isn't called, and the result is empty as after a failed
    // export.
    const bool made =
        !options.templatePath.isEmpty() && ExportToHtml(record.Source(), record, options);
    Messages::Installed().ShowStatus(u"Готово"_s);
    return made ? file.Path() : QString();
}

/// "5.docx" becomes "5, Справка.docx".
QString WithNameOfTemplate(const QString& path, const QString& templateName) {
    const QString extension = ExtensionOf(path);
    return path.chopped(extension.size()) + u", "_s + GetFileNameOfPath(templateName, false) +
           extension;
}

}  // namespace

TemplateChoices TemplateChoices::Load(const QString& table, DocumentKind kind) {
    // The fresh object holds the defaults of its kind, and each flag's own value serves as the
    // default for its setting: `subTableHeaders` gives "1" for Word and "0" for Excel. `output`
    // stays empty for the caller to fill in.
    TemplateChoices choices{table, kind};
    const auto read = [&](QStringView key, const QString& otherwise = {}) {
        return CDb::Instance().GetDbSetting(SettingOf(choices, key),
                                            {.defaultValue = otherwise, .tryAdmin = true});
    };
    choices.templateName = read(u"Template");
    choices.fileFormula = read(u"FileFormula");
    choices.saveFileNameInField = read(u"SaveFileNameInField");
    for (const auto& [key, flag] : templateFlags)
        choices.*flag = TextToBoolean(read(key, QString::number(choices.*flag)));
    return choices;
}

void TemplateChoices::Store() const {
    const auto write = [this](QStringView key, const QString& value, const QString& usual = {}) {
        Step([&] { CDb::Instance().StoreSetting(SettingOf(*this, key), value, usual); });
    };
    write(u"Template", templateName);
    const bool isOffice = kind != DocumentKind::Html;
    if (isOffice)
        write(u"LastFolder", GetFolderOfPath(output));
    write(u"SaveFileNameInField", saveFileNameInField);
    // Built as in `Load`, so that the usual value passed here is also the one that a missing
    // setting is read as.
    const TemplateChoices usual{table, kind};
    for (const auto& [key, flag] : templateFlags) {
        // The value is "0" or "1", so it never equals the empty text that is passed as the usual
        // one in this case.
        const bool alwaysStored = isOffice && flag == &TemplateChoices::showsMore;
        write(key, QString::number(this->*flag),
              alwaysStored ? QString() : QString::number(usual.*flag));
    }
}

bool TemplateChoices::StoreFormula(const QString& formula) const {
    return CDb::Instance().UpdateDbSetting(SettingOf(*this, u"FileFormula"), formula);
}

QString MakeDocumentByTemplate(const SourceRecord& record, const TemplateChoices& choices,
                               const OutputFile& file) {
    // HTML has to leave first: below, any kind that isn't Word goes to the Excel writer.
    if (choices.kind == DocumentKind::Html)
        return MakeHtmlPage(record, choices, file);
    Messages::Installed().ShowStatus(u"Экспорт в Microsoft %1..."_s.arg(KindName(choices.kind)));
    const QString made = choices.kind == DocumentKind::Word
                             ? ExportToWordByTemplate(record, choices.templateName, file,
                                                      {WordTables(choices), choices.openAfter})
                             : ExportToExcelByTemplate(record, choices.templateName, file,
                                                       {SheetTables(choices), choices.openAfter});
    Messages::Installed().ShowStatus(u"Готово"_s);
    return made;
}

// The empty result is the same whether the kept document was opened, failed to open or was left
// alone, since the outcome of opening is dropped. It tells the caller just that nothing was
// written.
QString MakeOrKeepDocument(const SourceRecord& record, const TemplateChoices& choices,
                           const std::optional<OutputFile>& file, KeptDocument kept) {
    if (file)
        return MakeDocumentByTemplate(record, choices, *file);
    // A document that is open already would come to the front and pass for the new one.
    if (choices.openAfter && MayBeReplaced(choices.output) && !IsOpenElsewhere(choices.output))
        std::ignore = RunDocumentJob(u"MakeOrKeepDocument"_s, [&] {
            OpenDocument(kept == KeptDocument::NewestBeside ? NewestBeside(choices.output)
                                                            : choices.output);
        });
    return {};
}

bool MakeDocumentForEachRecord(const RowSource& rows, const TemplateChoices& choices) {
    const QString extension = KindExtension(choices.kind);
    // The writers call this for the records of the run, so it doesn't ask for a message box. The
    // single call below does, and the name that it builds is dropped.
    const auto fileOf = [&](const SourceRecord& record) {
        return BuildFileNameByFormula(choices.fileFormula, choices.output, record, extension);
    };
    // A faulty formula is told once.
    BuildFileNameByFormula(choices.fileFormula, choices.output, rows.Record(0), extension,
                           TellFault::InBox);
    // `choices.kind` must be Word or Excel here, as HTML would end up in the Excel writer.
    return choices.kind == DocumentKind::Word
               ? ExportEachToWordByTemplate(rows, choices.templateName, fileOf, WordTables(choices))
               : ExportEachToExcelByTemplate(rows, choices.templateName, fileOf,
                                             SheetTables(choices));
}

QString MakePageForEachRecord(const RowSource& rows, const TemplateChoices& choices,
                              const OutputFile& file) {
    // Word is used whatever `choices.kind` holds, and the file is opened whatever
    // `choices.openAfter` says.
    return ExportPagesToWordByTemplate(rows, choices.templateName, file,
                                       {.subTables = WordTables(choices), .openAfter = true});
}

void MakeDocumentAtOnce(const SourceRecord& record, const QString& templateName, NamedBy namedBy) {
    const std::optional<DocumentKind> kind = KindOfTemplate(templateName);
    if (!kind)
        return TellUnknownKind(templateName);
    const QString extension = ExtensionOf(templateName);
    // Just the formula comes from the stored choices. The flags are set below, so a document made
    // at once doesn't depend on them.
    QString formula = TemplateChoices::Load(record.DbTable(), *kind).fileFormula;
    if (formula.isEmpty())
        formula = NumberFileFormula(record.Source(), extension);
    const QString path = WithEndingOfTemplate(
        BuildFileNameByFormula(formula, GetDocumentsFolder(), record, extension, TellFault::InBox),
        templateName);
    const bool hasFullTables = kind != DocumentKind::Excel;
    // By the formula alone, two templates of one kind would give the same path for a record. With
    // the template's name added, each gets its own file.
    const QString output =
        namedBy == NamedBy::Formula ? path : WithNameOfTemplate(path, templateName);
    // `openAfter` isn't set and keeps its default of true, which is what opens the document. One
    // path was asked about, so the first answer is the only one.
    MakeOrKeepDocument(record,
                       {.table = record.DbTable(),
                        .kind = *kind,
                        .templateName = templateName,
                        .output = output,
                        .subTableHeaders = hasFullTables,
                        .subTableFooters = hasFullTables},
                       OutputFile::Ask(QStringList(output)).front(), KeptDocument::NewestBeside);
}
