#pragma once

#include "bindings/error.h"

// Thrown by IPConnection::authenticate() if the connection is lost while the daemon checks the secret. A wrong secret
// makes the daemon close it every time, an exit or restart only once.
class AuthenticationRefused : public Error {
public:
    AuthenticationRefused() : Error(TIMEOUT, "Daemon closed the connection instead of answering") {}
};
