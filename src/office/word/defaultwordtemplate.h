#pragma once

#include <QString>

class RowSource;

/// Writes a template with the caption and a bookmark of every field that the user may see, and of
/// the first sub-table. A name that ends in ".doc" is changed to ".docx", and a template that is
/// there is replaced only when the user agrees. Returns the template's path, or an empty text after
/// a failure, which the user was told.
QString CreateWordTemplate(const RowSource& source, const QString& file);
