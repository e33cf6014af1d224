#pragma once

#include "bindings/quorblet_nfc.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/nfc/record_rows.h"

namespace nfc {

// Controls of the card emulation mode: the module acts as a tag and sends its record to each reader nearby.
class CardEmulation : public QWidget {
public:
    CardEmulation(PluginBase &tab, const QuorbletNFC &device);

    void state_changed(int state);
    void end_discovery() { repeats_ = false; }

private:
    void start_discovery(const Complain &complain);

    PluginBase &tab_;
    const QuorbletNFC device_;
    std::optional<RecordRows> record_;
    bool repeats_ = false; // restart the discovery whenever the module is idle
};

} // namespace nfc
