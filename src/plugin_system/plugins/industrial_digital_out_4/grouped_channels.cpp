#include "plugin_system/plugins/industrial_digital_out_4/grouped_channels.h"

#include <algorithm>
#include <numeric>

#include <QGridLayout>

#include "plugin_system/parts/monoflop_editor.h"

namespace {

constexpr char UNUSED = 'n';
constexpr ModuleGroup::Ports NO_GROUP = {UNUSED, UNUSED, UNUSED, UNUSED};

std::vector<int> served_channels(const ModuleGroup::Ports &ports) {
    if (ports == NO_GROUP)
        return {0, 1, 2, 3};
    std::vector<int> channels;
    for (int channel = 0; channel < 16; ++channel) {
        if (ports[size_t(channel / 4)] != UNUSED)
            channels.push_back(channel);
    }
    return channels;
}

bool contains(const std::vector<int> &channels, int channel) {
    return std::find(channels.begin(), channels.end(), channel) != channels.end();
}

} // namespace

GroupedChannels::GroupedChannels(ControlRows &panel, const ModuleGroup &group)
    : QObject(&panel.tab),
      tab_(panel.tab),
      group_(group),
      question_(panel.tab),
      device_ports_(NO_GROUP),
      set_(named(new QPushButton("Set\nGroup"), "Set Group")) {
    auto *selectors = new QWidget;
    auto *grid = new QGridLayout(selectors);
    grid->setColumnStretch(0, 1);
    grid->setColumnStretch(7, 1);
    grid->addWidget(new QLabel("Grouping:"), 1, 1);
    auto *channels = new QWidget;
    auto *columns = new QHBoxLayout(channels);
    columns->setSpacing(30);
    columns->addStretch();
    for (int slot = 0; slot < 4; ++slot) {
        const QString range = QString("%1-%2").arg(4 * slot).arg(4 * slot + 3);
        auto *combo = named(new QComboBox, range);
        combo->addItem("Off", UNUSED);
        combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        auto *label = new QLabel(range);
        label->setBuddy(combo);
        grid->addWidget(label, 0, 2 + slot);
        grid->addWidget(combo, 1, 2 + slot);
        selectors_[size_t(slot)] = combo;

        auto *block = new QWidget;
        (new QGridLayout(block))->setHorizontalSpacing(12);
        columns->addWidget(block);
        if (slot > 0)
            block->hide();
        blocks_[size_t(slot)] = block;
    }
    columns->addStretch();
    grid->addWidget(set_, 0, 6, 2, 1);
    set_->setEnabled(false); // until the group has been read
    connect(set_, &QPushButton::clicked, this, &GroupedChannels::set);
    panel.add_row(selectors);
    panel.add_row(channels);

    if (!group_.available_changes)
        tab_.read_for(this, group_.read_available, [this](int available) { available_ = available; });
    connect(&tab_, &PluginBase::started, this, &GroupedChannels::read);
}

void GroupedChannels::add(QWidget *picture, QWidget *value) {
    const int channel = channel_count_++;
    auto *grid = static_cast<QGridLayout *>(blocks_[size_t(channel / 4)]->layout());
    grid->addWidget(new QLabel(QString::number(channel)), channel % 4, 0);
    grid->addWidget(picture, channel % 4, 1);
    grid->addWidget(value, channel % 4, 2);
}

void GroupedChannels::read() {
    question_.ask(
        [group = group_, known = group_.available_changes ? std::nullopt : available_] {
            const int available = known ? *known : group.read_available();
            return std::pair(available, group.read());
        },
        [this](const std::pair<int, ModuleGroup::Ports> &present) {
            available_ = present.first;
            show(present.second);
        });
}

void GroupedChannels::show(const ModuleGroup::Ports &ports) {
    const std::vector<int> served = served_channels(ports);
    const ModuleGroup::Ports selected = selected_ports();
    for (size_t i = 0; i < ports.size(); ++i) {
        QComboBox *selector = selectors_[i];
        selector->clear();
        selector->addItem("Off", UNUSED);
        for (char port = 'a'; port <= 'd'; ++port) {
            if (*available_ >> (port - 'a') & 1)
                selector->addItem(QString("Port %1").arg(QChar(port).toUpper()), port);
        }
        const int current = std::max(0, selector->findData(ports[i]));
        // Keep the user's selection until it is set.
        const int chosen = selected[i] != device_ports_[i] ? selector->findData(selected[i]) : -1;
        selector->setCurrentIndex(chosen < 0 ? current : chosen);
        device_ports_[i] = char(selector->itemData(current).toInt());
        blocks_[i]->setVisible(contains(served, int(4 * i)));
    }
    set_->setEnabled(true);
    if (on_read_)
        on_read_(served);
}

ModuleGroup::Ports GroupedChannels::selected_ports() const {
    ModuleGroup::Ports ports;
    std::transform(selectors_.begin(), selectors_.end(), ports.begin(),
                   [](const QComboBox *combo) { return char(combo->currentData().toInt()); });
    return ports;
}

void GroupedChannels::set() {
    device_ports_ = selected_ports();
    tab_.queue([write = group_.write, ports = device_ports_] { write(ports); }, Ignore{}, OnFailure::report);
    if (on_set_)
        on_set_(served_channels(device_ports_));
    read();
}

void build_grouped_outputs(ControlRows &panel, const ModuleGroup &group, const OutputDevice &device,
                           const StatePicture::Files &pictures, const QString &monoflop_value_label) {
    std::vector<SwitchedOutputs::Channel> channels;
    for (int channel = 0; channel < 16; ++channel)
        channels.push_back({channel, pictures, QString("Pin %1").arg(channel)});
    auto *switched = new SwitchedOutputs(panel.tab, device, channels);
    auto *grouped = new GroupedChannels(panel, group);
    std::vector<Monoflop::Channel> monoflops;
    for (const SwitchedOutputs::Output &output : switched->outputs()) {
        grouped->add(output.picture, output.button);
        monoflops.push_back(output.monoflop);
    }
    QComboBox *pin =
        add_monoflop_row(panel, *new MonoflopEditor(switched->monoflop(), monoflops), monoflop_value_label);

    grouped->on_read([pin](const std::vector<int> &served) {
        const QVariant selected = pin->currentData();
        pin->clear();
        for (const int channel : served)
            pin->addItem(QString("Pin %1").arg(channel), channel);
        // Keep the selection, or "Go" would switch another pin than the user has chosen.
        pin->setCurrentIndex(std::max(0, pin->findData(selected)));
    });
    grouped->on_set([switched](const std::vector<int> &served) {
        for (const SwitchedOutputs::Output &output : switched->outputs()) {
            if (!contains(served, output.monoflop.number))
                switched->monoflop().abort_tracking(output.monoflop.number);
        }
        switched->read();
        switched->monoflop().read();
    });
}
