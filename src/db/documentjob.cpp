/*
 * Reports the making of documents to the user: errors become messages, and the status line shows
 * start, progress and end.
 */
#include "db/documentjob.h"

#include "db/host.h"
#include "util/files/fileerror.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int ProgressMilliseconds = 250;

}  // namespace

bool RunDocumentJob(const QString& place, const std::function<void()>& work) {
    Messages& messages = Messages::Installed();
    bool done = false;
    try {
        work();
        done = true;
    } catch (const FileError& error) {
        messages.ShowMessage(error.Text(), Messages::Icon::Critical);
    } catch (const std::exception& error) {
        messages.ShowErrorMessage(place, error);
    }
    // Reached after a failure too, so the status doesn't stay at the last percentage.
    messages.ShowStatus(u"Готово"_s);
    return done;
}

void OpenDocument(const QString& file) {
    Messages::Installed().ShowStatus(u"Запускаем..."_s);
    Host::Installed().OpenFileInShell(file, {});
}

RunProgress::RunProgress(const QString& text, qint64 count) : m_text(text), m_count(count) {
    Messages::Installed().ShowStatus(text);
    m_sinceShown.start();
}

void RunProgress::Show(qint64 done) {
    if (m_sinceShown.elapsed() < ProgressMilliseconds)
        return;
    // With a count of 200, Show(50) appends (25%). The count must not be 0 here. The number goes
    // into the suffix alone, so a percent sign in the text stays as it is.
    Messages::Installed().ShowStatus(m_text + u" (%1%)"_s.arg(done * 100 / m_count));
    m_sinceShown.restart();
}
