#pragma once

#include <array>
#include <cstdint>

namespace dmx {

constexpr int CHANNELS = 512;

using Frame = std::array<uint8_t, CHANNELS>;

} // namespace dmx
