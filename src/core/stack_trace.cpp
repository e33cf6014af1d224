#include "core/stack_trace.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>
#include <string_view>
#include <typeinfo>

#include <backtrace.h>
#include <cxxabi.h>
#include <dlfcn.h>
#include <unistd.h>

#include <QRegularExpression>

namespace {

void ignore_error(void *, const char *, int) {}

backtrace_state *const debug_information = backtrace_create_state(nullptr, 1, ignore_error, nullptr);

const char *base_name(const char *path) {
    const char *slash = std::strrchr(path, '/');
    return slash ? slash + 1 : path;
}

// Frames of std::function and the like are just noise. The file alone doesn't identify them: our own functions have a
// library file, too, where the compiler has inlined a library function.
bool belongs_to_standard_library(const char *function, const char *file) {
    if (!std::strstr(file, "/include/c++/"))
        return false;
    const std::string_view name(function);
    const auto begins_with = [name](std::string_view prefix) { return name.starts_with(prefix); };
    return begins_with("_ZSt") || begins_with("_ZNSt") || begins_with("_ZNKSt") || begins_with("__") ||
           begins_with("_M_");
}

// Calls print(line) for the function at this address and for those that the compiler inlined into it.
template <class Print> void print_frame(std::uintptr_t address, Print &print) {
    struct Context {
        Print &print;
        bool named = false;
    } context{print};

    const auto with_line = [](void *data, std::uintptr_t, const char *file, int line, const char *function) {
        auto &context = *static_cast<Context *>(data);
        if (!function || !file)
            return 0;
        context.named = true;
        if (belongs_to_standard_library(function, file))
            return 0;
        char text[1024];
        std::snprintf(text, sizeof text, "  %.900s (%.80s:%d)\n", function, base_name(file), line);
        context.print(text);
        return 0;
    };
    const auto with_symbol = [](void *data, std::uintptr_t address, const char *symbol, std::uintptr_t,
                                std::uintptr_t) {
        char text[1024];
        if (symbol)
            std::snprintf(text, sizeof text, "  %.900s\n", symbol);
        else
            std::snprintf(text, sizeof text, "  0x%zx\n", static_cast<std::size_t>(address));
        static_cast<Context *>(data)->print(text);
    };

    backtrace_pcinfo(debug_information, address, with_line, ignore_error, &context);
    if (!context.named)
        backtrace_syminfo(debug_information, address, with_symbol, ignore_error, &context);
}

} // namespace

// C++ exceptions don't record where they were thrown, so each throw stores its trace here for the catch block.
struct ThrowRecord {
    const void *exception = nullptr;
    StackTrace trace;
};
static thread_local constinit ThrowRecord last_throw;

// Replaces the C++ runtime's __cxa_throw(), which every throw expression calls. The compiler has a built-in declaration
// of that name with different types, hence the alias.
extern "C" void throw_with_trace(void *exception, void *type, void (*destructor)(void *)) __asm__("__cxa_throw");

void throw_with_trace(void *exception, void *type, void (*destructor)(void *)) {
    static const auto original = reinterpret_cast<decltype(&throw_with_trace)>(dlsym(RTLD_NEXT, "__cxa_throw"));
    last_throw = {exception, StackTrace::here(1)};
    original(exception, type, destructor);
    std::abort(); // never reached: the original doesn't return
}

__attribute__((noinline)) StackTrace StackTrace::here(int skipped_functions) noexcept {
    StackTrace trace;
    const auto add = [](void *data, std::uintptr_t address) {
        auto &trace = *static_cast<StackTrace *>(data);
        if (address == UINTPTR_MAX) // end marker below a thread's first function
            return 1;
        trace.frames_[trace.size_++] = address;
        return trace.size_ == trace.frames_.size() ? 1 : 0;
    };
    backtrace_simple(nullptr, skipped_functions + 1, add, ignore_error, &trace);
    return trace;
}

StackTrace StackTrace::of_current_exception() noexcept {
    const std::exception_ptr current = std::current_exception();
    const void *exception = nullptr;
    static_assert(sizeof current == sizeof exception, "an exception_ptr is the address of the exception");
    std::memcpy(&exception, &current, sizeof exception);
    return exception && exception == last_throw.exception ? last_throw.trace : here(1);
}

QString StackTrace::text() const {
    QByteArray lines;
    const auto append = [&lines](const char *line) { lines += line; };
    for (std::size_t i = 0; i < size_; i++)
        print_frame(frames_[i], append);
    return demangle_all(QString::fromUtf8(lines));
}

void StackTrace::write_to(int file_descriptor) const noexcept {
    const auto write_line = [file_descriptor](const char *line) {
        [[maybe_unused]] const auto written = write(file_descriptor, line, std::strlen(line));
    };
    for (std::size_t i = 0; i < size_; i++)
        print_frame(frames_[i], write_line);
}

QString demangle(const QString &name) {
    const std::unique_ptr<char, decltype(&std::free)> demangled(
        abi::__cxa_demangle(name.toLatin1().constData(), nullptr, nullptr, nullptr), std::free);
    return demangled ? QString::fromUtf8(demangled.get()) : name;
}

QString demangle_all(const QString &text) {
    static const QRegularExpression mangled_name("\\b_Z\\w+");
    QString result;
    int copied = 0;
    for (auto matches = mangled_name.globalMatch(text); matches.hasNext();) {
        const auto match = matches.next();
        result += text.mid(copied, match.capturedStart() - copied) + demangle(match.captured());
        copied = match.capturedEnd();
    }
    return result + text.mid(copied);
}
