#include "simulator/oxa/objects.h"

namespace simulated_oxa {

namespace {

// Returns the lowest free ID. Reusing IDs early exposes clients that still use an old one.
template <class Map> uint16_t lowest_free_id(const Map &map, int error_code) {
    uint16_t id = 1;
    for (const auto &entry : map) {
        if (entry.first != id)
            break;
        if (++id == 0)
            throw Failure{error_code};
    }
    return id;
}

} // namespace

void String::write(size_t offset, const std::string &chunk) {
    if (offset + chunk.size() > room)
        throw Failure{QuorbOXA::ERROR_CODE_OUT_OF_RANGE};
    content.resize(std::max(content.size(), offset + chunk.size()));
    content.replace(offset, chunk.size(), chunk);
}

std::string List::text() const {
    std::string text = "[";
    for (const AnyObject &item : items)
        text += (text.size() == 1 ? "" : ", ") + item->text();
    return text + "]";
}

std::vector<std::string> List::texts() const {
    std::vector<std::string> texts;
    for (const AnyObject &item : items)
        texts.push_back(item->text());
    return texts;
}

void List::check_texts() const {
    for (const AnyObject &item : items) {
        if (item->type() != QuorbOXA::OBJECT_TYPE_STRING)
            throw Failure{QuorbOXA::ERROR_CODE_WRONG_LIST_ITEM_TYPE};
    }
}

AnyObject ObjectTable::look_up(int id) const {
    auto found = objects_.find(uint16_t(id));
    return found == objects_.end() ? nullptr : found->second.lock();
}

std::shared_ptr<List> ObjectTable::make_list(const std::vector<std::string> &texts) {
    std::vector<AnyObject> items;
    for (const std::string &text : texts)
        items.push_back(make<String>(text));
    return make<List>(std::move(items));
}

uint16_t ObjectTable::find_free_id() {
    std::erase_if(objects_, [](const auto &entry) { return entry.second.expired(); });
    return lowest_free_id(objects_, QuorbOXA::ERROR_CODE_NO_FREE_OBJECT_ID);
}

uint16_t ObjectTable::open_session() {
    const uint16_t session = lowest_free_id(sessions_, QuorbOXA::ERROR_CODE_NO_FREE_SESSION_ID);
    sessions_[session];
    return session;
}

void ObjectTable::check_session(int session) const {
    if (!sessions_.contains(uint16_t(session)))
        throw Failure{QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID};
}

uint16_t ObjectTable::hand_out(int session, const AnyObject &object) {
    check_session(session);
    if (!object)
        return 0;
    References &references = sessions_[uint16_t(session)][object->id];
    references.object = object;
    ++references.count;
    return object->id;
}

void ObjectTable::release(int session, int id) {
    check_session(session);
    auto &references = sessions_[uint16_t(session)];
    auto found = references.find(uint16_t(id));
    if (found == references.end())
        throw Failure{QuorbOXA::ERROR_CODE_UNKNOWN_OBJECT_ID};
    if (--found->second.count == 0)
        references.erase(found);
}

std::vector<AnyObject> ObjectTable::objects() const {
    std::vector<AnyObject> objects;
    for (const auto &[id, object] : objects_) {
        if (AnyObject live = object.lock())
            objects.push_back(std::move(live));
    }
    return objects;
}

int ObjectTable::count_references(int id) const {
    int count = 0;
    for (const auto &[session, references] : sessions_) {
        if (auto found = references.find(uint16_t(id)); found != references.end())
            count += found->second.count;
    }
    return count;
}

} // namespace simulated_oxa
