#pragma once

#include <memory>
#include <optional>

#include <QString>

// Secrets that the user wants remembered, kept by the operating system.
class CredentialStore {
public:
    virtual ~CredentialStore() = default;
    virtual std::optional<QString> read(const QString &host, int port) = 0;
    virtual bool write(const QString &host, int port, const QString &secret) = 0;
    virtual void remove(const QString &host, int port) = 0;
};

// Needs the application object. In the GUI thread windows are drawn while it waits for the answer.
CredentialStore &credentials();
