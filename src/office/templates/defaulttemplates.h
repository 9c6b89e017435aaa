#pragma once

#include "db/queries/rowsource.h"
#include "office/templates/documentkind.h"

// A table's default template is "Пациенты_шаблон.docx" in the templates folder.

/// Looks in the templates, data and program folders for a file whose name holds "шаблон" and the
/// caption, with either extension of the kind. Returns an empty text when there is none.
QString FindDefaultTemplate(const QString& tableCaption, DocumentKind kind);

/// Writes the default template and returns its path, or an empty text after a failure, which the
/// user was told. A file that is there is replaced only when he agrees.
QString CreateDefaultTemplate(const RowSource& table, DocumentKind kind);

/// Asks, and then makes the folder with the default templates of the tables on the user's tabs.
void CreateFolderAndTemplates(const QString& folder);
