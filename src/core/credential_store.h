#pragma once

#include <memory>
#include <optional>

#include <QString>

// Secrets that the user wants remembered, stored in the operating system's keyring.
class CredentialStore {
public:
    virtual ~CredentialStore() = default;
    virtual std::optional<QString> read(const QString &host, int port) = 0;
    virtual bool write(const QString &host, int port, const QString &secret) = 0;
    virtual void remove(const QString &host, int port) = 0;
};

// Requires the application object. While the GUI thread waits for the keyring, it handles all events except user input.
CredentialStore &credentials();
