/*
 * Holds what the program knows of each document kind in one table, from which the functions below
 * take names, extensions and dialog filters. KindOfTemplate searches the same table the other way,
 * from extension to kind.
 */
#include "office/templates/documentkind.h"

#include "util/files/paths.h"
#include "util/messages.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct KindTexts {
    DocumentKind kind;
    QString name;
    QString title;
    QStringList extensions;
};

// The order of extensions matters: KindExtension gives the first one to new files. They must be in
// lower case with a dot, because ExtensionOf returns them so.
const KindTexts kinds[] = {
    {DocumentKind::Word, u"Word"_s, u"Microsoft Word"_s, {u".docx"_s, u".doc"_s}},
    {DocumentKind::Excel, u"Excel"_s, u"Microsoft Excel"_s, {u".xlsx"_s, u".xls"_s}},
    {DocumentKind::Html, u"Html"_s, u"Файлы HTML"_s, {u".htm"_s, u".html"_s}},
};

// The result of the search is dereferenced at once, so each value of DocumentKind needs a row in
// the table.
const KindTexts& TextsOf(DocumentKind kind) {
    return *std::ranges::find(kinds, kind, &KindTexts::kind);
}

}  // namespace

QString KindName(DocumentKind kind) {
    return TextsOf(kind).name;
}

QString KindExtension(DocumentKind kind) {
    return TextsOf(kind).extensions.first();
}

QStringList KindExtensions(DocumentKind kind) {
    return TextsOf(kind).extensions;
}

// Word gives "Microsoft Word|*.docx;*.doc".
QString KindFileFilter(DocumentKind kind) {
    return TextsOf(kind).title + u"|*"_s + KindExtensions(kind).join(u";*");
}

QString ExtensionOf(const QString& file) {
    const QString extension = GetFileExtension(file).toLower();
    return extension.isEmpty() ? QString() : u'.' + extension;
}

std::optional<DocumentKind> KindOfTemplate(const QString& file) {
    const QString extension = ExtensionOf(file);
    for (const KindTexts& each : kinds) {
        // A file without an extension gives an empty text, which is in no list, so the result is
        // empty.
        if (each.extensions.contains(extension))
            return each.kind;
    }
    return {};
}

void TellUnknownKind(const QString& templateName) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"ОШИБКА: Неизвестный формат файла-шаблона \"%1\""_s.arg(
                            GetFileNameOfPath(templateName, true)),
                        3);
    messages.ShowStatus(u"Готово"_s);
}
