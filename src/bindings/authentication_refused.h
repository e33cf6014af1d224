#pragma once

#include "bindings/error.h"

// What IPConnection::authenticate() throws if the daemon has answered first, but not to our secret: it closes the
// connection to whoever has a wrong one. Without any answer there may be no daemon at all.
class AuthenticationRefused : public Error {
public:
    explicit AuthenticationRefused(const Error &error) : Error(error) {}
};
