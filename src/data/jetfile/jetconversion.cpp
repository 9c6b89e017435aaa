/*
 * Has a separate program read an old database file and turns its answers into a summary or a
 * conversion report. `Reader` starts the program, and its `Result` reads one JSON object per line:
 * progress, an error or the final result. Errors become a `DbError`, while a cancelled run gives
 * no value. `ConvertJetFile` also makes sure that the source didn't change during the work.
 */
#include "data/jetfile/jetconversion.h"

#include "data/dberror.h"
#include "data/jetfile/readerprocess.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace {

using Progress = std::function<bool(int percent, const QString& table)>;

DbError Failure(const QString& text) {
    return {DbError::Kind::Other, text};
}

/// The process that reads the file. It ends with this object.
class Reader {
public:
    explicit Reader(const QStringList& arguments) {
        m_process.setStandardErrorFile(QProcess::nullDevice());
        // On Linux this link leads to the running executable. The reader is thus taken from the
        // same directory, whatever the working directory or PATH is.
        const QFileInfo own(QFile::symLinkTarget(u"/proc/self/exe"_s));
        m_process.start(own.dir().filePath(ReaderWords::program), arguments);
        if (!m_process.waitForStarted())
            throw Failure(
                u"Не удаётся запустить программу \"%1\", которая читает старые базы данных. "
                u"Установите программу заново."_s.arg(m_process.program()));
    }
    ~Reader() {
        // The reader may still be at work when the caller cancels or an error is thrown. Waiting
        // after the kill lets it end before the caller goes on.
        m_process.kill();
        m_process.waitForFinished();
    }
    Q_DISABLE_COPY_MOVE(Reader)

    /// Returns no value when `progress` cancels the work.
    std::optional<QJsonObject> Result(const Progress& progress) {
        // In milliseconds. `progress` is asked about this often even while the reader is silent,
        // so that cancelling takes effect soon.
        constexpr int interval = 100;
        int percent = 0;
        QString table;
        while (progress(percent, table)) {
            // Must be read before the lines. If the reader ends just after this, its last lines
            // are still read below, and only the next round, with nothing left to read, reports a
            // failure.
            const bool isRunning = m_process.state() != QProcess::NotRunning;
            if (isRunning && !m_process.canReadLine())
                m_process.waitForReadyRead(interval);
            while (m_process.canReadLine()) {
                const QJsonObject answer = QJsonDocument::fromJson(m_process.readLine()).object();
                if (answer.contains(ReaderWords::error))
                    throw Failure(answer[ReaderWords::error].toString());
                if (answer.contains(ReaderWords::result))
                    return answer[ReaderWords::result].toObject();
                // Any other line is progress. The loop reads all waiting lines first, so
                // `progress` sees only the latest state.
                percent = answer[ReaderWords::percent].toInt();
                table = answer[ReaderWords::table].toString();
            }
            // The reader ended without a result or an error, for instance by a crash, which is
            // taken as a sign of a damaged file.
            if (!isRunning)
                throw Failure(
                    u"Файл повреждён: прочитать его не удалось. Восстановите его в программе, "
                    u"которой он создан, или возьмите его резервную копию."_s);
        }
        // Reached only when `progress` returned false.
        return {};
    }

private:
    QProcess m_process;
};

}  // namespace

// The counterpart of `ToJson`: the names, and the order within the arrays of three, must agree in
// both. Missing entries give empty lists, empty texts or 0 instead of an error.
JetConversion JetConversion::FromJson(const QJsonObject& json) {
    JetConversion conversion;
    for (const QJsonValue& value : json["tables"_L1].toArray()) {
        const QJsonObject table = value.toObject();
        conversion.tables.push_back({.name = table["name"_L1].toString(),
                                     .oldRows = table["old"_L1].toInteger(),
                                     .newRows = table["new"_L1].toInteger()});
    }
    for (const QJsonValue& value : json["defaults"_L1].toArray())
        conversion.defaults.push_back(
            {value[0].toString(), value[1].toString(), value[2].toString()});
    for (const QJsonValue& value : json["lostColumns"_L1].toArray())
        conversion.lostColumns.push_back(
            {value[0].toString(), value[1].toString(), value[2].toString()});
    conversion.views = json["views"_L1].toVariant().toStringList();
    conversion.losses = json["losses"_L1].toVariant().toStringList();
    return conversion;
}

QJsonObject JetConversion::ToJson() const {
    QJsonArray all;
    for (const Table& table : tables)
        all += QJsonObject{
            {"name"_L1, table.name}, {"old"_L1, table.oldRows}, {"new"_L1, table.newRows}};
    QJsonArray calculated;
    for (const auto& [table, column, expression] : defaults)
        calculated += QJsonArray{table, column, expression};
    QJsonArray lost;
    for (const auto& [view, column, formula] : lostColumns)
        lost += QJsonArray{view, column, formula};
    return {{"tables"_L1, all},
            {"defaults"_L1, calculated},
            {"lostColumns"_L1, lost},
            {"views"_L1, QJsonArray::fromStringList(views)},
            {"losses"_L1, QJsonArray::fromStringList(losses)}};
}

JetSummary ReadJetSummary(const QString& path) {
    // This never cancels, so `Result` either throws or returns a value, and `value()` below can't
    // fail.
    const auto wait = [](int, const QString&) { return true; };
    const QJsonObject summary =
        Reader({ReaderWords::summary, QFileInfo(path).absoluteFilePath()}).Result(wait).value();
    return {.tables = summary[ReaderWords::tables].toVariant().toStringList(),
            .owner = summary[ReaderWords::owner].toString()};
}

std::optional<JetConversion> ConvertJetFile(const QString& source, const QString& target,
                                            const Progress& progress) {
    const auto version = [&] {
        // Created anew at each call, because a `QFileInfo` keeps the time and size that it has
        // once read.
        QFileInfo file(source);
        return std::pair(file.lastModified(), file.size());
    };
    // Has to be taken before the reader starts, or a change during its first moments would go
    // unnoticed.
    const auto before = version();
    const QStringList arguments = {ReaderWords::copy, QFileInfo(source).absoluteFilePath(), target};
    const std::optional<QJsonObject> result = Reader(arguments).Result(progress);
    if (!result)
        return {};
    // A file that was written to while it was read could give a mixture of old and new data, so
    // the result is dropped even though the reader reported success.
    if (version() != before)
        throw Failure(
            u"Файл \"%1\" изменила другая программа, пока его читали. Закройте его там и "
            u"повторите."_s.arg(source));
    return JetConversion::FromJson(*result);
}
