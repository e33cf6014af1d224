#include "tests/bindings/scripted_peer.h"

#include "bindings/packet.h"
#include "bindings/payload.h"
#include "bindings/uid.h"

#include <gmock/gmock.h>

#include <limits>

using testing::ElementsAreArray;

namespace {

template <class... Values> Bytes pack(std::string_view form, const Values &...values) {
    PayloadWriter writer(form);
    (writer.put(values), ...);
    std::span<const uint8_t> payload = writer.finish();
    return Bytes(payload.begin(), payload.end());
}

template <class T> T unpack(const Bytes &payload, std::string_view form) {
    return PayloadReader(payload, form).read<T>();
}

// Packs and unpacks the value, so that both directions are checked against the same bytes.
template <class T> void expect_bytes(std::string_view form, const T &value, const Bytes &bytes) {
    SCOPED_TRACE(form);
    EXPECT_EQ(pack(form, value), bytes);
    EXPECT_EQ(unpack<T>(bytes, form), value);
    EXPECT_EQ(payload_size(form), int(bytes.size()));
}

TEST(Payload, Bytes) {
    expect_bytes<int8_t>("b", -2, "fe"_hex);
    expect_bytes<uint8_t>("value:B", 254, "fe"_hex);
    expect_bytes<int16_t>("h", -2, "fe ff"_hex);
    expect_bytes<uint16_t>("H", 0x0102, "02 01"_hex);
    expect_bytes<int32_t>("i", std::numeric_limits<int32_t>::min(), "00 00 00 80"_hex);
    expect_bytes<uint32_t>("I", 0x01020304, "04 03 02 01"_hex);
    expect_bytes<int64_t>("q", -2, "fe ff ff ff ff ff ff ff"_hex);
    expect_bytes<uint64_t>("Q", 0x8102030405060708, "08 07 06 05 04 03 02 81"_hex);
    expect_bytes<float>("f", -1.5f, "00 00 c0 bf"_hex);
    expect_bytes<char>("c", '\xe9', "e9"_hex);
    expect_bytes<bool>("!", true, "01"_hex);
    expect_bytes<std::string>("4s", "ab", "61 62 00 00"_hex);
    expect_bytes<std::string>("2s", "ab", "61 62"_hex);
    expect_bytes<std::array<char, 2>>("2c", {'a', 0}, "61 00"_hex);
    expect_bytes<std::array<int16_t, 2>>("2h", {1, -1}, "01 00 ff ff"_hex);
    expect_bytes<std::array<bool, 9>>("9!", {1, 0, 0, 0, 0, 0, 0, 0, 1}, "01 01"_hex);
    expect_bytes<std::vector<uint8_t>>("3B", {1, 2, 3}, "01 02 03"_hex);

    EXPECT_EQ(pack("option:c min:H flags:3!", 'x', uint16_t(1), std::array{true, false, true}), "78 01 00 05"_hex);
    EXPECT_EQ(pack(""), Bytes());
    EXPECT_EQ(pack("4s", std::string("abcdef")), "61 62 63 64"_hex);
    EXPECT_EQ(unpack<std::string>("61 62 00 78"_hex, "4s"), "ab");
    EXPECT_EQ(unpack<bool>("02"_hex, "!"), true);
    EXPECT_EQ(unpack<int>("fe ff"_hex, "h"), -2);
}

TEST(Payload, ValuesThatDoNotFitAreRefused) {
    EXPECT_THROW(pack("B", 256), std::out_of_range);
    EXPECT_THROW(pack("B", -1), std::out_of_range);
    EXPECT_THROW(pack("i", uint64_t(1) << 31), std::out_of_range);
    EXPECT_THROW(pack("2H", std::vector<int>{1, 70000}), std::out_of_range);
    EXPECT_THROW(pack("3B", std::vector<int>{1, 2}), std::invalid_argument);
    EXPECT_THROW(pack("8!", std::vector<bool>(9)), std::invalid_argument);
    EXPECT_THROW(unpack<uint16_t>("01"_hex, "H"), std::out_of_range);
}

TEST(Packet, Header) {
    Bytes packet = "01 00 00 00 08 ff 38 00"_hex;
    EXPECT_THAT(create_packet_header(1, 8, 255, 3, true), ElementsAreArray(packet));
    EXPECT_EQ(get_sequence_number_from_data(packet), 3);
    EXPECT_EQ(get_uid_from_data("04 03 02 81 08 ff 38 c0"_hex), 0x81020304u);
    EXPECT_EQ(get_error_code_from_data("04 03 02 81 08 ff 38 bf"_hex), 2);
}

TEST(UID, Texts) {
    for (auto [value, text] :
         {std::pair<uint64_t, const char *>(0, "1"), {57, "Z"}, {58, "21"}, {UINT32_MAX, "7xwQ9g"}}) {
        EXPECT_EQ(base58encode(value), text);
        EXPECT_EQ(base58decode(text), value);
    }
    EXPECT_EQ(base58decode(""), 0u);
    EXPECT_EQ(base58decode("1121"), 58u);
    EXPECT_EQ(base58decode(base58encode(UINT64_MAX)), UINT64_MAX);
    EXPECT_EQ(uid64_to_uid32(UINT64_MAX), UINT32_MAX);
    EXPECT_EQ(uid64_to_uid32(0x0001002004000800), 0x00604800u);
}

} // namespace
