/*
 * Starts one temporary PostgreSQL cluster per process and makes a new database in it for each
 * `PostgresDatabase`. The first call of `Cluster::Instance` forks a shell, the keeper, which sets
 * up the cluster, runs the server and then waits for the end of its input. That input is a pipe
 * held open by the test process, so the kernel ends it however the process dies, and the keeper
 * then stops the server and deletes the folder. The server's log, written into that folder, also
 * serves to count its starts.
 */
#include "postgres/postgresdatabase.h"

#include "data/connection.h"
#include "postgres/postgrestexts.h"
#include "postgres/postgrestranslation.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QThread>

#include <csignal>
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// Runs the cluster until its standard input ends, which happens however the test process ends.
/// The arguments are the folder, the user and the password.
constexpr char keeperScript[] = R"sh(
trap '' HUP INT TERM
cd "$1" || exit
exec >log 2>&1
bin=$(ls -d /usr/lib/postgresql/*/bin | sort -V | tail -n 1)
printf '%s\n' "$3" >password
if "$bin/initdb" -D data -U "$2" --pwfile=password -A password --no-sync -E UTF8 \
    --locale=C.UTF-8 --locale-provider=icu --icu-locale=ru
then
    "$bin/postgres" -D data -k "$1" -h '' -F -c full_page_writes=off -c synchronous_commit=off \
        -c autovacuum=off -c jit=off -c max_connections=20 -c dynamic_shared_memory_type=mmap &
else
    touch failed
fi
read -r _
kill -QUIT $!
wait
rm -rf "$1"
)sh";

// The server is a folder, which PostgreSQL clients take as the place of a socket. The password is
// left out and has to be handed over separately.
QString ConnectionStringOf(const QString& server, const QString& database) {
    return u"Provider=SQLOLEDB;Data Source=%1;User ID=%2;Initial Catalog=%3"_s.arg(
        server, PostgresDatabase::User(), database);
}

class Cluster {
public:
    static Cluster& Instance() {
        static Cluster cluster;
        return cluster;
    }

    ~Cluster() {
        // Closing the pipe ends the keeper's `read`. Waiting for the keeper then means that the
        // server has stopped and the folder has been dealt with before the process goes on.
        close(m_lifeline);
        waitpid(m_keeper, nullptr, 0);
    }

    QString Folder() const { return m_folder.path(); }

    // Each start logs this message once, so a server that has recovered from one crash gives 2.
    qsizetype Starts() const { return Read(u"log"_s).count("ready to accept connections"); }

    void Run(const QString& sql) const {
        Connection connection;
        connection.OpenServer(ConnectionStringOf(Folder(), u"postgres"_s),
                              PostgresDatabase::Password(), PostgresTexts());
        connection.ExecuteAsWritten(sql);
    }

private:
    Cluster() {
        // The keeper deletes the folder, since the server still uses it until the keeper has
        // stopped it.
        m_folder.setAutoRemove(false);
        Start();
        // Waits up to 12000 times 10 ms, that is two minutes. The keeper creates `failed` when
        // initdb fails, which ends the wait early, and it leaves the log in place for the message
        // below.
        for (int tries = 0; tries < 12000 && !QFile::exists(m_folder.filePath(u"failed"_s));
             ++tries) {
            // The server writes its state on a line of its own in this file, and `ready` means
            // that it accepts connections.
            if (Read(u"data/postmaster.pid"_s).contains("\nready"))
                return;
            QThread::msleep(10);
        }
        throw std::runtime_error("PostgreSQL did not start: " + Read(u"log"_s).toStdString());
    }

    void Start() {
        // These are made before the fork, so the child only has to pass on pointers.
        const QByteArray folder = Folder().toLocal8Bit();
        const QByteArray user = PostgresDatabase::User().toUtf8();
        const QByteArray password = PostgresDatabase::Password().toUtf8();
        // PostgreSQL refuses to run as root.
        const passwd* account = geteuid() == 0 ? getpwnam("nobody") : nullptr;
        int ends[2];
        if ((account && chown(folder, account->pw_uid, account->pw_gid) != 0) ||
            pipe2(ends, O_CLOEXEC) != 0 || (m_keeper = fork()) < 0)
            throw std::runtime_error("PostgreSQL can't be started");
        if (m_keeper == 0) {
            // In a session of its own it outlives a signal to the test's group, and can clean up.
            setsid();
            // The copy made by dup2 does not carry the close-on-exec flag, so the keeper's input
            // survives the exec. The child's copy of the writing end must not, or the input would
            // never end.
            dup2(ends[0], STDIN_FILENO);
            closefrom(STDERR_FILENO + 1);
            // The groups and the group go first, because after setuid the process no longer has
            // the right to change them. If any step fails, the shell is not run with the rights of
            // root.
            if (!account || (setgroups(0, nullptr) == 0 && setgid(account->pw_gid) == 0 &&
                             setuid(account->pw_uid) == 0))
                execl("/bin/sh", "sh", "-c", keeperScript, "sh", folder.constData(),
                      user.constData(), password.constData(), nullptr);
            // Leaves without running the destructors of statics, which belong to the parent.
            _exit(1);
        }
        // The parent keeps just the writing end.
        close(ends[0]);
        m_lifeline = ends[1];
    }

    QByteArray Read(const QString& name) const {
        QFile file(m_folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Not below TMPDIR: the path of a socket must be short, and open to the cluster's user.
    QTemporaryDir m_folder{u"/tmp/orlanda-postgres-XXXXXX"_s};
    pid_t m_keeper = 0;
    int m_lifeline = -1;
};

}  // namespace

PostgresDatabase::PostgresDatabase() {
    static int made = 0;
    // The counter gives `Clinic1`, `Clinic2` and so on. It can start anew in each process because
    // the cluster is new as well.
    m_name = u"Clinic%1"_s.arg(++made);
    Cluster::Instance().Run(u"CREATE DATABASE "_s + StandardName(m_name));
    ForgetPostgresSpellings();
    Connection connection;
    Open(connection);
    connection.ExecuteAsWritten(PostgresHelpers());
}

QString PostgresDatabase::Server() {
    return Cluster::Instance().Folder();
}

QString PostgresDatabase::User() {
    return u"doctor"_s;
}

QString PostgresDatabase::Password() {
    return u"a;Database=x"_s;
}

QString PostgresDatabase::ConnectionString() const {
    return ConnectionStringOf(Server(), m_name);
}

void PostgresDatabase::Open(Connection& connection) const {
    connection.OpenServer(ConnectionString(), Password(), PostgresTexts());
}

void PostgresDatabase::CrashServer() {
    const Cluster& cluster = Cluster::Instance();
    // When one of its processes is killed, the server ends all the others and starts over.
    const qsizetype starts = cluster.Starts();
    Connection victim;
    victim.OpenServer(ConnectionStringOf(Server(), u"postgres"_s), Password(), PostgresTexts());
    const pid_t process = victim.QueryValue(u"SELECT pg_backend_pid()"_s).toInt();
    // The number must be positive, because kill takes 0 for the caller's whole process group and
    // -1 for every process it may signal.
    if (process <= 0 || kill(process, SIGKILL) != 0)
        throw std::runtime_error("PostgreSQL can't be crashed");
    // The server is back when its log shows one more start than before the kill.
    for (int tries = 0; tries < 12000 && cluster.Starts() == starts; ++tries)
        QThread::msleep(10);
}

void PostgresDatabase::CutConnections() const {
    // The statement runs in the database `postgres`, so it does not end its own session. With a
    // timeout of 10000 ms the server waits for each process to go instead of just signalling it.
    Cluster::Instance().Run(
        u"SELECT pg_terminate_backend(pid, 10000) FROM pg_stat_activity WHERE datname = '%1'"_s.arg(
            m_name));
}
