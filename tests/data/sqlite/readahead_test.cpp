/*
 * Runs ReadAhead against sources held in memory and checks two things at once: that the bytes are
 * right and that few reads had to go to the source. RemoteFile counts each call of its source, and
 * Waits compares that count before and after every page read. The first two tests go through Waits
 * with different page orders, while the last two drive ReadAhead directly, to cover changed
 * content and a byte range that the source refuses.
 */
#include "data/sqlite/readahead.h"

#include <QByteArray>
#include <QtEndian>

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace {

constexpr int pageSize = 4096;
constexpr int pages = 1000;
constexpr char leaf = 13;
constexpr char inner = 5;

/// A file on a server, which counts the trips.
struct RemoteFile {
    QByteArray bytes{pages * pageSize, '\0'};
    std::atomic<int> trips = 0;
    std::atomic<qint64> sent = 0;

    // Random content makes a page from the wrong place show up in the comparison. The first byte
    // of each page is then set to the type that SQLite gives a table leaf, so that the pages look
    // like rows of a table.
    RemoteFile() {
        std::mt19937 random(1);
        for (char& byte : bytes)
            byte = char(random());
        for (int page = 0; page < pages; ++page)
            bytes[page * pageSize] = leaf;
    }

    ReadAhead::Source Source() {
        // The function keeps a pointer to this object, so the file must outlive any ReadAhead that
        // uses it. Near the end it copies only what is there, and past the end it returns 0,
        // though sent still grows by the full count asked for.
        return [this](char* target, qint64 count, qint64 offset) {
            ++trips;
            sent += count;
            const qint64 there = std::clamp<qint64>(bytes.size() - offset, 0, count);
            std::copy_n(bytes.constData() + offset, there, target);
            return there;
        };
    }
};

/// Reads the pages and returns how often that had to wait for the server, or -1 when a page came
/// back wrong.
int Waits(RemoteFile& file, const std::vector<int>& order) {
    ReadAhead ahead(file.Source());
    int waits = 0;
    QByteArray page(pageSize, '\0');
    for (const int number : order) {
        const int before = file.trips;
        const qint64 offset = qint64(number) * pageSize;
        if (ahead.Read(page.data(), pageSize, offset) != pageSize ||
            page != file.bytes.sliced(offset, pageSize))
            return -1;
        // Several trips during one read count as a single wait.
        waits += file.trips > before;
    }
    return waits;
}

}  // namespace

TEST(ReadAhead, ATableIsReadWithFewWaitsAndAlwaysRight) {
    RemoteFile file;
    std::vector<int> forward, backward, joined, scattered;
    std::mt19937 random(2);
    // For i from 0 to 3, joined gets the pages 999, 0, 998 and 1.
    for (int i = 0; i < pages; ++i) {
        forward.push_back(i);
        backward.push_back(pages - 1 - i);
        // Two tables in turn, one of them backwards.
        joined.push_back(i % 2 ? i / 2 : pages - 1 - i / 2);
        scattered.push_back(int(random() % pages));
    }
    for (const auto& order : {forward, backward, joined}) {
        const int waits = Waits(file, order);
        EXPECT_GT(waits, 0);
        EXPECT_LT(waits, pages / 10);
    }
    // Random pages have no limit on waits, but a wrong page would give -1 and fail here.
    EXPECT_GT(Waits(file, scattered), 0);
}

TEST(ReadAhead, PicturesBetweenTheRowsStayOnTheServer) {
    RemoteFile file;
    // The pages of the rows lie ten apart, in any order, and an inner page names them.
    std::vector<int> rows;
    for (int page = 10; page < pages; page += 10)
        rows.push_back(page);
    std::ranges::shuffle(rows, std::mt19937(3));
    constexpr int place = 2;
    char* page = file.bytes.data() + place * pageSize;
    page[0] = inner;
    // Builds an interior page as SQLite lays it out: the cell count at byte 3, the rightmost child
    // at byte 8 and the cell pointers from byte 12. Page numbers in the file start at 1, hence the
    // + 1. The 99 rows give 98 cells, and the last row becomes the rightmost child.
    qToBigEndian(quint16(rows.size() - 1), page + 3);
    qToBigEndian(quint32(rows.back() + 1), page + 8);
    for (size_t i = 0; i + 1 < rows.size(); ++i) {
        const size_t cell = 2000 + 8 * i;
        qToBigEndian(quint16(cell), page + 12 + 2 * i);
        qToBigEndian(quint32(rows[i] + 1), page + cell);
    }
    std::vector<int> order{place};
    order.insert(order.end(), rows.begin(), rows.end());
    const int waits = Waits(file, order);
    EXPECT_GT(waits, 0);
    EXPECT_LT(waits, 8);
    // One inner page and 99 rows make 100 pages, so exactly 409600 bytes may be asked for: no page
    // between the rows, and none twice.
    EXPECT_EQ(file.sent, qint64(order.size()) * pageSize);
}

TEST(ReadAhead, NothingOldIsReadAfterAChange) {
    RemoteFile file;
    ReadAhead ahead(file.Source());
    QByteArray page(pageSize, '\0');
    for (const int number : {0, 1, 2})
        ahead.Read(page.data(), pageSize, number * pageSize);
    // Reading pages 0 to 2 in order may already have fetched page 3 with its old bytes, so the
    // read after Forget must go back to the source.
    file.bytes.fill('x');
    ahead.Forget();
    ahead.Read(page.data(), pageSize, 3 * pageSize);
    EXPECT_EQ(page, QByteArray(pageSize, 'x'));
    EXPECT_EQ(ahead.Read(page.data(), pageSize, pages * pageSize), 0);
}

// The server refuses to read them, and SQLite never asks for their page.
TEST(ReadAhead, TheLocksInTheMiddleOfALargeFileAreNeverRead) {
    constexpr qint64 locks = 0x40000000;
    ReadAhead ahead([](char* target, qint64 count, qint64 offset) -> qint64 {
        std::fill_n(target, count, leaf);
        // Refuses any range that contains the byte at locks. A range that ends right before it is
        // served, such as the page at place -1.
        return offset <= locks && offset + count > locks ? -1 : count;
    });
    QByteArray page(pageSize, '\0');
    for (qint64 place = -20; place < 20; ++place) {
        if (place == 0)
            continue;
        EXPECT_EQ(ahead.Read(page.data(), pageSize, locks + place * pageSize), pageSize);
    }
}
