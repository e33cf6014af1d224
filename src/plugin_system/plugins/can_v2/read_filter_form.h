#pragma once

#include <optional>

#include "bindings/quorblet_can_v2.h"
#include "plugin_system/parts/question.h"
#include "plugin_system/plugins/can/can_panel.h"

namespace can_v2 {

// Shows the filter of one read buffer at a time. It can be edited once it has been read.
class ReadFilterForm : public QObject {
public:
    ReadFilterForm(can::CANPanel &panel, const QuorbletCANV2 &device);

private:
    using Configuration = QuorbletCANV2::ReadFilterConfiguration;
    static constexpr int BUFFERS = 32;

    void read_next();
    void update_buffer();
    void show_buffer();
    void show_values(const Configuration &configuration);
    void adapt_to_mode();
    void save();
    std::optional<Configuration> &shown_filter() { return filters_.at(size_t(buffer_->currentIndex())); }

    PluginBase &tab_;
    const QuorbletCANV2 device_;
    QComboBox *const buffer_, *const mode_;
    SpinBoxHex *const mask_, *const identifier_;
    QPushButton *const save_, *const reset_;
    std::array<std::optional<Configuration>, BUFFERS> filters_; // as last read or saved
    Question filter_;                                           // reads the next unknown filter
};

} // namespace can_v2
