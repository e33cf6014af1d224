#include "flashing/esp8266/flasher_stub.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include "core/resources.h"
#include "flashing/fatal_error.h"

FlasherStub read_flasher_stub() {
    const auto path = get_resources_path("esp8266_stub.json");
    QFile file(path.value_or(QString()));
    if (!path || !file.open(QIODevice::ReadOnly))
        throw FatalError("Could not read the flasher for the ESP8266 (esp8266_stub.json)");

    const QJsonObject record = QJsonDocument::fromJson(file.readAll()).object();
    const auto number = [&](const char *name) { return quint32(record[QLatin1String(name)].toDouble()); };
    const auto bytes = [&](const char *name) {
        return QByteArray::fromHex(record[QLatin1String(name)].toString().toLatin1());
    };
    const FlasherStub stub{bytes("code"),        bytes("data"),   number("params_start"),
                           number("data_start"), number("entry"), int(number("num_params"))};
    if (stub.code.isEmpty() || stub.data.isEmpty() || !stub.params_start || !stub.data_start || !stub.entry)
        throw FatalError("The flasher for the ESP8266 (esp8266_stub.json) is damaged");
    return stub;
}
