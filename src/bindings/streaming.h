// Transfers that are longer than a packet. A stream function moves one chunk per call, with the offset of the chunk and
// the length of the whole.
#pragma once

#include "callback.h"
#include "device_class.h"
#include "payload.h"

#include <functional>

namespace streaming {

template <class T> inline constexpr bool is_stream = false;
template <class T> inline constexpr bool is_stream<std::optional<std::vector<T>>> = true;

// Gathers the chunks of a high-level callback and calls the handler once for each complete transfer, or with no data
// when a chunk got lost.
template <class... Values> class Assembler;

} // namespace streaming
