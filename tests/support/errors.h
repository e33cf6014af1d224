#pragma once

#include <exception>
#include <string>

#include "bindings/error.h"

// The code of the protocol error that the call throws, or 0.
template <class Call> int error_of(Call call) {
    try {
        call();
    } catch (const Error &error) {
        return error.value;
    }
    return 0;
}

// The text of the exception that the call throws, or none.
template <class Call> std::string message_of(Call call) {
    try {
        call();
    } catch (const std::exception &exception) {
        return exception.what();
    }
    return "";
}
