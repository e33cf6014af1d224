#pragma once

#include "bindings/quorb_oxa.h"

#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

namespace simulated_oxa {

// Thrown to refuse a request. code is one of QuorbOXA::ERROR_CODE_...
struct Failure : std::runtime_error {
    explicit Failure(int code) : std::runtime_error("The board refuses with " + std::to_string(code)), code(code) {}

    int code;
};

// An object that clients access by its ID. It exists as long as a session or another object holds it.
class Object {
public:
    virtual ~Object() = default;

    virtual int type() const = 0;
    virtual std::string text() const = 0; // for logs

    uint16_t id = 0;
    int locks = 0; // number of Locked holders, which prevent changes
};
using AnyObject = std::shared_ptr<Object>;

class String : public Object {
public:
    explicit String(std::string content, size_t room = 0) : content(std::move(content)), room(room) {}

    int type() const override { return QuorbOXA::OBJECT_TYPE_STRING; }
    std::string text() const override { return content; }

    // Fills a gap before offset with zeros.
    void write(size_t offset, const std::string &chunk);

    std::string content;
    size_t room; // maximum size, reserved by the client
};

class List : public Object {
public:
    explicit List(std::vector<AnyObject> items = {}) : items(std::move(items)) {}

    int type() const override { return QuorbOXA::OBJECT_TYPE_LIST; }
    std::string text() const override;

    std::vector<std::string> texts() const;
    void check_texts() const; // throws if an item isn't a string

    std::vector<AnyObject> items;
};

// Holds an object and prevents clients from changing it.
template <class T> class Locked {
public:
    Locked() = default;
    Locked(std::shared_ptr<T> object) : object_(std::move(object)) {
        if (object_)
            ++object_->locks;
    }
    Locked(const Locked &other) : Locked(other.object_) {}
    Locked(Locked &&other) noexcept : object_(std::move(other.object_)) {}
    ~Locked() {
        if (object_)
            --object_->locks;
    }
    Locked &operator=(Locked other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    const std::shared_ptr<T> &get() const { return object_; }
    T *operator->() const { return object_.get(); }
    explicit operator bool() const { return bool(object_); }

private:
    std::shared_ptr<T> object_;
};

// All objects and the sessions that hold references to them.
class ObjectTable {
public:
    template <class T, class... Arguments> std::shared_ptr<T> make(Arguments &&...arguments) {
        auto object = std::make_shared<T>(std::forward<Arguments>(arguments)...);
        object->id = find_free_id();
        objects_[object->id] = object;
        return object;
    }
    std::shared_ptr<List> make_list(const std::vector<std::string> &texts);

    AnyObject look_up(int id) const; // null if there is none
    // Throws if there is no such object, or if it has another type.
    template <class T> std::shared_ptr<T> find(int id) const {
        auto object = std::dynamic_pointer_cast<T>(look_up(id));
        if (!object)
            throw Failure{QuorbOXA::ERROR_CODE_UNKNOWN_OBJECT_ID};
        return object;
    }
    // Like find(), for an object that is about to be changed. Throws if it is locked.
    template <class T> std::shared_ptr<T> find_unlocked(int id) const {
        auto object = find<T>(id);
        if (object->locks > 0)
            throw Failure{QuorbOXA::ERROR_CODE_OBJECT_IS_LOCKED};
        return object;
    }

    uint16_t open_session();
    void check_session(int session) const; // throws if there is none
    void close_session(int session) { sessions_.erase(uint16_t(session)); }
    void close_all_sessions() { sessions_.clear(); }

    // Adds a reference for the session and returns the object's ID, or 0 if object is null.
    uint16_t hand_out(int session, const AnyObject &object);
    void release(int session, int id);

    std::vector<AnyObject> objects() const;
    int count_references(int id) const; // by sessions
    int count_sessions() const { return int(sessions_.size()); }

private:
    struct References {
        AnyObject object;
        int count = 0;
    };

    uint16_t find_free_id();

    std::map<uint16_t, std::weak_ptr<Object>> objects_;
    std::map<uint16_t, std::map<uint16_t, References>> sessions_;
};

} // namespace simulated_oxa
