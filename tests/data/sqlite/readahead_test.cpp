#include "data/sqlite/readahead.h"

#include <QByteArray>

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace {

constexpr int pageSize = 4096;
constexpr int pages = 1000;

/// A file on a server, which counts the trips.
struct RemoteFile {
    QByteArray bytes{pages * pageSize, '\0'};
    int trips = 0;

    RemoteFile() {
        std::mt19937 random(1);
        for (char& byte : bytes)
            byte = char(random());
    }

    ReadAhead::Source Source() {
        return [this](char* target, qint64 count, qint64 offset) {
            ++trips;
            const qint64 there = std::clamp<qint64>(bytes.size() - offset, 0, count);
            std::copy_n(bytes.constData() + offset, there, target);
            return there;
        };
    }
};

/// Reads the pages and returns the number of trips, or -1 when a page came back wrong.
int Trips(RemoteFile& file, const std::vector<int>& order) {
    ReadAhead ahead(file.Source());
    file.trips = 0;
    QByteArray page(pageSize, '\0');
    for (const int number : order) {
        const qint64 offset = qint64(number) * pageSize;
        if (ahead.Read(page.data(), pageSize, offset) != pageSize ||
            page != file.bytes.sliced(offset, pageSize))
            return -1;
    }
    return file.trips;
}

}  // namespace

TEST(ReadAhead, ATableIsReadInFewTripsAndAlwaysRight) {
    RemoteFile file;
    std::vector<int> forward, backward, joined, scattered;
    std::mt19937 random(2);
    for (int i = 0; i < pages; ++i) {
        forward.push_back(i);
        backward.push_back(pages - 1 - i);
        // Two tables in turn, one of them backwards.
        joined.push_back(i % 2 ? i / 2 : pages - 1 - i / 2);
        scattered.push_back(int(random() % pages));
    }
    for (const auto& order : {forward, backward, joined}) {
        const int trips = Trips(file, order);
        EXPECT_GT(trips, 0);
        EXPECT_LT(trips, pages / 10);
    }
    EXPECT_GT(Trips(file, scattered), 0);
}

TEST(ReadAhead, NothingOldIsReadAfterAChange) {
    RemoteFile file;
    ReadAhead ahead(file.Source());
    QByteArray page(pageSize, '\0');
    for (const int number : {0, 1, 2})
        ahead.Read(page.data(), pageSize, number * pageSize);
    file.bytes.fill('x');
    ahead.Forget();
    ahead.Read(page.data(), pageSize, 3 * pageSize);
    EXPECT_EQ(page, QByteArray(pageSize, 'x'));
    EXPECT_EQ(ahead.Read(page.data(), pageSize, pages * pageSize), 0);
}
