// Runs statements of the dialect on a database file and prints what they give, for developers and
// for tests that compare texts.

#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/file/filebackend.h"
#include "data/jet/parser.h"
#include "util/values/adotype.h"
#include "util/values/date.h"

#include <QFile>
#include <QFileInfo>
#include <QString>

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <iostream>
#include <optional>
#include <string>
#include <string_view>
#include <unistd.h>

namespace {

constexpr char usage[] =
    "Usage: jetsql [--new] FILE [STATEMENT]\n"
    "Runs one statement, or each line of standard input. --new creates the file first.\n";

// Escapes the characters that would break the output's form, so that a row stays on one line and a
// bare tab always parts two columns. The two arrays are matched by index and must keep the same
// order.
void PrintText(std::string_view text) {
    constexpr std::string_view special = "\t\n\r\\";
    constexpr char letters[] = "tnr\\";
    while (!text.empty()) {
        // With nothing special left, find_first_of gives npos, which min cuts to the rest of the
        // text; the loop then ends after this write.
        const size_t length = std::min(text.find_first_of(special), text.size());
        std::fwrite(text.data(), 1, length, stdout);
        text.remove_prefix(length);
        if (!text.empty()) {
            std::putchar('\\');
            std::putchar(letters[special.find(text.front())]);
            text.remove_prefix(1);
        }
    }
}

/// The shortest form that reads back, without an exponent where people would write none.
void PrintNumber(double number) {
    // Both 0.0 and -0.0 print as 0. 0.000001 is still written in full, while 1e15 becomes 1e+15.
    // The longest fixed form, with a sign, five zeros after the point and 17 digits, takes 25
    // characters and fits the buffer.
    const double size = std::abs(number);
    const bool everyday = size == 0 || (size >= 1e-6 && size < 1e15);
    char text[32];
    const auto end =
        std::to_chars(text, std::end(text), number == 0 ? 0.0 : number,
                      everyday ? std::chars_format::fixed : std::chars_format::scientific);
    std::fwrite(text, 1, end.ptr - text, stdout);
}

void PrintDate(double dayNumber) {
    const QDateTime moment = Values::FromDayNumber(dayNumber);
    const QDate date = moment.date();
    const QTime time = moment.time();
    std::printf("%04d-%02d-%02d %02d:%02d:%02d", date.year(), date.month(), date.day(), time.hour(),
                time.minute(), time.second());
}

/// Straight from the file's form: a million rows go by in a moment.
void PrintValue(sqlite3_stmt* row, int column, int type) {
    // Null, blob and text go by what is stored, whatever the column's type; only numbers are then
    // read as dates or Booleans. A Boolean stored as 1 prints as -1.
    const int stored = sqlite3_column_type(row, column);
    const auto bytes = [&](const void* start) {
        // The pointer is fetched as the argument, before this asks for the size. SQLite wants that
        // order, since fetching text may convert the value and change its length.
        return std::string_view(static_cast<const char*>(start), sqlite3_column_bytes(row, column));
    };
    if (stored == SQLITE_NULL) {
        std::fputs("NULL", stdout);
    } else if (stored == SQLITE_BLOB) {
        std::fputs("0x", stdout);
        // Without the cast, a byte such as 0xff would print as ffffffff where char is signed.
        for (const char byte : bytes(sqlite3_column_blob(row, column)))
            std::printf("%02x", static_cast<unsigned char>(byte));
    } else if (stored == SQLITE_TEXT) {
        PrintText(bytes(sqlite3_column_text(row, column)));
    } else if (Ado::IsDate(type)) {
        PrintDate(sqlite3_column_double(row, column));
    } else if (type == Ado::Boolean) {
        std::fputs(sqlite3_column_int64(row, column) != 0 ? "-1" : "0", stdout);
    } else if (stored == SQLITE_INTEGER) {
        std::printf("%lld", sqlite3_column_int64(row, column));
    } else {
        PrintNumber(sqlite3_column_double(row, column));
    }
}

void PrintRows(Connection& connection, const Jet::Tokens& tokens) {
    // Declared first and so released last: the reset object below goes first, then the prepared
    // selection, then this lock, also when a step throws.
    const ReadLock lock(connection);
    const std::shared_ptr<PreparedSelection> prepared = connection.Prepare(tokens);
    const std::vector<Jet::ResultColumn>& columns = prepared->selection.columns;
    // The heading and the rows share this, so they have the same columns in the same order.
    const auto line = [&](const auto& print) {
        for (size_t i = 0; i < columns.size(); ++i) {
            if (i > 0)
                std::putchar('\t');
            print(int(i), columns[i]);
        }
        std::putchar('\n');
    };
    // The heading is printed before the first step, so an empty result still shows its columns,
    // each as name:type.
    line([](int, const Jet::ResultColumn& column) {
        PrintText(column.name.toStdString());
        std::printf(":%d", column.type);
    });
    connection.Bind(prepared->rows, tokens);
    const StatementReset reset(prepared->rows);
    while (prepared->rows.Step())
        line([&](int i, const Jet::ResultColumn& column) {
            PrintValue(prepared->rows.Handle(), i, column.type);
        });
}

// Parsing here only tells a query from other statements. A query prints its rows, anything else
// the number that Execute returns.
void Run(Connection& connection, const QString& statement) {
    const Jet::Tokens tokens(statement);
    if (std::holds_alternative<Jet::Query>(Jet::Parse(tokens)))
        PrintRows(connection, tokens);
    else
        std::printf("%d\n", connection.Execute(statement));
}

// An error thrown by a statement leaves the loop, so the lines after it are not run.
void RunLines(Connection& connection) {
    // Lets cin buffer on its own, which is faster. It must come before the first read, and does no
    // harm to the order of output, as all of that goes through stdio.
    std::ios::sync_with_stdio(false);
    const bool interactive = isatty(STDIN_FILENO);
    std::string line;
    while (std::getline(std::cin, line)) {
        // Trimming also removes the carriage return of a Windows line ending; blank lines are
        // skipped.
        const QString statement = QString::fromStdString(line).trimmed();
        if (!statement.isEmpty())
            Run(connection, statement);
        // Someone typing sees each answer at once, while piped input leaves the output buffered.
        if (interactive)
            std::fflush(stdout);
    }
}

}  // namespace

int main(int count, char** arguments) {
    const bool create = count > 1 && std::strcmp(arguments[1], "--new") == 0;
    const int first = create ? 2 : 1;
    // With --new the file is argument 2 and count must be 3 or 4, otherwise 2 or 3. The count is
    // tested first, so arguments[first] exists when it is read. A leading dash is refused, so a
    // mistyped option is not taken for a file.
    if (count <= first || count > first + 2 || arguments[first][0] == '-') {
        std::fputs(usage, stderr);
        return 2;
    }
    const QString path = QFile::decodeName(arguments[first]);
    try {
        if (create)
            DbFile::Create(path);
        Connection connection;
        connection.Open(QFileInfo(path).absoluteFilePath());
        if (count == first + 2)
            Run(connection, QString::fromUtf8(arguments[first + 1]));
        else
            RunLines(connection);
    } catch (const DbError& error) {
        // Rows printed before the failure come out ahead of the message when both streams go to
        // one place.
        std::fflush(stdout);
        std::fprintf(stderr, "%s %d %s\n", qPrintable(error.KindName()), error.Number(),
                     error.what());
        return 1;
    }
    // Buffered output may fail only now, as on a full disk, and that must not pass for success.
    return std::fflush(stdout) == 0 ? 0 : 1;
}
