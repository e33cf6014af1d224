#include "core/failure.h"

#include <cxxabi.h>
#include <pthread.h>
#include <signal.h>

#include <cstdlib>
#include <memory>
#include <string>
#include <typeinfo>

#include "bindings/error.h"
#include "core/exception_reporter.h"

namespace {

// Calls handler with the exception as a std::exception, or with nullptr if it isn't one.
template <class Handler> auto inspect(const std::exception_ptr &exception, Handler handler) {
    try {
        std::rethrow_exception(exception);
    } catch (const std::exception &e) {
        return handler(&e);
    } catch (...) {
        return handler(nullptr);
    }
}

class SignalStack {
public:
    SignalStack() {
        stack_t stack{};
        stack.ss_sp = memory_.get();
        stack.ss_size = SIZE;
        sigaltstack(&stack, nullptr);
    }
    ~SignalStack() {
        stack_t none{};
        none.ss_flags = SS_DISABLE;
        sigaltstack(&none, nullptr);
    }

private:
    static constexpr std::size_t SIZE = 256 * 1024; // reading debug information needs more than the usual 8 KiB
    const std::unique_ptr<char[]> memory_{new char[SIZE]};
};

} // namespace

Failure Failure::current() {
    return {std::current_exception(), StackTrace::of_current_exception()};
}

QString Failure::text() const {
    return inspect(exception, [](const std::exception *e) {
        return e ? QString::fromUtf8(e->what()) : demangle(abi::__cxa_current_exception_type()->name());
    });
}

bool Failure::is_error() const {
    return inspect(exception, [](const std::exception *e) { return dynamic_cast<const Error *>(e) != nullptr; });
}

bool Failure::is(int error_code) const {
    return inspect(exception, [error_code](const std::exception *e) {
        const auto *error = dynamic_cast<const Error *>(e);
        return error && error->value == error_code;
    });
}

QString Failure::summary() const {
    const QString kind = inspect(
        exception, [](const std::exception *) { return demangle(abi::__cxa_current_exception_type()->name()); });
    return kind + ": " + text();
}

QString Failure::report() const {
    return "Stack trace (innermost call first):\n" + trace.text() + summary();
}

void report_current_exception() noexcept {
    ExceptionReporter::report(Failure::current());
}

std::thread start_thread(const char *name, std::function<void()> body) {
    return std::thread([name = std::string(name).substr(0, 15), body = std::move(body)] {
        pthread_setname_np(pthread_self(), name.c_str());
        use_signal_stack();
        guard(body);
    });
}

void use_signal_stack() {
    thread_local SignalStack stack;
}
