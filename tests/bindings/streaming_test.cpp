#include "bindings/streaming.h"
#include "tests/support/errors.h"

#include <gmock/gmock.h>

#include <numeric>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

using Data = std::vector<uint8_t>;
using Chunk = std::array<uint8_t, 4>;

Data make_data(int size) {
    Data data(size_t(size), 0);
    std::iota(data.begin(), data.end(), uint8_t(1));
    return data;
}

struct Stream : testing::Test {
    std::mutex mutex;
    std::unique_lock<std::mutex> lock() { return std::unique_lock(mutex); }
};

struct StreamWrite : Stream {
    struct Sent {
        int length, offset;
        Chunk chunk;
        bool locked;
        bool operator==(const Sent &) const = default;
    };
    std::vector<Sent> sent;

    int write(const Data &data) {
        return streaming::write<4>(
            "Pixels", data, [this] { return lock(); },
            [this](int length, int offset, Chunk chunk) {
                bool locked = !mutex.try_lock();
                if (!locked)
                    mutex.unlock();
                sent.push_back({length, offset, chunk, locked});
                return offset;
            });
    }
};

TEST_F(StreamWrite, CutsDataIntoChunksAndReturnsTheLastResult) {
    EXPECT_EQ(write(make_data(8)), 4);
    EXPECT_THAT(sent, ElementsAre(Sent{8, 0, {1, 2, 3, 4}, true}, Sent{8, 4, {5, 6, 7, 8}, true}));
    sent.clear();
    EXPECT_EQ(write(make_data(9)), 8);
    EXPECT_THAT(sent, SizeIs(3));
    EXPECT_EQ(sent.back(), (Sent{9, 8, {9, 0, 0, 0}, true}));
}

TEST_F(StreamWrite, EmptyDataIsOneChunkWithoutTheLock) {
    write({});
    EXPECT_THAT(sent, ElementsAre(Sent{0, 0, {}, false}));
}

TEST_F(StreamWrite, RefusesTooMuchDataBeforeSending) {
    EXPECT_EQ(message_of([&] { write(make_data(65536)); }), "Pixels can be at most 65535 items long (-9)");
    EXPECT_THAT(sent, IsEmpty());
    write(make_data(65535));
    EXPECT_EQ(sent.back().offset, 65532);
    EXPECT_EQ(message_of([] { streaming::pad<15>("Data", make_data(16)); }), "Data can be at most 15 items long (-9)");
}

TEST_F(StreamWrite, CountingStopsWhenTheDeviceAcceptsLess) {
    int calls = 0;
    auto send = [&](int, int offset, Chunk) {
        ++calls;
        return offset == 4 ? 1 : 4;
    };
    auto locked = [this] { return lock(); };
    EXPECT_EQ(streaming::write_counted<4>("Message", make_data(12), locked, send), 5u);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(streaming::write_counted<4>("Message", make_data(4), locked, send), 4u);
}

struct StreamRead : Stream {
    struct Reply {
        int length, offset;
    };
    std::vector<Reply> replies; // the last one is repeated
    size_t calls = 0;
    Chunk chunk;

    auto next() {
        return [this] {
            Reply reply = replies[std::min(calls++, replies.size() - 1)];
            std::iota(chunk.begin(), chunk.end(), uint8_t(reply.offset + 1));
            return streaming::Chunk(reply.length, reply.offset, chunk);
        };
    }
    Data read() { return streaming::read("Pixels", lock(), next()); }
};

TEST_F(StreamRead, GathersChunksUpToTheLatestLength) {
    replies = {{9, 0}, {9, 4}, {9, 8}};
    EXPECT_EQ(read(), make_data(9));
    EXPECT_EQ(calls, 3u);

    calls = 0;
    replies = {{9, 0}, {6, 4}};
    EXPECT_EQ(read(), make_data(6));

    replies = {{0, 0}};
    EXPECT_THAT(read(), IsEmpty());
}

TEST_F(StreamRead, ReadsALostTransferToItsEndSoThatTheNextOneSucceeds) {
    const std::string out_of_sync = "Pixels stream is out-of-sync (-12)";
    replies = {{12, 4}, {12, 8}, {5, 0}, {5, 4}};
    EXPECT_EQ(message_of([&] { read(); }), out_of_sync);
    EXPECT_EQ(read(), make_data(5));
    EXPECT_EQ(calls, 4u);

    calls = 0;
    replies = {{8, 0}, {8, 0}, {8, 4}, {4, 0}};
    EXPECT_EQ(message_of([&] { read(); }), out_of_sync);
    EXPECT_EQ(read(), make_data(4));
}

TEST_F(StreamRead, GivesUpOnADeviceThatRepeatsAChunkForEver) {
    replies = {{65535, 0}};
    EXPECT_EQ(message_of([&] { read(); }), "Pixels stream is out-of-sync (-12)");
    EXPECT_LE(calls, 2u + 65536 / 4);
    EXPECT_TRUE(mutex.try_lock());
    mutex.unlock();
}

TEST_F(StreamRead, FixedLengthDataMayBeMissing) {
    replies = {{10, 65535}};
    EXPECT_THAT(streaming::read_fixed("Image", lock(), next()), IsEmpty());
    EXPECT_EQ(calls, 1u);

    calls = 0;
    replies = {{10, 0}, {10, 4}, {10, 8}};
    EXPECT_EQ(streaming::read_fixed("Image", lock(), next()), make_data(10));

    calls = 0;
    replies = {{10, 0}, {10, 65535}};
    EXPECT_EQ(message_of([&] { streaming::read_fixed("Image", lock(), next()); }), "Image stream is out-of-sync (-12)");
    EXPECT_EQ(calls, 2u);
}

TEST(StreamCut, NeverReadsBeyondTheField) {
    const Chunk field = {1, 2, 3, 4};
    EXPECT_EQ(streaming::cut(field, 2), Data({1, 2}));
    EXPECT_EQ(streaming::cut(field, 200), Data({1, 2, 3, 4}));
    EXPECT_THAT(streaming::cut(field, -1), IsEmpty());
}

struct StreamCallback : testing::Test {
    using Result = std::pair<std::optional<Data>, uint32_t>;
    std::vector<Result> results;

    auto assembler(const HighLevelCallbackInfo &callback, std::string_view form) {
        return streaming::Assembler<std::optional<Data>, uint32_t>(
            callback, form, [this](std::optional<Data> data, uint32_t number) { results.push_back({data, number}); });
    }
    // Passes payload to the assembler. Returns the results that the handler received, if any.
    template <class Assembler> std::vector<Result> deliver(Assembler &assembler, const Data &payload) {
        results.clear();
        assembler(payload);
        return results;
    }
};

TEST_F(StreamCallback, DeliversWholeTransfersWithTheOtherFieldsOfTheLastChunk) {
    auto frame = assembler({-16, "CALLBACK_FRAME", "length offset data pass", 0, false}, "H H 4B I");
    EXPECT_THAT(deliver(frame, {6, 0, 4, 0, 9, 9, 9, 9, 1, 0, 0, 0}), IsEmpty()); // its beginning was missed
    EXPECT_THAT(deliver(frame, {6, 0, 0, 0, 1, 2, 3, 4, 2, 0, 0, 0}), IsEmpty());
    EXPECT_THAT(deliver(frame, {6, 0, 4, 0, 5, 6, 7, 8, 3, 0, 0, 0}), ElementsAre(Result(make_data(6), 3)));
    EXPECT_THAT(deliver(frame, {0, 0, 0, 0, 1, 2, 3, 4, 4, 0, 0, 0}), ElementsAre(Result(Data(), 4)));
}

TEST_F(StreamCallback, ReportsALostChunkOnceAndWaitsForTheNextTransfer) {
    auto frame = assembler({-16, "CALLBACK_FRAME", "length offset data pass", 0, false}, "H H 4B I");
    EXPECT_THAT(deliver(frame, {12, 0, 0, 0, 1, 2, 3, 4, 1, 0, 0, 0}), IsEmpty());
    EXPECT_THAT(deliver(frame, {12, 0, 8, 0, 1, 2, 3, 4, 2, 0, 0, 0}), ElementsAre(Result(std::nullopt, 2)));
    EXPECT_THAT(deliver(frame, {12, 0, 4, 0, 1, 2, 3, 4, 3, 0, 0, 0}), IsEmpty());
    EXPECT_THAT(deliver(frame, {4, 0, 0, 0, 1, 2, 3, 4, 4, 0, 0, 0}), ElementsAre(Result(make_data(4), 4)));
}

TEST_F(StreamCallback, ASingleChunkIsNeverLongerThanItsField) {
    auto frame = assembler({-16, "CALLBACK_FRAME_READ", "length data pass", 0, true}, "B 4B I");
    EXPECT_THAT(deliver(frame, {3, 1, 2, 3, 4, 1, 0, 0, 0}), ElementsAre(Result(make_data(3), 1)));
    EXPECT_THAT(deliver(frame, {200, 1, 2, 3, 4, 2, 0, 0, 0}), ElementsAre(Result(make_data(4), 2)));
}

TEST_F(StreamCallback, AFixedLengthNeedsNoLengthField) {
    auto image = assembler({-12, "CALLBACK_IMAGE", "offset data pass", 6, false}, "H 4B I");
    EXPECT_THAT(deliver(image, {0, 0, 1, 2, 3, 4, 1, 0, 0, 0}), IsEmpty());
    EXPECT_THAT(deliver(image, {4, 0, 5, 6, 7, 8, 2, 0, 0, 0}), ElementsAre(Result(make_data(6), 2)));
}

} // namespace
