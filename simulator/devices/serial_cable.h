#pragma once

#include "simulator/behaviour.h"

// A cable that joins transmitter and receiver: the device hears what it says. Text from elsewhere comes with
// callback("CALLBACK_READ", "text").
inline void equip_serial_cable(SimulatedDevice &device) {
    struct Receiver {
        std::string waiting;  // not yet asked for
        std::string transfer; // being read in chunks
        size_t offset = 0;
    };
    auto receiver = std::make_shared<Receiver>();

    device.on("write_low_level", [&device, receiver](const json &chunk) {
        size_t length = chunk["message_length"], offset = chunk["message_chunk_offset"];
        std::string text = chunk["message_chunk_data"];
        text.resize(std::min(text.size(), length - std::min(offset, length)));
        if (device.get("is_read_callback_enabled") == true)
            device.callback("CALLBACK_READ", text);
        else
            receiver->waiting += text;
    });
    device.answer("read_low_level", [receiver](size_t wanted) {
        auto &[waiting, transfer, offset] = *receiver;
        if (offset >= transfer.size()) {
            transfer = waiting.substr(0, wanted);
            waiting.erase(0, wanted);
            offset = 0;
        }
        json chunk{{"message_length", transfer.size()},
                   {"message_chunk_offset", offset},
                   {"message_chunk_data", transfer.substr(offset, 60)}};
        offset += 60;
        return chunk;
    });
}
