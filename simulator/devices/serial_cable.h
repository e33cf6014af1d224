#pragma once

#include "simulator/behaviour.h"

// A cable that joins transmitter and receiver: the device hears what it says. Text from elsewhere comes with
// callback("CALLBACK_READ", "text").

// What a device takes of a text that it is to send. It takes less after set(function, number of bytes).
inline std::string accept_text(SimulatedDevice &device, const std::string &function, std::string text, size_t length) {
    text.resize(std::min({text.size(), length, device.get(function).get<size_t>()}));
    return text;
}

// For devices that write and read in chunks.
inline void equip_serial_cable(SimulatedDevice &device) {
    struct Receiver {
        std::string waiting;  // not yet asked for
        std::string transfer; // being read in chunks
        size_t offset = 0;
    };
    auto receiver = std::make_shared<Receiver>();

    device.set("write_low_level", 60);
    device.answer("write_low_level", [&device, receiver](const json &chunk) {
        size_t length = chunk["message_length"], offset = chunk["message_chunk_offset"];
        std::string text =
            accept_text(device, "write_low_level", chunk["message_chunk_data"], length - std::min(offset, length));
        if (device.get("is_read_callback_enabled") != true)
            receiver->waiting += text;
        else if (!text.empty())
            device.callback("CALLBACK_READ", text);
        return text.size();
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
