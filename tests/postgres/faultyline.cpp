/*
 * Relays bytes between programs and the PostgreSQL cluster over Unix sockets, and spoils the next
 * commit in the way that was armed. One thread runs the loop in `Run`, which accepts programs,
 * opens a second connection to the cluster for each, and moves data both ways. Callers reach that
 * thread through atomic members, so the lines themselves need no lock. A fault is picked up when a
 * commit passes, acted on as data arrives from either side, and finished by `EndFault`, which is
 * called for each line on every turn.
 */
#include "postgres/faultyline.h"

#include "postgres/postgresdatabase.h"

#include <QElapsedTimer>
#include <QFile>

#include <array>
#include <list>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// PostgreSQL clients that get a folder as their host look for a socket of this name in it. Both
// sides of the line use it, so a program only has to swap the folder.
constexpr char socketName[] = "/.s.PGSQL.5432";

sockaddr_un AddressIn(const QString& folder) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    const QByteArray path = folder.toLocal8Bit() + socketName;
    // At most one byte less than the field is copied, so the zeros from the initialization end the
    // path.
    memcpy(address.sun_path, path.constData(),
           std::min(size_t(path.size()), sizeof address.sun_path - 1));
    return address;
}

/// One connection of a program, and the one that was made for it to the cluster.
struct Line {
    explicit Line(int accepted)
        : program(accepted), cluster(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        const sockaddr_un address = AddressIn(PostgresDatabase::Server());
        // Without a cluster behind it the line is over at once: `IsOver` finds no program and
        // nothing held.
        if (connect(cluster, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
            Break();
    }
    ~Line() {
        Break();
        Close(cluster);
    }
    Q_DISABLE_COPY_MOVE(Line)

    static void Close(int& end) {
        if (end >= 0)
            close(std::exchange(end, -1));
    }
    void Break() { Close(program); }
    bool IsOver() const { return cluster < 0 || (program < 0 && held.isEmpty()); }

    /// Reads what has come, and ends the line when the sender has left.
    QByteArray Read(int end) {
        std::array<char, 65536> piece;
        const ssize_t length = recv(end, piece.data(), piece.size(), MSG_DONTWAIT);
        // Zero means that the sender has closed its end, while EAGAIN and EINTR only mean that
        // there is nothing to read now. The cluster's end stays open as long as a commit is held
        // for it.
        if (length == 0 || (length < 0 && errno != EAGAIN && errno != EINTR)) {
            Break();
            if (held.isEmpty())
                Close(cluster);
        }
        // A failed read gives -1, and QByteArray would take a negative size as an order to search
        // for a terminating zero.
        return {piece.data(), std::max<qsizetype>(length, 0)};
    }
    static void Write(int end, const QByteArray& data) {
        for (qsizetype sent = 0; end >= 0 && sent < data.size();) {
            const ssize_t length =
                send(end, data.constData() + sent, data.size() - sent, MSG_NOSIGNAL);
            if (length <= 0)
                return;
            sent += length;
        }
    }

    void FromProgram(std::atomic<FaultyLine::Fault>& next) {
        const QByteArray data = Read(program);
        if (data.isEmpty() || isFrozen)
            return;
        // The exchange disarms the fault, so it strikes a single commit on a single line. The
        // search minds the case, so the table name `MSysCommits` does not count as a commit.
        if (data.contains("COMMIT")) {
            fault = next.exchange(FaultyLine::None);
            sinceCommit.start();
        }
        if (fault == FaultyLine::Slow || fault == FaultyLine::Late)
            held = data;
        // A late line loses its program here but keeps the cluster, and the held data keeps
        // `IsOver` false until `EndFault` has sent it.
        if (fault == FaultyLine::CutBefore || fault == FaultyLine::Late)
            Break();
        if (fault == FaultyLine::CutBefore)
            Close(cluster);
        else if (held.isEmpty())
            Write(cluster, data);
    }
    void FromCluster() {
        const QByteArray data = Read(cluster);
        if (data.isEmpty() || isFrozen || fault == FaultyLine::Silent)
            return;
        // After this `program` is -1, so the write below sends nothing.
        if (fault == FaultyLine::CutAfter)
            Break();
        Write(program, data);
    }
    void EndFault() {
        if (fault == FaultyLine::Silent && sinceCommit.elapsed() > 2000)
            Break();
        // Data is held only after a commit has started the timer, so the elapsed time is valid
        // here.
        if (held.isEmpty() || sinceCommit.elapsed() < 200)
            return;
        Write(cluster, std::exchange(held, {}));
        // The server drops a commit that it has not read when the line ends.
        if (fault == FaultyLine::Late) {
            pollfd answer{cluster, POLLIN, 0};
            poll(&answer, 1, 5000);
        }
        fault = FaultyLine::None;
    }

    int program;
    int cluster;
    FaultyLine::Fault fault = FaultyLine::None;
    bool isFrozen = false;
    QByteArray held;
    QElapsedTimer sinceCommit;
};

}  // namespace

FaultyLine::FaultyLine() : m_listener(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    const sockaddr_un address = AddressIn(m_folder.path());
    if (bind(m_listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        listen(m_listener, 20) != 0)
        throw std::runtime_error("The line to PostgreSQL can't be laid");
    m_thread = std::thread([this] { Run(); });
}

FaultyLine::~FaultyLine() {
    // The thread must be gone before the listener is closed, because it polls that descriptor
    // until its loop ends.
    m_ends = true;
    m_thread.join();
    close(m_listener);
}

void FaultyLine::Run() {
    std::list<Line> lines;
    while (!m_ends) {
        std::vector<pollfd> ends{{m_listener, POLLIN, 0}};
        for (const Line& line : lines) {
            // An end that is already closed is -1, which poll skips without events. So every line
            // takes exactly two places.
            ends.push_back({line.program, POLLIN, 0});
            ends.push_back({line.cluster, POLLIN, 0});
        }
        // The short timeout lets delayed faults, freezing and the end of the loop take effect
        // without any traffic.
        poll(ends.data(), ends.size(), 5);
        if (m_freezes.exchange(false)) {
            for (Line& line : lines)
                line.isFrozen = true;
        }
        size_t at = 1;
        for (Line& line : lines) {
            // The index moves on even when the event is not handled, which keeps it in step with
            // the list. The descriptor is checked again because handling the program's data may
            // have closed the cluster's end.
            if (ends[at++].revents != 0 && line.program >= 0)
                line.FromProgram(m_fault);
            if (ends[at++].revents != 0 && line.cluster >= 0)
                line.FromCluster();
            line.EndFault();
        }
        lines.remove_if([](const Line& line) { return line.IsOver(); });
        if (ends[0].revents != 0) {
            const int program = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
            if (m_isUnplugged)
                close(program);
            else if (program >= 0)
                lines.emplace_back(program);
        }
    }
}
