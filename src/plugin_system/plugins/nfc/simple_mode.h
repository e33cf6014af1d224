#pragma once

#include <QTreeWidget>

#include "bindings/quorblet_nfc.h"
#include "plugin_system/plugin_base.h"

namespace nfc {

// Panel of the simple mode: lists the tags that the module, which scans by itself, has seen recently.
class SimpleMode : public QTreeWidget {
public:
    SimpleMode(PluginBase &tab, const QuorbletNFC &device);

    void set_polling(bool on) { polling_->set_period(on ? 250 : 0); }

private:
    using Tag = std::optional<QuorbletNFC::SimpleGetTagID>; // nullopt if it couldn't be read

    void show_tags(const std::vector<Tag> &tags);

    CallbackEmulator *const polling_;
};

} // namespace nfc
