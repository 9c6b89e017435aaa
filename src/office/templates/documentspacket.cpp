/*
 * Keeps a list of documents for each user and table, and makes them for one record. The list
 * travels as text through Load, FromText and FromRows, and back through ToRows, ToText and Store.
 * NameFiles has to run before Make when there are formulas, since Make looks only at the file
 * names. Make settles all output paths, asks about them together, then writes the documents one by
 * one and saves their names into the record.
 */
#include "office/templates/documentspacket.h"

#include "db/cdb.h"
#include "db/queries/filenameformula.h"
#include "db/upkeep/folders.h"
#include "office/templates/documentfiles.h"
#include "office/templates/filenamefield.h"
#include "office/templates/templatechoices.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/text/numbers.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

// FromRows reads row[0] to row[5], so this count has to follow the members of PacketDocument.
constexpr RowShape DocumentShape{.fields = 6};

// For user 7 and the table qdfMain this is "7.qdfMain.Documents".
QString SettingOf(const QString& table) {
    return u"%1.%2.Documents"_s.arg(CDb::Instance().UserID()).arg(table);
}

// Make collects its paths through this function, so the user is asked about the name with its
// final ending, such as "5.docx" for a typed "5.doc".
QString PathOf(const PacketDocument& document) {
    return WithEndingOfTemplate(FullDocumentPath(document.file), document.templateName);
}

/// Returns the file to link: the one that was written, or an empty text after a failure or when the
/// user kept the old one.
QString MakeOne(const PacketDocument& document, const SourceRecord& record, const QString& file,
                const std::optional<OutputFile>& output) {
    const std::optional<DocumentKind> kind = KindOfTemplate(document.templateName);
    if (!kind) {
        TellUnknownKind(document.templateName);
        // Nothing is written from such a template, but a file that already lies at this path is
        // still returned, and Make then saves its name in the record.
        return QFileInfo(file).isFile() ? file : QString();
    }
    // A formula may name a folder inside it, and the writers make only the last folder.
    if (file.startsWith(GetDocumentsFolder()))
        QDir().mkdir(GetDocumentsFolder());
    const bool isHtml = kind == DocumentKind::Html;
    return MakeOrKeepDocument(record,
                              {.table = record.DbTable(),
                               .kind = *kind,
                               .templateName = document.templateName,
                               .output = file,
                               .openAfter = document.openAfter,
                               .subTableHeaders = isHtml,
                               .subTableFooters = isHtml},
                              output);
}

}  // namespace

DocumentsPacket DocumentsPacket::FromText(const QString& text) {
    // A text of fewer than two characters gives an empty list.
    if (text.size() < 2)
        return {};
    // One "\r" anywhere makes "\r" the separator, and each "~" is then an ordinary character.
    // Without it "~" parts the rows. Line feeds are dropped first, so "\r\n" works like "\r".
    const QChar separator = text.contains(u'\r') ? u'\r' : u'~';
    TextRows rows;
    for (const QString& line : QString(text).remove(u'\n').split(separator))
        rows += TextRowFromText(line, DocumentShape);
    return FromRows(rows);
}

QString DocumentsPacket::ToText() const {
    // A "~" from a record would split a list of one row. A name that a formula gave is worked out
    // again before it is used, so nothing is lost.
    DocumentsPacket stored = *this;
    for (PacketDocument& document : stored.documents) {
        if (!document.fileFormula.isEmpty())
            document.file.replace(u'~', u'_');
    }
    return TextRowsToText(stored.ToRows(), u"\r"_s);
}

// The positions here must match those in ToRows, and texts already stored on users' machines
// follow them too. Reordering them would put old values into the wrong members.
DocumentsPacket DocumentsPacket::FromRows(const TextRows& rows) {
    DocumentsPacket packet;
    for (const TextRow& row : rows)
        packet.documents.push_back(
            {TextToBoolean(row[0]), row[1], row[2], row[3], TextToBoolean(row[4]), row[5]});
    return packet;
}

TextRows DocumentsPacket::ToRows() const {
    TextRows rows;
    for (const PacketDocument& each : documents)
        rows += TextRow{
            QString::number(each.turnOn),    each.templateName,       each.file, each.fileFormula,
            QString::number(each.openAfter), each.saveFileNameInField};
    return rows;
}

DocumentsPacket DocumentsPacket::Load(const QString& table) {
    return FromText(GetRegSetting(SettingOf(table)));
}

void DocumentsPacket::Store(const QString& table) const {
    SaveRegSetting(SettingOf(table), ToText());
}

std::optional<DocumentsPacket::NameProblem> DocumentsPacket::NameFiles(const SourceRecord& record) {
    std::optional<NameProblem> problem;
    // Documents that are turned off get their names as well, but a failure there is not reported.
    // The loop goes on after a problem, so later documents are still named.
    for (int i = 0; i < std::ssize(documents); ++i) {
        PacketDocument& document = documents[i];
        if (document.fileFormula.trimmed().isEmpty())
            continue;
        const FormulaResult path =
            BuildPathByFormula(document.fileFormula, record, ExtensionOf(document.templateName));
        if (!path.value.isEmpty())
            document.file = FullDocumentPath(path.value);
        else if (document.turnOn && !problem)
            problem = {i, u"ОШИБКА ГЕНЕРАЦИИ ИМЕНИ ФАЙЛА: "_s +
                              (path.error.isEmpty() ? u"формула дает пустое имя"_s : path.error)};
    }
    return problem;
}

// Works in two passes. `files` has an entry for each document, empty for one to be skipped, while
// `written` holds only the paths that a writer will produce.
bool DocumentsPacket::Make(const SourceRecord& record) const {
    RunFileNames names;
    QStringList files;
    QStringList written;
    for (const PacketDocument& document : documents) {
        const bool isMade = document.turnOn && !document.file.trimmed().isEmpty();
        const bool isWritten = isMade && KindOfTemplate(document.templateName);
        // Only documents of a known kind take a name from the run. Two of them with "5.docx" get
        // "5.docx" and "5 (2).docx", while one with an unknown template keeps its path and uses up
        // no number.
        files += isWritten ? names.Take(PathOf(document)) : isMade ? PathOf(document) : QString();
        if (isWritten)
            written += files.last();
    }
    const std::vector<std::optional<OutputFile>> outputs = OutputFile::Ask(written);
    bool stored = false;
    for (size_t i = 0; i < documents.size(); ++i) {
        if (files[i].isEmpty())
            continue;
        // The positions in `written` differ from those in `documents`. With templates ".docx",
        // ".txt" and ".xlsx" the third document has index 1 here. Take has made the written paths
        // distinct, so each finds its own answer; this relies on Ask returning one answer for each
        // path, in order.
        const qsizetype asked = written.indexOf(files[i]);
        const auto output = asked < 0 ? std::nullopt : outputs[asked];
        if (const QString file = MakeOne(documents[i], record, files[i], output); !file.isEmpty())
            stored |= SavePacketFileName(file, documents[i].saveFileNameInField, record);
    }
    return stored;
}
