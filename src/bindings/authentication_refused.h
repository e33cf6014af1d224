#pragma once

#include "bindings/error.h"

// What IPConnection::authenticate() throws if the connection was closed when the daemon got our proof, as it does with
// whoever has a wrong secret. One that ends or restarts does so, too, but not several times in a row.
class AuthenticationRefused : public Error {
public:
    AuthenticationRefused() : Error(TIMEOUT, "Daemon closed the connection instead of answering") {}
};
