#include "bindings/quorblet_remote_switch_v2.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/remote_switch/socket_form.h"

#include <QGroupBox>
#include <QPlainTextEdit>
#include <QScrollBar>

namespace remote_switch_v2 {

using Dev = QuorbletRemoteSwitchV2;

// The latest input that the module has received. The text has all its values, so equal texts mean equal inputs.
struct RemoteInput {
    int repeats;
    QString text;
};

static RemoteInput make_input(const QStringList &lines, int repeats) {
    return {repeats, lines.join('\n') + QString("\nRepeats = %1\n").arg(repeats)};
}

static RemoteInput read_input(const Dev &device, int remote_type) {
    switch (remote_type) {
    case Dev::REMOTE_TYPE_A: {
        const auto status = device.get_remote_status_a();
        return make_input({"Remote Type - A:", QString("House code = %1").arg(status.house_code),
                           QString("Receiver code = %1").arg(status.receiver_code),
                           QString("Switch to = %1").arg(status.switch_to)},
                          status.repeats);
    }
    case Dev::REMOTE_TYPE_B: {
        const auto status = device.get_remote_status_b();
        return make_input({"Remote Type - B:", QString("Address = %1").arg(status.address),
                           QString("Unit = %1").arg(status.unit), QString("Switch to = %1").arg(status.switch_to),
                           QString("Dim value = %1").arg(status.dim_value)},
                          status.repeats);
    }
    default: {
        const auto status = device.get_remote_status_c();
        return make_input({"Remote Type - C:", QString("System code = %1").arg(QChar(uint8_t(status.system_code))),
                           QString("Device code = %1").arg(status.device_code),
                           QString("Switch to = %1").arg(status.switch_to)},
                          status.repeats);
    }
    }
}

// Logs the buttons pressed on hand-held remotes.
class Receiver : public QGroupBox {
public:
    Receiver(PluginBase &tab, const Dev &device) : QGroupBox("Remote"), tab_(tab), device_(device) {
        type_ = add_row(this, "Type:", named(choice({"A", "B", "C"}), "Remote Type"));
        minimum_repeats_ = add_row(this, "Minimum Repeats:", number(1, 65535, 1));
        log_ = add_row(this, "Remote Input:", new QPlainTextEdit);
        log_->setReadOnly(true);
        log_->setUndoRedoEnabled(false);
        auto *clear = named(new QPushButton("Clear"));
        connect(clear, &QPushButton::clicked, log_, &QPlainTextEdit::clear);
        form_layout(this)->addRow("", clear);

        connect(type_, qOverload<int>(&QComboBox::currentIndexChanged), this, &Receiver::write_type);
        timer_.setInterval(50);
        connect(&timer_, &QTimer::timeout, this, &Receiver::read);
        connect(&tab, &PluginBase::started, this, [this] {
            forget_configuration();
            timer_.start();
            read();
        });
        connect(&tab, &PluginBase::stopped, &timer_, &QTimer::stop);
        forget_configuration();
    }

private:
    void forget_configuration() {
        configured_ = false;
        for (QWidget *field : std::initializer_list<QWidget *>{type_, minimum_repeats_})
            field->setEnabled(false); // an edit would race with the module's answer
    }

    // Sends one request at a time, so that they don't pile up and delay the tab's other reads if the module is silent.
    void read() {
        if (waiting_ || (configured_ && type_->currentIndex() < 0))
            return;
        waiting_ = true;
        const auto ask = [this](auto question, auto on_answer) {
            tab_.read_for(
                this, question,
                [this, on_answer](const auto &answer) {
                    waiting_ = false;
                    on_answer(answer);
                },
                OnFailure::count, [this] { waiting_ = false; });
        };
        if (!configured_)
            return ask([device = device_] { return device.get_remote_configuration(); },
                       [this](const Dev::RemoteConfiguration &configuration) { show_configuration(configuration); });
        const int type = type_->currentIndex();
        ask([device = device_, type] { return read_input(device, type); },
            [this, type](const RemoteInput &input) { take_input(type, input); });
    }

    void show_configuration(const Dev::RemoteConfiguration &configuration) {
        fill(minimum_repeats_, configuration.minimum_repeats);
        type_->setCurrentIndex(type_->findData(configuration.remote_type)); // if it changes, it is written back
        configured_ = true;
        type_->setEnabled(true);
        minimum_repeats_->setEnabled(true);
    }

    void write_type(int type) {
        if (type < 0)
            return; // the module has a type that this program doesn't know
        tab_.queue(
            [device = device_, type] {
                const auto configuration = device.get_remote_configuration();
                device.set_remote_configuration(type, configuration.minimum_repeats, configuration.callback_enabled);
            },
            Ignore{}, configured_ ? OnFailure::report : OnFailure::count); // at first the tab writes, not the user
    }

    void take_input(int type, const RemoteInput &input) {
        if (input.repeats <= minimum_repeats_->value())
            return;
        const QString last = std::exchange(last_inputs_[type], input.text);
        if (last.isNull() || last == input.text) // the first input may be old
            return;
        log_->appendPlainText(input.text);
        log_->verticalScrollBar()->setValue(log_->verticalScrollBar()->maximum());
    }

    PluginBase &tab_;
    const Dev device_;
    QComboBox *type_;
    QSpinBox *minimum_repeats_;
    QPlainTextEdit *log_;
    QTimer timer_;
    bool configured_ = false;            // the module's configuration has been read
    bool waiting_ = false;               // for an answer
    std::array<QString, 3> last_inputs_; // by type
};

class RemoteSwitchV2 final : public DeviceTab<Dev> {
public:
    RemoteSwitchV2(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *columns = new QHBoxLayout(this);
        columns->addWidget(new remote_switch::SocketForm(*this, remote_switch::make_transmitter(device)));
        columns->addWidget(new Receiver(*this, device), 1);
    }
};

static const RegisterTab<RemoteSwitchV2> registered{"remote_switch_v2"};

} // namespace remote_switch_v2
