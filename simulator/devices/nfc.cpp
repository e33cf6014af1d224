#include "simulator/devices/nfc_tags.h"

namespace {

// Only the operations of the current mode can be started.
class NFCModule {
public:
    explicit NFCModule(SimulatedDevice &device) : device_(device) {}

    // Returns the operations of mode, or null while the module is in another one.
    Operations *in_mode(int mode) { return device_.get("get_mode") == mode ? &operations_.at(mode) : nullptr; }

    void set_mode(int mode) {
        for (auto &[other, operations] : operations_)
            operations.stop();
        if (auto found = operations_.find(mode); found != operations_.end())
            found->second.initialize();
    }

    void start(int mode, int operation, std::function<bool()> work, milliseconds duration = 20ms) {
        if (Operations *operations = in_mode(mode))
            operations->start(operation, std::move(work), duration);
    }

    // Works only after discovery.
    void start_transfer(int mode) {
        const Operations *operations = in_mode(mode);
        if (operations && operations->is_in(Operations::READY | DISCOVER))
            start(mode, TRANSFER, [] { return true; });
    }

    static constexpr int CARD_EMULATION = 1, P2P = 2, READER = 3;
    static constexpr int DISCOVER = 2, TRANSFER = 3;

private:
    SimulatedDevice &device_;
    std::map<int, Operations> operations_ = {
        {CARD_EMULATION, {device_, "cardemu_get_state", "CALLBACK_CARDEMU_STATE_CHANGED"}},
        {P2P, {device_, "p2p_get_state", "CALLBACK_P2P_STATE_CHANGED"}},
        {READER, {device_, "reader_get_state", "CALLBACK_READER_STATE_CHANGED"}}};
};

void equip_reader(SimulatedDevice &device, const std::shared_ptr<NFCModule> &module,
                  const std::shared_ptr<Tags> &tags) {
    constexpr int REQUEST_TAG = 2, AUTHENTICATE = 3, WRITE_PAGE = 4, REQUEST_PAGE = 5;
    const auto start = [module](int operation, const std::function<bool()> &work) {
        module->start(NFCModule::READER, operation, work);
    };
    device.answer("reader_request_tag_id", [=] {
        // Each request finds the next tag, unless a page of the current one was just read or written.
        const Operations *reader = module->in_mode(NFCModule::READER);
        const bool stays = reader && (reader->is_in(Operations::READY | WRITE_PAGE) ||
                                      reader->is_in(Operations::READY | REQUEST_PAGE));
        start(REQUEST_TAG, [=] { return stays || tags->select_next(); });
    });
    device.live("reader_get_tag_id_low_level", [tags] {
        const Bytes &id = tags->tag(tags->selected()).id;
        return json{{"tag_type", tags->selected()}, {"tag_id_length", id.size()}, {"tag_id_data", id}};
    });
    device.answer("reader_authenticate_mifare_classic_page", [=](const json &request) {
        start(AUTHENTICATE, [=] { return tags->authenticate(request["page"], request["key"]); });
    });
    device.answer("reader_request_page", [=](const json &request) {
        start(REQUEST_PAGE, [=] { return tags->read(request["page"], request["length"]); });
    });
    device.live("reader_read_page", [tags] { return tags->buffer(); });
    device.on("reader_write_page_low_level", [=, &device](const json &chunk) {
        const Bytes data = device.get("reader_write_page", chunk["page"]);
        if (data.size() == chunk["data_length"])
            start(WRITE_PAGE, [=] { return tags->write(chunk["page"], data); });
    });
}

} // namespace

// There are tags on the module, and a reader or another module next to it.
static const Behaviour nfc("nfc", [](SimulatedDevice &device) {
    const auto module = std::make_shared<NFCModule>(device);
    const auto tags = std::make_shared<Tags>(5);
    device.on("set_mode", [=](int mode) {
        tags->drop();
        module->set_mode(mode);
    });
    equip_reader(device, module, tags);

    for (const auto &[mode, name] :
         {std::pair(NFCModule::CARD_EMULATION, "cardemu"), std::pair(NFCModule::P2P, "p2p")}) {
        const std::string prefix = name;
        device.answer(prefix + "_start_discovery",
                      [module, mode = mode] { module->start(mode, NFCModule::DISCOVER, [] { return true; }, 300ms); });
        device.answer(prefix + "_start_transfer", [module, mode = mode] { module->start_transfer(mode); });
    }
    // The other module sends "Hi", or what it has received.
    device.set("p2p_read_ndef", {0xd1, 1, 5, 'T', 2, 'e', 'n', 'H', 'i'});

    device.live("simple_get_tag_id_low_level", [=, &device](int index) -> json {
        if (index >= tags->count())
            return {0, 0, Bytes(), 0};
        const Bytes &id = tags->tag(index).id;
        return {index, id.size(), id, int(device.seconds() * 1000) % 5000 + 1000 * index};
    });
});
