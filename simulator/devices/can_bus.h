#pragma once

#include "simulator/behaviour.h"

#include <deque>

// A CAN bus with devices that send frames and answer remote frames. In loopback mode, only own frames are received.

struct CANFrame {
    enum Type { STANDARD_DATA, STANDARD_REMOTE, EXTENDED_DATA, EXTENDED_REMOTE };

    int type = STANDARD_DATA;
    uint32_t identifier = 0;
    std::vector<uint8_t> data = {}; // size as in the frame's length field; only the first 8 bytes are valid

    bool is_extended() const { return type >= EXTENDED_DATA; }
    bool is_remote() const { return type % 2 == 1; }
};

class CANBus {
public:
    // Differences between the generations of the device: the functions for its settings, and how it delivers frames.
    struct Form {
        std::string write_function; // returns true while there is room
        std::function<int()> transceiver_mode;
        std::function<bool()> sends_callbacks;
        std::function<bool(const CANFrame &)> accepts; // applies the read filters
        std::function<json(const CANFrame &)> to_json; // the values of the callback
    };

    CANBus(SimulatedDevice &device, Form form) : device_(device), form_(std::move(form)) {
        device.set(form_.write_function, true);
        device.every("traffic", 100ms, [this] {
            if (form_.transceiver_mode() != LOOPBACK)
                hear(make_traffic());
        });
    }

    bool write(const CANFrame &frame) {
        const int mode = form_.transceiver_mode();
        if (device_.get(form_.write_function) != true || mode == READ_ONLY)
            return false;
        if (mode == LOOPBACK)
            hear(frame);
        else if (frame.is_remote())
            hear({frame.type - 1, frame.identifier, std::vector<uint8_t>(frame.data.size(), 0x5a)});
        return true;
    }

    // Takes the oldest frame that wasn't delivered by a callback. Returns false if there is none.
    bool read(CANFrame &frame) {
        if (waiting_.empty())
            return false;
        frame = std::move(waiting_.front());
        waiting_.pop_front();
        return true;
    }

private:
    enum TransceiverMode { NORMAL, LOOPBACK, READ_ONLY };

    void hear(const CANFrame &frame) {
        if (!form_.accepts(frame))
            return;
        if (form_.sends_callbacks())
            device_.callback("CALLBACK_FRAME_READ", form_.to_json(frame));
        else if (waiting_.size() < 32)
            waiting_.push_back(frame);
    }

    // Frames of an engine, of a door that reports its state, and of a display that requests the temperature.
    CANFrame make_traffic() {
        const auto speed = uint16_t(2500 + 1500 * wave(device_, 8s));
        const auto load = uint8_t(120 + 80 * wave(device_, 5s));
        switch (++count_ % 10) {
        case 5:
            return {CANFrame::EXTENDED_DATA, 0x12f'4a07, {uint8_t(count_ / 100 % 2), 0xff}};
        case 9:
            return {CANFrame::STANDARD_REMOTE, 0x3a1, {0, 0}};
        default:
            return {CANFrame::STANDARD_DATA, 0x0c6, {uint8_t(speed >> 8), uint8_t(speed), load, uint8_t(count_)}};
        }
    }

    SimulatedDevice &device_;
    const Form form_;
    std::deque<CANFrame> waiting_;
    uint32_t count_ = 0;
};
