#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "core/exception_reporter.h"

// Callback for results and failures that need no handling.
struct Ignore {
    template <class... Arguments> void operator()(const Arguments &...) const {}
};

// Default failure callback, so that no failure is ignored by accident.
struct ReportFailure {
    void operator()(const Failure &failure) const { ExceptionReporter::report(failure); }
};

// Calls f with the arguments, or without them if it takes none.
template <class F, class... Arguments> void call_with(F &f, const Arguments &...arguments) {
    if constexpr (std::is_invocable_v<F &, const Arguments &...>)
        f(arguments...);
    else
        f();
}

// A blocking call, usually to a device, with callbacks that run in the GUI thread.
struct BlockingCall {
    std::function<std::function<void()>()> run;    // on another thread; returns a function for the GUI thread to run
    std::function<void(const Failure &)> on_error; // in the GUI thread

    template <class F, class R, class E>
    BlockingCall(F function, R on_result, E on_error)
        : run([function = std::move(function),
               on_result = std::make_shared<R>(std::move(on_result))]() mutable -> std::function<void()> {
              if constexpr (std::is_void_v<std::invoke_result_t<F &>>) {
                  function();
                  return [on_result] { call_with(*on_result); };
              } else {
                  return [on_result, result = function()] { call_with(*on_result, result); };
              }
          }),
          on_error([on_error = std::move(on_error)](const Failure &failure) mutable { call_with(on_error, failure); }) {
    }
};
