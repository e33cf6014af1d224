#pragma once

#include <exception>
#include <string>

#include "bindings/error.h"

// Returns the code of the protocol error that the call throws, or 0.
template <class Call> int error_of(Call call) {
    try {
        call();
    } catch (const Error &error) {
        return error.value;
    }
    return 0;
}

// Returns the message of the exception that the call throws, or an empty string.
template <class Call> std::string message_of(Call call) {
    try {
        call();
    } catch (const std::exception &exception) {
        return exception.what();
    }
    return "";
}
