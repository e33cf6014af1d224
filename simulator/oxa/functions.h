#pragma once

#include "simulator/oxa/board.h"
#include "simulator/oxa/objects.h"

#include <deque>

namespace simulated_oxa {

// The values that follow the error code in an answer.
using Values = std::vector<json>;

// Answers the board's functions: checks sessions, converts failures to error codes, simulates trouble, and logs calls.
class Functions {
public:
    using Handler = std::function<Values(const json &arguments)>;

    Functions(SimulatedDevice &device, Simulator &simulator, const ObjectTable &objects)
        : device_(device), simulator_(simulator), objects_(objects) {}

    // f gets the arguments by name, and throws a Failure to refuse the request. report is called with the error code,
    // for functions that report errors by a callback.
    template <class F>
    void on(std::string_view function, F f, std::function<void(const json &arguments, int code)> report = {}) {
        add(
            function,
            [f = std::move(f)](const json &arguments) {
                if constexpr (std::is_void_v<decltype(f(arguments))>)
                    return f(arguments), Values();
                else
                    return Values(f(arguments));
            },
            std::move(report));
    }

    void fail(const std::string &function, const Trouble &trouble, int number);
    std::vector<Call> calls(const std::string &function) const;

private:
    struct Expected {
        Trouble trouble;
        int number; // of requests until it occurs
    };

    void add(std::string_view function, Handler handler, std::function<void(const json &, int)> report);
    json answer(const FunctionInfo &function, const json &arguments, const Handler &handler,
                const std::function<void(const json &, int)> &report);
    Trouble take_trouble(const Call &call);
    void log(std::string_view function, const json &arguments);

    SimulatedDevice &device_;
    Simulator &simulator_;
    const ObjectTable &objects_;
    std::map<std::string, std::vector<Expected>, std::less<>> expected_;
    std::deque<Call> log_;
};

// Runs f right after the current request has been answered.
void after_answer(SimulatedDevice &device, std::function<void()> f);

} // namespace simulated_oxa
