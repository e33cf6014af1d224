#include "bindings/quorblet_dmx.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/parts/bus_leds.h"
#include "plugin_system/parts/callback_switch.h"
#include "plugin_system/parts/settings.h"
#include "plugin_system/plugins/dmx/channel_table.h"
#include "plugin_system/plugins/dmx/overview.h"

namespace dmx {

// As a master, sends the frame in its table. As a slave, shows the frames that another master sends.
class DMX final : public DeviceTab<QuorbletDMX> {
public:
    DMX(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
        : DeviceTab(ipcon, std::move(info)),
          overview_(new DMXOverview([this](int channel) { table_->scroll_to(channel); })),
          table_(new ChannelTable([this](int channel, int value) { overview_->show_value(channel, value); })) {
        auto *form = new QWidget;
        form_layout(form)->setContentsMargins({});
        auto *rows = new QVBoxLayout(this);
        rows->addWidget(table_, 1);
        rows->addWidget(overview_, 0, Qt::AlignHCenter);
        rows->addWidget(form);

        add_bus_leds(*this, device);
        add_settings(form);
        on_callback(device.CALLBACK_FRAME_STARTED, [this] { send_frame(); });
        on_callback(device.CALLBACK_FRAME, [this](const auto &frame, uint32_t) {
            if (frame && is_started())
                load(*frame);
        });
        run_at_start(*this, [device = device] { device.set_frame_callback_config(true, false, true, false); });
    }

private:
    void start() override {
        sending_ = false;
        lock_table();
    }
    void stop() override {
        may_send_ = false;
        first_read_.reset();
        lock_table(); // the next start reads the frame again, which would overwrite edits
    }

    void add_settings(QWidget *form) {
        QComboBox *mode = add_row(form, "DMX Mode:", choice({"Master", "Slave"}));
        QSpinBox *duration = add_row(form, "Frame Duration:", number(0, 1000, 100, " ms"));
        (new SettingsGroup(*this, access(device, &QuorbletDMX::get_frame_duration, &QuorbletDMX::set_frame_duration),
                           {}))
            ->add({}, duration);
        mode_->add({}, mode);

        mode_->follow([this, duration](int) {
            show_row(duration, is_master());
            // Only once the module has answered: if the user chooses "Slave", it may still be the master.
            const bool is_known = is_started() && !mode_->is_reading();
            if (is_known && !may_send_ && !first_read_)
                is_master() ? read_first_frame() : end_first_read(); // a slave has no frame that could be overwritten
            lock_table();
        });
    }

    bool is_master() const { return mode_->values() == device.DMX_MODE_MASTER; } // as shown

    // Locks the table of a slave. That of a master is locked until the module's frame is read, which would overwrite
    // edits.
    void lock_table() { table_->set_editable(is_master() && may_send_); }

    // Retries until it succeeds.
    void read_first_frame() {
        first_read_ = std::make_unique<QObject>();
        read_frame(
            first_read_.get(), [device = device] { return device.read_frame(); },
            [this](const QuorbletDMX::ReadFrame &answer) { load(answer.frame); },
            [this] { QTimer::singleShot(1000, first_read_.get(), [this] { read_first_frame(); }); });
    }

    void end_first_read() {
        first_read_.reset();
        may_send_ = true;
        lock_table();
    }

    void load(const std::vector<uint8_t> &frame) {
        table_->show_values(frame);
        end_first_read();
    }

    void send_frame() {
        if (!may_send_ || std::exchange(sending_, true))
            return;
        const Frame &frame = table_->frame();
        queue_frame(
            this,
            [device = device, values = std::vector<uint8_t>(frame.begin(), frame.end())] {
                device.write_frame(values);
            },
            [this] { sending_ = false; });
    }

    DMXOverview *const overview_;
    ChannelTable *const table_;
    SettingsGroup<uint8_t> *const mode_ =
        new SettingsGroup(*this, access(device, &QuorbletDMX::get_dmx_mode, &QuorbletDMX::set_dmx_mode), {});
    std::unique_ptr<QObject> first_read_; // context of the pending read
    bool may_send_ = false;               // false until the module's frame is read, which would be overwritten
    bool sending_ = false;                // a write is pending
};

static const RegisterTab<DMX> registered{"dmx"};

} // namespace dmx
