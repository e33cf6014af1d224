#pragma once

#include <QByteArray>

// A small program that writes the flash memory of an ESP8266. It runs in the chip's memory, at fixed addresses.
struct FlasherStub {
    QByteArray code, data;
    quint32 params_start, data_start, entry;
    int num_params;
};

// From the resource file "esp8266_stub.json". Throws FatalError.
FlasherStub read_flasher_stub();
