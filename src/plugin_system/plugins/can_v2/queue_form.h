#pragma once

#include "bindings/quorblet_can_v2.h"
#include "plugin_system/plugins/can/can_panel.h"

namespace can_v2 {

// Configures the device's buffers and backlogs. The sizes of the read buffers are entered as a comma-separated list.
class QueueForm : public QObject {
public:
    QueueForm(can::CANPanel &panel, const QuorbletCANV2 &device);

private:
    using Configuration = QuorbletCANV2::QueueConfiguration;

    Configuration get_entered() const; // throws std::invalid_argument with a message for the user
    void show_values(const Configuration &configuration);
    void save();

    QSpinBox *const write_buffer_size_, *const write_buffer_timeout_, *const write_backlog_size_;
    QLineEdit *const read_buffer_sizes_;
    QSpinBox *const read_backlog_size_;
    QPushButton *const save_;
    SettingsGroup<Configuration> *const queues_;
};

} // namespace can_v2
