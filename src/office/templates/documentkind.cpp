#include "office/templates/documentkind.h"

#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

QString KindName(DocumentKind kind) {
    return kind == DocumentKind::Word ? u"Word"_s : u"Excel"_s;
}

QString KindExtension(DocumentKind kind) {
    return kind == DocumentKind::Word ? u".docx"_s : u".xlsx"_s;
}

QString KindFileFilter(DocumentKind kind) {
    const QString extension = KindExtension(kind);
    return u"Microsoft %1|*%2;*%3"_s.arg(KindName(kind), extension, extension.chopped(1));
}

QString ExtensionOf(const QString& file) {
    const QString extension = GetFileExtension(file).toLower();
    return extension.isEmpty() ? QString() : u'.' + extension;
}

std::optional<DocumentKind> KindOfTemplate(const QString& file) {
    const QString extension = ExtensionOf(file);
    for (const DocumentKind kind : {DocumentKind::Word, DocumentKind::Excel}) {
        if (extension == KindExtension(kind) || extension + u'x' == KindExtension(kind))
            return kind;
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
