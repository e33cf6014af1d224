#pragma once

#include "bindings/error.h"

// Thrown by IPConnection::authenticate() if the connection is lost while the daemon checks the secret. If the secret
// is wrong, this happens at every attempt. If the daemon exits or restarts, it happens only once.
class AuthenticationRefused : public Error {
public:
    AuthenticationRefused() : Error(TIMEOUT, "Daemon closed the connection instead of answering") {}
};
