#pragma once

#include <stdexcept>
#include <string>

// An error of the protocol layer, or one that a device reported.
class Error : public std::runtime_error {
public:
    static constexpr int TIMEOUT = -1;
    static constexpr int NOT_ADDED = -6;
    static constexpr int ALREADY_CONNECTED = -7;
    static constexpr int NOT_CONNECTED = -8;
    static constexpr int INVALID_PARAMETER = -9;
    static constexpr int NOT_SUPPORTED = -10;
    static constexpr int UNKNOWN_ERROR_CODE = -11;
    static constexpr int STREAM_OUT_OF_SYNC = -12;
    static constexpr int INVALID_UID = -13;
    static constexpr int NON_ASCII_CHAR_IN_SECRET = -14;
    static constexpr int WRONG_DEVICE_TYPE = -15;
    static constexpr int DEVICE_REPLACED = -16;
    static constexpr int WRONG_RESPONSE_LENGTH = -17;

    Error(int value, const std::string &description)
        : std::runtime_error(description + " (" + std::to_string(value) + ")"),
          value(value),
          description(description) {}

    const int value;
    const std::string description;
};
