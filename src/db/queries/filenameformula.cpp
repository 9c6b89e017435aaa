/*
 * Evaluates formulas over a record and makes file names or paths of their values.
 * BuildFileNameByFormula treats the whole value as one name and falls back on the table and the
 * key. BuildPathByFormula replaces the slashes written in the formula by random marks, evaluates
 * it and splits the value at the marks, so a slash from a record stays inside its part and is
 * cleaned with it. The last two functions only write formulas and evaluate nothing.
 */
#include "db/queries/filenameformula.h"

#include "db/cdb.h"
#include "db/rows/rowsearch.h"
#include "db/tables/fields.h"
#include "sql/text/references.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QString Cleaned(const QString& text) {
    return CleanFileName(text, {.colonReplacement = u"_"_s});
}

/// The year in "Счёт от 05.03.2024" is no extension.
QString WithExtension(const QString& name, const QString& extension) {
    // An ending has three or four characters after the dot and starts with a letter: ".docx" and
    // ".mp3" count, ".2024" does not. A shorter one such as ".7z" is recognised only when it is
    // the extension asked for.
    static const QRegularExpression ending(uR"(\.[A-Za-z][A-Za-z0-9]{2,3}$)"_s);
    return name.contains(ending) || name.endsWith(extension) ? name : name + extension;
}

/// Returns an empty text when nothing but dots would stand before the extension.
QString FileNameOf(const QString& value, const QString& extension) {
    const QString name = WithExtension(Cleaned(value), extension);
    const QString stem = name.left(name.lastIndexOf(u'.'));
    // An empty value with ".docx" has the stem "", where 0 dots equal 0 characters. Both callers
    // take the empty result as a sign that the formula gave no name.
    return stem.count(u'.') == stem.size() ? QString() : name;
}

QString InFolder(const QString& folder, const QString& name) {
    return CombinePath(folder.isEmpty() ? GetDataFolder() : folder, name);
}

QString TableNameOf(const RowSource& rows) {
    return rows.Caption().isEmpty() ? rows.Table() : rows.Caption();
}

void Tell(const QString& error, TellFault tell) {
    const QString text = u"Имя файла по формуле не построилось: ОШИБКА В ФОРМУЛЕ"_s;
    if (tell == TellFault::InStatusBar)
        Messages::Installed().ShowNotice(text, 4);
    else if (tell == TellFault::InBox)
        Messages::Installed().ShowMessage(text + u"\n\n"_s + error, Messages::Icon::Warning);
}

QString WithConstants(const QString& formula) {
    const auto valueOf = [](const Reference& reference) -> std::optional<QString> {
        const QString constant = CDb::Instance().GetGlobalConstant(reference.field);
        if (constant.isEmpty() || !reference.table.isEmpty())
            return {};
        // The constant goes in as a quoted literal, so that Mark, which runs later, finds its
        // slashes like those written in the formula.
        return QuoteValue(constant);
    };
    return SubstituteReferences(formula, valueOf, {.brackets = ReferenceBrackets::Angle});
}

/// Stands in for what the formula itself says about folders while it is evaluated. The marks are
/// random, so that no record can hold them.
struct FolderMarks {
    const QString slash = RandomText(12, 12, false, true);
    const QString up = RandomText(12, 12, false, true);

    QString Mark(const QString& formula) const {
        // Names in brackets, and a lone slash that is a function's argument, are passed over.
        static const QRegularExpression literals(
            uR"(\[[^\]]*\]|,\s*['"][/\\]['"](?=\s*[,)])|('[^']*'|"[^"]*"))"_s);
        QString marked;
        qsizetype done = 0;
        for (const QRegularExpressionMatch& match : literals.globalMatch(formula)) {
            // Only the third alternative fills group 1. The first two match just to use up their
            // text, so that no quote inside them starts a literal.
            if (match.capturedStart(1) < 0)
                continue;
            marked += formula.sliced(done, match.capturedStart(1) - done);
            // The order matters: backslashes become "/" first so that "..\" is found too, and
            // "../" must be replaced before its slash turns into a mark. '..\a/' becomes '../a/',
            // then up, slash, "a", slash.
            marked += match.captured(1)
                          .replace(u'\\', u'/')
                          .replace(u"../"_s, up + u'/')
                          .replace(u'/', slash);
            done = match.capturedEnd(1);
        }
        return marked + formula.sliced(done);
    }

    QString FolderOf(const QString& part) const {
        if (part == up)
            return u".."_s;
        const QString name = Cleaned(part).replace(up, u".."_s);
        // Only a ".." written in the formula may lead to the parent folder. One that comes from a
        // record's value becomes "_".
        return name == u".." ? u"_"_s : name;
    }
};

QString FormulaOf(const QString& field, const RowSource& rows, const QString& extension) {
    // Without a suitable field the first column names the file, and ID when the rows have no
    // columns.
    const QString first = rows.Columns().empty() ? u"ID"_s : rows.Columns().front().field;
    return u"[%1] & '%2'"_s.arg(field.isEmpty() ? first : field, extension);
}

}  // namespace

QString BuildFileNameByFormula(const QString& formula, const QString& folder,
                               const SourceRecord& record, const QString& extension,
                               TellFault tell) {
    // A faulty formula is reported but doesn't end the work: an empty value leads to the fallback
    // name below.
    const FormulaResult result = record.Evaluate(formula);
    if (!result.error.isEmpty())
        Tell(result.error, tell);
    const QString name = FileNameOf(result.value, extension);
    const QString key = Values::ToText(record.Key());
    // For the caption "Orders" and the key 12 this is "Orders 12". Trimming removes the space that
    // an empty key leaves.
    const QString ownName = Cleaned((TableNameOf(record.Source()) + u' ' + key).trimmed());
    return InFolder(folder, name.isEmpty() ? ownName + extension : name);
}

QString BuildFileNameByFormula(const QString& formula, const QString& folder, const RowSource& rows,
                               const QString& extension, TellFault tell) {
    const std::optional<SourceRecord> record = formula.isEmpty() ? std::nullopt : rows.Current();
    return record ? BuildFileNameByFormula(formula, folder, *record, extension, tell)
                  : InFolder(folder, Cleaned(TableNameOf(rows)) + extension);
}

FormulaResult BuildPathByFormula(const QString& formula, const SourceRecord& record,
                                 const QString& extension) {
    const FolderMarks marks;
    const QString marked = marks.Mark(WithConstants(formula));
    const FormulaResult result = record.Evaluate(marked);
    // With "A/B" as LastName, "'/srv/cards/' & [LastName] & '/a.docx'" gives the parts "", "srv",
    // "cards", "A/B" and "a.docx". There is at least one part, so takeLast always finds a name,
    // and the folders remain.
    QStringList parts = result.value.split(marks.slash);
    const QString name = FileNameOf(parts.takeLast(), extension);
    if (name.isEmpty())
        return {.error = result.error};

    // An empty value at the beginning must not move the file to the root of the disk.
    const bool beginsWithValue = marked.trimmed().startsWith(u'[');
    QString path;
    for (const QString& part : parts) {
        // A drive such as "C:" is accepted only at the start, and not when the formula begins with
        // a field. It skips the cleaning, which would turn its colon into "_".
        const bool isDrive = path.isEmpty() && !beginsWithValue && IsDrivePath(part + u'/');
        const QString folder = isDrive ? part : marks.FolderOf(part);
        // An empty part adds a slash only at the very start, which keeps "/srv" absolute. Later
        // ones are dropped, so an empty value between two slashes adds no folder.
        if (!folder.isEmpty() || (path.isEmpty() && part.isEmpty() && !beginsWithValue))
            path += folder + u'/';
    }
    return {path + name};
}

QString NumberFileFormula(const RowSource& rows, const QString& extension) {
    const std::optional<SourceRecord> record = rows.Current();
    return FormulaOf(record ? GetExampleFieldName(record->Rows()) : QString(), rows, extension);
}

QString TextFileFormula(const RowSource& rows, const QString& extension) {
    const std::optional<SourceRecord> record = rows.Current();
    return FormulaOf(record ? GetTextFieldNames(record->Rows()) : QString(), rows, extension);
}
