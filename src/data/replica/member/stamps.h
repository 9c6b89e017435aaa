#pragma once

#include <QByteArray>

#include <compare>
#include <vector>

namespace Replica {

/// Returns a number that no other file draws.
qint64 RandomId();
/// Returns the number that every file derives from these bytes.
qint64 IdOf(const QByteArray& bytes);

/// Names one version of a row. Of two versions the greater wins: the one that was changed across
/// more exchanges, then a row over a deletion, then the later one. So a wrong clock can pick
/// another winner, but every file picks the same.
struct Stamp {
    quint32 generation = 0;
    bool alive = false;
    qint64 time = 0;  ///< in milliseconds since 1970
    qint64 random = 0;

    auto operator<=>(const Stamp&) const = default;
};

/// All versions of one row that a file has seen. The greatest is the one that it holds.
class Stamps {
public:
    static Stamps FromBytes(QByteArrayView bytes);
    QByteArray ToBytes() const;

    bool IsEmpty() const { return m_stamps.empty(); }
    /// Without stamps it returns one that is less than any other.
    Stamp Greatest() const { return IsEmpty() ? Stamp() : m_stamps.back(); }
    bool Contains(const Stamp& stamp) const;
    bool Includes(const Stamps& other) const;

    /// Adds the stamp of a version that follows all others.
    void AddVersion(bool alive, qint64 time);
    Stamps United(const Stamps& other) const;

private:
    std::vector<Stamp> m_stamps;  ///< ascending
};

}  // namespace Replica
