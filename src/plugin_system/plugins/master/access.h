#pragma once

#include <functional>
#include <tuple>
#include <type_traits>

#include "bindings/quorb_master.h"

namespace master {

template <class Record> struct Access {
    std::function<Record()> read;
    std::function<void(const Record &)> write;
};

// Reads and writes a setting by its getter, and by the setter that takes the same values in the same order.
template <class Getter, class Setter> auto access(const QuorbMaster &master, Getter get, Setter set) {
    using Record = std::decay_t<std::invoke_result_t<Getter, const QuorbMaster &>>;
    return Access<Record>{[=] { return std::invoke(get, master); },
                          [=](const Record &record) {
                              if constexpr (requires { record.as_tuple(); })
                                  std::apply([&](const auto &...values) { std::invoke(set, master, values...); },
                                             record.as_tuple());
                              else
                                  std::invoke(set, master, record);
                          }};
}

} // namespace master
