#pragma once

#include "db/queries/rowsource.h"
#include "office/templates/documentkind.h"
#include "office/word/exportfieldrules.h"
#include "util/files/outputfile.h"

/// How a table is exported to Word or to Excel. The choices are stored on this machine.
struct ExportChoices {
    QString table;
    DocumentKind kind;

    /// Only its folder is stored, and is what `Load` returns here.
    QString file = {};
    /// The formulas are empty when none is stored.
    QString fileFormula = {};
    QString captionFormula = {};
    QString caption = {};
    bool openAfter = true;
    bool headers = true;
    bool footers = true;
    bool landscape = false;
    /// The captions of what is exported. They are empty when nothing is stored.
    QStringList fields = {};
    QStringList subTables = {};
    bool subTableHeaders = true;
    bool subTableFooters = true;
    bool subTableCaptions = true;
    /// Excel only.
    bool alignSameFields = false;
    /// Word only.
    ExportFieldRules rules = {};

    /// Also works out the caption, for which it needs the current record.
    static ExportChoices Load(const RowSource& rows, DocumentKind kind);
    /// Stores all but the formulas.
    void Store() const;
    [[nodiscard]] bool StoreFileFormula(const QString& formula) const;
    [[nodiscard]] bool StoreCaptionFormula(const QString& formula) const;
};

/// Returns false after a failure, which the user was told.
[[nodiscard]] bool ExportTable(const RowSource& rows, const ExportChoices& choices,
                               const OutputFile& file);
