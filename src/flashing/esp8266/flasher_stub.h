#pragma once

#include <QByteArray>

// Small program that writes the flash memory of an ESP8266. It runs in RAM, at fixed addresses.
struct FlasherStub {
    QByteArray code, data;
    quint32 params_start, data_start, entry;
    int num_params;
};

// Reads the stub from the resource file "esp8266_stub.json". Throws FatalError.
FlasherStub read_flasher_stub();
