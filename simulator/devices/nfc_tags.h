#pragma once

#include "simulator/behaviour.h"

// Asynchronous operations of a module: a request only starts one, and a callback reports the resulting state.
class Operations {
public:
    Operations(SimulatedDevice &device, const std::string &getter, const std::string &callback)
        : device_(device), getter_(getter), callback_(callback) {
        device.set(getter, {READY, true});
    }

    void initialize() {
        tell(0);
        device_.after(getter_, 20ms, [this] { tell(READY); });
    }

    // work returns whether it was successful. While the module is busy, new operations are ignored.
    void start(int operation, std::function<bool()> work, milliseconds duration = 20ms) {
        if (!is_ready())
            return;
        tell(operation);
        device_.after(getter_, duration, [=, this] { tell(operation | (work() ? READY : FAILED)); });
    }

    void stop() { device_.cancel(getter_); }

    bool is_ready() const { return device_.get(getter_)["idle"]; }
    bool is_in(int state) const { return device_.get(getter_)["state"] == state; }

    static constexpr int READY = 128, FAILED = 192;

private:
    void tell(int state) {
        const json values{{"state", state}, {"idle", (state & READY) != 0}};
        device_.store(getter_, values);
        device_.callback(callback_, values);
    }

    SimulatedDevice &device_;
    const std::string getter_, callback_;
};

// Tags on a module, one of each type. Their memory contains the bytes 0, 1, 2 and so on, and they use the default keys.
class Tags {
public:
    struct Tag {
        Bytes id;
        size_t page_size; // the "pages" of type 4 are files
        Bytes memory = Bytes(5 * 8192);
    };

    static constexpr int MIFARE_CLASSIC = 0;

    explicit Tags(size_t count) {
        tags_.resize(count);
        for (Tag &tag : tags_) {
            for (size_t i = 0; i < tag.memory.size(); ++i)
                tag.memory[i] = uint8_t(i);
        }
    }

    const Tag &tag(int type) const { return tags_.at(size_t(type)); }
    int count() const { return int(tags_.size()); }

    bool select(int type) {
        open_sector_ = {};
        selected_ = type < count() ? std::optional(type) : std::nullopt;
        return selected_.has_value();
    }
    bool select_next() { return select(selected_ ? (*selected_ + 1) % count() : 0); }
    int selected() const { return selected_.value_or(0); }

    bool authenticate(int page, const Bytes &key) {
        if (selected_ != MIFARE_CLASSIC || key != Bytes(6, 0xff))
            return drop();
        open_sector_ = page / 4;
        return true;
    }

    bool read(int page, size_t length) {
        const auto begin = find(page, length);
        if (!begin)
            return drop();
        buffer_.assign(*begin, *begin + ptrdiff_t(length));
        return true;
    }
    const Bytes &buffer() const { return buffer_; } // what was read

    bool write(int page, const Bytes &data) {
        const auto begin = find(page, data.size());
        if (!begin)
            return drop();
        std::copy(data.begin(), data.end(), *begin);
        return true;
    }

    bool drop() {
        selected_.reset();
        return false;
    }

private:
    std::optional<Bytes::iterator> find(int page, size_t length) {
        if (!selected_ || (selected_ == MIFARE_CLASSIC && open_sector_ != page / 4))
            return {};
        Tag &tag = tags_[size_t(*selected_)];
        const size_t begin = size_t(page) * tag.page_size;
        if (begin + length > tag.memory.size())
            return {};
        return tag.memory.begin() + ptrdiff_t(begin);
    }

    std::vector<Tag> tags_ = {{{0x04, 0x1f, 0xa2, 0x0b}, 16},
                              {{0x10, 0x21, 0x32, 0x43, 0x54, 0x65, 0x76}, 8},
                              {{0x04, 0x62, 0x0c, 0xda, 0x3e, 0x49, 0x80}, 4},
                              {{0x01, 0x14, 0x8b, 0x01, 0x36, 0x19, 0x52, 0xc7}, 16},
                              {{0x04, 0x77, 0x2e, 0x9a, 0x91, 0x3c, 0x85}, 8192}};
    std::optional<int> selected_, open_sector_;
    Bytes buffer_ = Bytes(16);
};
