#pragma once

#include "simulator/behaviour.h"

// A cable that connects transmitter and receiver, so the device receives what it sends. To simulate other input, use
// callback("CALLBACK_READ", "text").

// Returns the part of text that the device accepts for sending. set(function, number of bytes) limits it.
inline std::string accept_text(SimulatedDevice &device, const std::string &function, std::string text, size_t length) {
    text.resize(std::min({text.size(), length, device.get(function).get<size_t>()}));
    return text;
}

// For devices that write and read in chunks. If there are others on the line, they receive the text instead.
inline void equip_serial_cable(
    SimulatedDevice &device,
    std::function<std::vector<SimulatedDevice *>()> get_others = [] { return std::vector<SimulatedDevice *>(); }) {
    struct Receiver {
        std::string waiting;  // not requested yet
        std::string transfer; // being read in chunks
        size_t offset = 0;
    };
    auto receiver = std::make_shared<Receiver>();

    device.set("write_low_level", 60);
    device.answer("write_low_level", [=, &device](const json &chunk) {
        size_t length = chunk["message_length"], offset = chunk["message_chunk_offset"];
        std::string text =
            accept_text(device, "write_low_level", chunk["message_chunk_data"], length - std::min(offset, length));
        std::vector<SimulatedDevice *> listeners = get_others();
        if (listeners.empty())
            listeners = {&device};
        for (SimulatedDevice *listener : listeners) {
            if (listener->get("is_read_callback_enabled") == true && !text.empty())
                listener->callback("CALLBACK_READ", text);
            else if (listener == &device)
                receiver->waiting += text;
        }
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
