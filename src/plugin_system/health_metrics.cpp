#include "plugin_system/health_metrics.h"

#include "bindings/coprocessor_device.h"
#include "bindings/main_board_device.h"

HealthReader module_health_reader(const CoprocessorDevice &device) {
    return [device]() -> QStringList {
        const auto count = device.get_spiqnp_error_count();
        return {QString::number(count.error_count_ack_checksum), QString::number(count.error_count_message_checksum),
                QString::number(count.error_count_frame), QString::number(count.error_count_overflow)};
    };
}

HealthReader board_health_reader(const MainBoardDevice &device, const QString &ports) {
    return [device, ports]() -> QStringList {
        QStringList ack_checksum, message_checksum, frame, overflow;
        for (QChar port : ports) {
            const auto count = device.get_spiqnp_error_count(port.toLatin1());
            const QString text = QString(port.toUpper()) + ": %1";
            ack_checksum += text.arg(count.error_count_ack_checksum);
            message_checksum += text.arg(count.error_count_message_checksum);
            frame += text.arg(count.error_count_frame);
            overflow += text.arg(count.error_count_overflow);
        }
        return {ack_checksum.join(", "), message_checksum.join(", "), frame.join(", "), overflow.join(", ")};
    };
}
