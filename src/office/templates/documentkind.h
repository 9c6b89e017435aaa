#pragma once

#include <QString>

#include <optional>

/// The program that a document is made for.
enum class DocumentKind { Word, Excel };

/// Returns "Word" or "Excel", as in captions and in the names of settings.
QString KindName(DocumentKind kind);
/// Returns ".docx" or ".xlsx". The old format's extension is the same without the "x".
QString KindExtension(DocumentKind kind);
/// Returns the filter of file dialogs, for both formats.
QString KindFileFilter(DocumentKind kind);

/// Returns the file's extension in lower case, with its dot.
QString ExtensionOf(const QString& file);
/// Goes by the extension, in any letter case.
std::optional<DocumentKind> KindOfTemplate(const QString& file);
/// Tells the user in the status bar that no document can be made from this file.
void TellUnknownKind(const QString& templateName);
