#pragma once

#include "db/queries/rowsource.h"
#include "office/templates/documentkind.h"
#include "util/files/outputfile.h"

/// How one user makes documents of one kind from one table. The choices are settings of the
/// database, and those that he lacks are the administrator's.
struct TemplateChoices {
    QString table;
    DocumentKind kind;

    QString templateName = {};
    /// Empty when none is stored.
    QString fileFormula = {};
    /// The output file, or its folder for `eachRecord`. Only the folder is stored.
    QString output = {};
    bool openAfter = true;
    bool subTableHeaders = kind != DocumentKind::Excel;
    bool subTableFooters = false;
    bool eachRecord = false;
    /// Makes one file with a page for each record. Word only.
    bool newPageBefore = false;
    /// Excel only.
    bool autoFit = false;
    QString saveFileNameInField = {};
    bool showsMore = false;
    /// HTML only, which can also be made without a template.
    bool useTemplate = false;

    static TemplateChoices Load(const QString& table, DocumentKind kind);
    /// Stores all but the formula.
    void Store() const;
    [[nodiscard]] bool StoreFormula(const QString& formula) const;
};

/// Makes the document of one record, whatever the choices say about all records. Returns the file
/// that was written, or an empty text after a failure, which was told.
QString MakeDocumentByTemplate(const SourceRecord& record, const TemplateChoices& choices,
                               const OutputFile& file);
/// Which document is opened when the user keeps an existing one. One that was made beside it, such
/// as "Иванов (2).docx", is its newer version, unless a run or packet gives such names to others.
enum class KeptDocument { Itself, NewestBeside };
/// The same, when `file` is what `OutputFile::Ask` gave for `choices.output`: a document that the
/// user keeps is opened in place of a new one, and the result is empty.
QString MakeOrKeepDocument(const SourceRecord& record, const TemplateChoices& choices,
                           const std::optional<OutputFile>& file,
                           KeptDocument kept = KeptDocument::Itself);
/// Makes a file for each record in the folder `choices.output`, named by the formula.
[[nodiscard]] bool MakeDocumentForEachRecord(const RowSource& rows, const TemplateChoices& choices);
/// Makes a file with a page for each record, and opens it.
QString MakePageForEachRecord(const RowSource& rows, const TemplateChoices& choices,
                              const OutputFile& file);

/// How a record's document is named, when several templates of one kind share the table's formula.
enum class NamedBy { Formula, FormulaAndTemplate };
/// Makes the record's document in the documents folder and opens it.
void MakeDocumentAtOnce(const SourceRecord& record, const QString& templateName,
                        NamedBy namedBy = NamedBy::Formula);
