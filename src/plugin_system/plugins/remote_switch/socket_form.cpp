#include "plugin_system/plugins/remote_switch/socket_form.h"

#include <QHBoxLayout>

#include "bindings/quorblet_remote_switch_v2.h"

namespace remote_switch {

constexpr int ALL_UNITS = 255;

template <class W> W *SocketForm::add_field(const QString &label, W *control, const Types &types) {
    fields_.emplace_back(control, types);
    return add_row(form_, label, control);
}

SocketForm::SocketForm(PluginBase &tab, const Transmitter &transmitter)
    : tab_(tab), transmitter_(transmitter), form_(new QFormLayout(this)) {
    type_ = add_row(form_, "Type:", choice({"A Switch", "B Switch", "B Dimmer", "C Switch"}));
    if (transmitter.only_type_a) {
        while (type_->count() > 1)
            type_->removeItem(1);
        form_->addRow("", new QLabel("More Types in FW Version 2.0.1"));
    }

    house_code_ = add_code("House Code", {"1", "2", "3", "4", "5"});
    receiver_code_ = add_code("Receiver Code", {"A", "B", "C", "D", "E"});
    dim_value_ =
        add_field("Dim Value:", new SliderSpinRow({.maximum = 15, .follow = SliderSpinSyncer::Follow::value_changed}),
                  {B_DIMMER});
    address_ = add_field("Address:", number(0, (1 << 26) - 1, 0), {B_SWITCH, B_DIMMER});
    unit_ = add_field("Unit:", number(0, 15, 0), {B_SWITCH, B_DIMMER});
    switch_all_ = add_field("", flag("Switch All"), {B_SWITCH, B_DIMMER});
    connect(switch_all_, &QCheckBox::toggled, this, [this](bool all) {
        unit_->setEnabled(!all);
        address_->setEnabled(!all || transmitter_.first_generation);
    });
    QStringList letters;
    for (char letter = 'A'; letter <= 'P'; ++letter)
        letters += QChar(letter);
    system_code_ = add_field("System Code:", choice(letters, 'A'), {C_SWITCH});
    device_code_ = add_field("Device Code:", number(1, 16, 1), {C_SWITCH});
    repeats_ = add_row(form_, "Repeats:", number(1, 255, 5));

    add_buttons(
        {{"Switch On", QuorbletRemoteSwitchV2::SWITCH_TO_ON}, {"Switch Off", QuorbletRemoteSwitchV2::SWITCH_TO_OFF}},
        "Switching...", {A_SWITCH, B_SWITCH, C_SWITCH});
    add_buttons({{"Dim", 0}}, "Dimming...", {B_DIMMER});
    reserve_space();
    connect(type_, qOverload<int>(&QComboBox::currentIndexChanged), this, &SocketForm::show_type);
    tab.on_callback(transmitter.switching_done, [this] { unlock(); });
    connect(&tab, &PluginBase::started, this, &SocketForm::unlock_if_done);
}

// Adds a five-bit number, with a check box for each bit.
QSpinBox *SocketForm::add_code(const QString &title, const QStringList &bits) {
    QWidget *row = transmitter_.first_generation ? new QGroupBox(title) : new QWidget;
    auto *layout = new QHBoxLayout(row);
    if (!transmitter_.first_generation)
        layout->setContentsMargins(0, 0, 0, 0);
    std::vector<QCheckBox *> switches;
    for (const QString &bit : bits)
        layout->addWidget(switches.emplace_back(flag(bit)));
    QSpinBox *code = named(number(0, 31, 0), title);
    layout->addWidget(code);

    connect(code, qOverload<int>(&QSpinBox::valueChanged), this, [switches](int value) {
        for (size_t i = 0; i < switches.size(); ++i)
            fill(switches[i], value >> i & 1);
    });
    for (size_t i = 0; i < switches.size(); ++i)
        connect(switches[i], &QCheckBox::toggled, code, [=] { code->setValue(code->value() ^ 1 << i); });
    add_field(transmitter_.first_generation ? "" : title + ":", row, {A_SWITCH});
    return code;
}

void SocketForm::add_buttons(const std::vector<std::pair<QString, int>> &buttons, const QString &busy,
                             const Types &types) {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (const auto &[text, switch_to] : buttons) {
        auto *button = named(new Growing<QPushButton>(text), text);
        button->reserve({busy});
        layout->addWidget(button);
        buttons_.emplace_back(button, text);
        connect(button, &QPushButton::clicked, this, [=, this, switch_to = switch_to] {
            for (auto *locked : row->findChildren<QPushButton *>()) {
                locked->setEnabled(false);
                locked->setText(busy);
            }
            send(switch_to);
        });
    }
    add_field("", row, types);
}

// Makes room for the fields of all types, so that common fields don't move when the type changes.
void SocketForm::reserve_space() {
    int label_width = 0;
    for (const auto *label : findChildren<QLabel *>())
        label_width = std::max(label_width, label->buddy() ? label->sizeHint().width() : 0);
    form_->labelForField(type_)->setMinimumWidth(label_width);

    QSize size;
    for (int type = type_->count() - 1; type >= 0; --type) {
        type_->setCurrentIndex(type);
        show_type();
        size = size.expandedTo(form_->sizeHint());
    }
    setMinimumSize(size);
}

void SocketForm::show_type() {
    for (const auto &[field, types] : fields_)
        show_row(field, std::ranges::find(types, type_->currentIndex()) != types.end());
}

void SocketForm::send(int switch_to) {
    sending_ = true;
    tab_.queue_for(
        this,
        [set_repeats = transmitter_.set_repeats, repeats = repeats_->value(), call = make_call(switch_to)] {
            set_repeats(repeats);
            call();
        },
        Ignore{}, OnFailure::report, [this] { unlock(); });
}

std::function<void()> SocketForm::make_call(int switch_to) const {
    const bool all = switch_all_->isChecked();
    const int address = all && !transmitter_.first_generation ? 0 : address_->value();
    const int unit = all ? ALL_UNITS : unit_->value();
    switch (type_->currentIndex()) {
    case A_SWITCH:
        return std::bind_front(transmitter_.switch_a, house_code_->value(), receiver_code_->value(), switch_to);
    case B_SWITCH:
        return std::bind_front(transmitter_.switch_b, address, unit, switch_to);
    case B_DIMMER:
        return std::bind_front(transmitter_.dim_b, address, unit, dim_value_->value());
    default:
        return std::bind_front(transmitter_.switch_c, char(system_code_->currentData().toInt()), device_code_->value(),
                               switch_to);
    }
}

void SocketForm::unlock() {
    sending_ = false;
    for (const auto &[button, text] : buttons_) {
        button->setEnabled(true);
        button->setText(text);
    }
}

void SocketForm::unlock_if_done() {
    if (!sending_)
        return;
    tab_.read_for(
        this, transmitter_.is_switching,
        [this](bool switching) {
            if (!switching)
                unlock();
        },
        OnFailure::count, [this] { unlock(); });
}

} // namespace remote_switch
