/*
 * Computes ids and keeps the version stamps of a row, which travel as a packed byte string. The
 * searches and the union need ascending order, and nothing here sorts, so FromBytes relies on
 * bytes that were written in that order.
 */
#include "data/replica/member/stamps.h"

#include <QCryptographicHash>
#include <QtEndian>

#include <sqlite3.h>

#include <algorithm>
#include <iterator>

namespace Replica {

namespace {

// Where the parts of a stored stamp begin, behind its generation. Numbers are big-endian.
constexpr qsizetype aliveAt = 4;
// Each offset adds the size of the part before it: 4 + 1 = 5, 5 + 8 = 13, 13 + 8 = 21.
constexpr qsizetype timeAt = 5;
constexpr qsizetype randomAt = 13;
constexpr qsizetype stampSize = 21;

}  // namespace

qint64 RandomId() {
    qint64 id = 0;
    sqlite3_randomness(sizeof id, &id);
    return id;
}

qint64 IdOf(const QByteArray& bytes) {
    // Takes the first 8 of the 32 hash bytes, in a fixed byte order so that machines agree.
    return qFromBigEndian<qint64>(
        QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).constData());
}

Stamps Stamps::FromBytes(QByteArrayView bytes) {
    Stamps stamps;
    // An incomplete rest is dropped: 50 bytes give two stamps and leave 8 unread.
    for (; bytes.size() >= stampSize; bytes = bytes.sliced(stampSize))
        stamps.m_stamps.push_back({.generation = qFromBigEndian<quint32>(bytes.data()),
                                   .alive = bytes[aliveAt] != 0,
                                   .time = qFromBigEndian<qint64>(bytes.data() + timeAt),
                                   .random = qFromBigEndian<qint64>(bytes.data() + randomAt)});
    return stamps;
}

QByteArray Stamps::ToBytes() const {
    QByteArray bytes(stampSize * qsizetype(m_stamps.size()), '\0');
    char* place = bytes.data();
    for (const Stamp& stamp : m_stamps) {
        qToBigEndian(stamp.generation, place);
        place[aliveAt] = stamp.alive;
        qToBigEndian(stamp.time, place + timeAt);
        qToBigEndian(stamp.random, place + randomAt);
        place += stampSize;
    }
    return bytes;
}

bool Stamps::Contains(const Stamp& stamp) const {
    return std::ranges::binary_search(m_stamps, stamp);
}

bool Stamps::Includes(const Stamps& other) const {
    return std::ranges::includes(m_stamps, other.m_stamps);
}

void Stamps::AddVersion(bool alive, qint64 time) {
    // One generation above the greatest, the stamp can go last without breaking the order. The
    // first one gets generation 1.
    m_stamps.push_back({Greatest().generation + 1, alive, time, RandomId()});
}

Stamps Stamps::United(const Stamps& other) const {
    Stamps all;
    // A stamp that both sides hold is kept once, and the result is ascending again.
    std::ranges::set_union(m_stamps, other.m_stamps, std::back_inserter(all.m_stamps));
    return all;
}

}  // namespace Replica
