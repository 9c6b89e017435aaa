#pragma once

#include <QStringList>

#include <optional>

/// The format of a document.
enum class DocumentKind { Word, Excel, Html };

/// Returns "Word", "Excel" or "Html", as in captions and in the names of settings.
QString KindName(DocumentKind kind);
/// Returns the extension that the program gives to new files: ".docx", ".xlsx" or ".htm".
QString KindExtension(DocumentKind kind);
/// Returns that extension and then the kind's other one: ".doc", ".xls" or ".html".
QStringList KindExtensions(DocumentKind kind);
/// Returns the filter of file dialogs, for both extensions.
QString KindFileFilter(DocumentKind kind);

/// Returns the file's extension in lower case, with its dot.
QString ExtensionOf(const QString& file);
/// Goes by the extension, in any letter case.
std::optional<DocumentKind> KindOfTemplate(const QString& file);
/// Tells the user in the status bar that no document can be made from this file.
void TellUnknownKind(const QString& templateName);
