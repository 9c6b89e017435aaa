#pragma once

#include <QByteArray>
#include <QFile>
#include <QString>

#include <mdbtools.h>
#include <memory>
#include <vector>

/// A database in the format of Microsoft Jet, which libmdb reads. A damaged file can crash that
/// library or make it run for ever, so this class may only be used in the process of `ServeReader`.
class JetFile {
public:
    /// Throws when the file is no Jet database, needs a password or is in use.
    explicit JetFile(const QString& path);

    MdbHandle& Handle() const { return *m_handle; }
    bool IsJet3() const { return m_handle->f->jet_version == MDB_VER_JET3; }

    /// Returns the tables of people, without those of the engine.
    std::vector<MdbCatalogEntry*> Tables() const;
    /// Returns a table of the engine, or null when there is none of that name.
    MdbCatalogEntry* SystemTable(QLatin1StringView name) const;

    QString Text(const char* bytes, size_t size);

    /// Must be called regularly while the library works. Without another call the process ends
    /// after that time of computing, since the library then reads in circles.
    static void AllowTenSeconds();
    static void AllowAnyTime();

private:
    struct Closer {
        void operator()(MdbHandle* handle) const { mdb_close(handle); }
    };

    /// Reading pages from memory is much faster, since libmdb jumps about in the file.
    QFile m_source;
    std::unique_ptr<MdbHandle, Closer> m_handle;
    QByteArray m_text;
};

/// Throws the error that the file is damaged. `place` tells where, such as "таблица tblMain".
[[noreturn]] void RefuseDamagedFile(const QString& place = {});
