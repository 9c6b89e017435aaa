/*
 * Turns named lists of rows into text and back, and lets the user pick the file to write or read.
 * `FromText` and `ToText` are counterparts: the blank lines that one puts between lists are
 * skipped by the other. The saving and loading functions ask the host for a path, do the file work
 * and show a `FileError` to the user instead of passing it on.
 */
#include "grid/dialogs/listfile.h"

#include "db/choices.h"
#include "db/host.h"
#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/text/replace.h"

using namespace Qt::StringLiterals;

ListFile ListFile::FromText(const QString& text) {
    ListFile file;
    for (const QString& line : ReplaceLineBreaks(text, u"\n"_s).split(u'\n')) {
        // A "|" makes the line a row even within brackets: "[a|b]" is a row, while "[a]" starts a
        // list named "a".
        const bool isName = IsEnclosedOnce(line, u"[", u"]") && !line.contains(u'|');
        if (isName)
            file.sections.push_back({line.sliced(1).chopped(1)});
        else if (!line.trimmed().isEmpty()) {
            if (file.sections.empty())
                file.sections.emplace_back();
            file.sections.back().rows += line;
        }
    }
    return file;
}

QString ListFile::ToText() const {
    QStringList texts;
    for (const Section& section : sections) {
        // A list without rows is left out, name and all, so it is gone when the file is read back.
        if (section.rows.isEmpty())
            continue;
        QString text = section.name.isEmpty() ? QString() : u'[' + section.name + u"]\r\n"_s;
        // A row must stay on one line, since `FromText` takes each line for a row of its own.
        for (const QString& row : section.rows)
            text += ReplaceLineBreaks(row, u" "_s) + u"\r\n"_s;
        texts += text;
    }
    return texts.join(u"\r\n"_s);
}

QStringList ListFile::Rows(const QString& name) const {
    // A sole unnamed list answers to whatever name is asked for. Of two lists with the same name
    // the first wins.
    for (const Section& section : sections) {
        if (section.name.compare(name, Qt::CaseInsensitive) == 0 ||
            (section.name.isEmpty() && sections.size() == 1))
            return section.rows;
    }
    return {};
}

namespace {

const QString anyFile = u"Все файлы (*.*)|*.*"_s;

}  // namespace

bool SaveListFile(const ListFile& lists, const QString& fileName) {
    const QString path =
        Host::Installed().ChooseFileToSave({.title = {}, .fileName = fileName, .filter = anyFile});
    if (path.isEmpty())
        return false;
    try {
        // The dialog has asked already whether to replace the file.
        FileReplacement file(OutputFile::Own(path));
        file.Write(lists.ToText().toUtf8());
        file.Commit();
        return true;
    } catch (const FileError& error) {
        Messages::Installed().ShowErrorMessage(u"SaveListFile"_s, error);
        return false;
    }
}

std::optional<NamedListFile> LoadListFile() {
    const QString path = Host::Installed().ChooseFileToOpen({.title = {}, .filter = anyFile});
    if (path.isEmpty())
        return {};
    try {
        // A file with nothing but blank lines still gives a result, one without sections.
        return NamedListFile{GetFileNameOfPath(path, true), ListFile::FromText(ReadTextFile(path))};
    } catch (const FileError& error) {
        Messages::Installed().ShowErrorMessage(u"LoadListFile"_s, error);
        return {};
    }
}
