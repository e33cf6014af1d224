#pragma once

#include <memory>

#include <gtest/gtest.h>

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QProcess>
#include <QTemporaryDir>

#include "tests/support/soon.h"

// A private D-Bus session with a secret service, whose keyring is initially unlocked and empty.
class SecretService {
public:
    SecretService() {
        bus_.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        EXPECT_TRUE(bus_.waitForReadyRead());
        bus_address = bus_.readLine().trimmed();
        connection_ = std::make_unique<QDBusConnection>(QDBusConnection::connectToBus(bus_address, bus_address));

        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("DBUS_SESSION_BUS_ADDRESS", bus_address);
        environment.insert("XDG_DATA_HOME", directory_.path());
        environment.insert("XDG_RUNTIME_DIR", directory_.path());
        service_.setProcessEnvironment(environment);
        service_.start("gnome-keyring-daemon", {"--foreground", "--unlock", "--components=secrets"});
        service_.write(PASSWORD);
        service_.closeWriteChannel();
        EXPECT_TRUE(soon([&] { return connection_->interface()->isServiceRegistered(NAME).value(); }));
    }
    ~SecretService() {
        for (QProcess *process : {&service_, &bus_}) {
            process->kill();
            process->waitForFinished();
        }
    }

    void lock() { call("org.freedesktop.Secret.Service", "Lock", {QVariant::fromValue(QList{COLLECTION})}); }

    void unlock() {
        const QVariantList session =
            call("org.freedesktop.Secret.Service", "OpenSession", {"plain", QVariant::fromValue(QDBusVariant(""))});
        QDBusArgument password;
        password.beginStructure();
        password << session.value(1).value<QDBusObjectPath>() << QByteArray() << PASSWORD << QString("text/plain");
        password.endStructure();
        call("org.gnome.keyring.InternalUnsupportedGuiltRiddenInterface", "UnlockWithMasterPassword",
             {QVariant::fromValue(COLLECTION), QVariant::fromValue(password)});
    }

    QString bus_address;

private:
    static inline const QString NAME = "org.freedesktop.secrets";
    static inline const QByteArray PASSWORD = "password";
    static inline const QDBusObjectPath COLLECTION{"/org/freedesktop/secrets/collection/login"};

    QVariantList call(const QString &interface, const QString &function, const QVariantList &arguments) {
        auto call = QDBusMessage::createMethodCall(NAME, "/org/freedesktop/secrets", interface, function);
        call.setArguments(arguments);
        const QDBusMessage answer = connection_->call(call);
        EXPECT_EQ(answer.type(), QDBusMessage::ReplyMessage) << answer.errorMessage().toStdString();
        return answer.arguments();
    }

    QTemporaryDir directory_;
    QProcess bus_, service_;
    std::unique_ptr<QDBusConnection> connection_;
};
