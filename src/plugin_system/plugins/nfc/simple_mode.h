#pragma once

#include <QTreeWidget>

#include "bindings/quorblet_nfc.h"
#include "plugin_system/plugin_base.h"

namespace nfc {

// The tags that a module which scans on its own has seen of late.
class SimpleMode : public QTreeWidget {
public:
    SimpleMode(PluginBase &tab, const QuorbletNFC &device);

    void set_polling(bool on) { polling_->set_period(on ? 250 : 0); }

private:
    using Tag = std::optional<QuorbletNFC::SimpleGetTagID>; // nothing if the module didn't tell

    void show_tags(const std::vector<Tag> &tags);

    CallbackEmulator *const polling_;
};

} // namespace nfc
