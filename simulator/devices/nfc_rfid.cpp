#include "simulator/devices/nfc_tags.h"

// Reads and writes 16 bytes at a time.
static const Behaviour nfc_rfid("nfc_rfid", [](SimulatedDevice &device) {
    const auto operations = std::make_shared<Operations>(device, "get_state", "CALLBACK_STATE_CHANGED");
    const auto tags = std::make_shared<Tags>(3);

    device.answer("request_tag_id", [=](int type) { operations->start(2, [=] { return tags->select(type); }); });
    device.live("get_tag_id", [tags] {
        const Bytes &id = tags->tag(tags->selected()).id;
        return json{{"tag_type", tags->selected()}, {"tid_length", id.size()}, {"tid", id}};
    });
    device.answer("authenticate_mifare_classic_page", [=](const json &request) {
        operations->start(3, [=] { return tags->authenticate(request["page"], request["key"]); });
    });
    device.answer("write_page", [=](const json &request) {
        operations->start(4, [=] { return tags->write(request["page"], request["data"]); });
    });
    device.answer("request_page", [=](int page) { operations->start(5, [=] { return tags->read(page, 16); }); });
    device.live("get_page", [tags] { return tags->buffer(); });
});
