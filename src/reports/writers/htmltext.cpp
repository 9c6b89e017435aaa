/*
 * Turns text into HTML and a page into bytes. EncodeHtml follows the character set that the page
 * declares, first for the whole page at once and only after an error character by character.
 * SaveHtml writes its result.
 */
#include "reports/writers/htmltext.h"

#include "formats/encoding.h"
#include "formats/package/package.h"

#include <QHash>
#include <QRegularExpression>
#include <QStringEncoder>

using namespace Qt::StringLiterals;

namespace {

QByteArray DeclaredCharset(const QString& page) {
    static const QRegularExpression declaration(uR"(<meta\s[^>]*charset\s*=\s*["']?([\w-]+))"_s,
                                                QRegularExpression::CaseInsensitiveOption);
    return declaration.match(page).captured(1).toLatin1();
}

QByteArray EncodeCharacter(char32_t character, const QByteArray& charset) {
    // A new encoder for each call, so that hasError tells about this character alone.
    QStringEncoder encoder(charset.constData());
    const QByteArray bytes = encoder.encode(QString::fromUcs4(&character, 1));
    return encoder.hasError() ? "&#" + QByteArray::number(uint(character)) + ';' : bytes;
}

}  // namespace

QString EscapeHtml(QStringView text) {
    QString escaped;
    escaped.reserve(text.size());
    // Tabs and line breaks count as white space and stay.
    for (const QChar character : text) {
        if (character == u'&')
            escaped += u"&amp;";
        else if (character == u'<')
            escaped += u"&lt;";
        else if (character == u'>')
            escaped += u"&gt;";
        else if (character == u'"')
            escaped += u"&quot;";
        else if (character >= u' ' || character.isSpace())
            escaped += character;
    }
    return escaped;
}

QByteArray EncodeHtml(const QString& page) {
    const QByteArray charset = DeclaredCharset(page);
    // A name that Qt can't encode to is treated like a missing one.
    if (charset.isEmpty() || !QStringEncoder(charset.constData()).isValid())
        return Utf8Mark + page.toUtf8();

    QStringEncoder encoder(charset.constData());
    QByteArray bytes = encoder.encode(page);
    if (!encoder.hasError())
        return bytes;

    bytes.clear();
    QHash<uint, QByteArray> known;
    // Code points rather than UTF-16 units, so that a surrogate pair becomes one reference:
    // U+1F600 gets the number 128512. An entry is empty until its character is first met.
    for (const uint character : page.toUcs4()) {
        QByteArray& encoded = known[character];
        if (encoded.isEmpty())
            encoded = EncodeCharacter(character, charset);
        bytes += encoded;
    }
    return bytes;
}

void SaveHtml(const QString& page, const OutputFile& file) {
    WriteDocumentFile(file, EncodeHtml(page));
}
