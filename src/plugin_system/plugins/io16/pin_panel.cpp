#include "plugin_system/plugins/io16/pin_panel.h"

#include <algorithm>

#include <QGridLayout>
#include <QScopeGuard>

#include "plugin_system/parts/centered_row.h"

PinPanel::PinPanel(ControlRows &panel, const PinDevice &device)
    : QObject(&panel.tab),
      tab_(panel.tab),
      device_(device),
      selector_(choice(device.pins)),
      direction_(choice_of_values({{"Input", true}, {"Output", false}})),
      value_(named(new QComboBox, "Value")) {
    auto *tables = new QWidget;
    auto *columns = new QHBoxLayout(tables);
    columns->setSpacing(30);
    columns->addStretch();
    std::vector<Monoflop::Channel> monoflops;
    QGridLayout *table = nullptr;
    for (int i = 0; i < device.pins.size(); ++i) {
        if (i % device_.pins_per_table == 0) {
            table = new QGridLayout;
            table->setHorizontalSpacing(12);
            table->setVerticalSpacing(3);
            columns->addLayout(table);
        }
        monoflops.push_back(add_to_table(table, i));
    }
    columns->addStretch();
    tables->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    panel.add_row(tables);

    auto *editor = new CenteredRow(panel);
    editor->add(device.pin_label, named(selector_, device.pin_label));
    editor->add("Direction:", named(direction_, "Direction"));
    value_label_ = editor->add<FixedSizeLabel>("Value:", value_);
    value_label_->reserve({device.configuration_label});
    value_label_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    value_->setMinimumContentsLength(int(qstrlen("Pull-Up")));
    auto *save_button = button("Save", [this] { save(); });
    // The debounce period may have a "Save", too.
    save_button->setAccessibleName("Save " + device.pin_label.chopped(1));
    editor->add(save_button);

    monoflop_ = new Monoflop(tab_, device.monoflop, monoflops, [this](int channel, int value) {
        Pin &pin = pins_[size_t(channel)];
        show_level(pin, value != 0);
        // The value is a level only if "Output" is selected: the user may be about to make the pin an input.
        if (device_.starts_with_level && &pin == &selected() && direction_->currentText() == "Output")
            value_->setCurrentIndex(value_->findData(value != 0));
    });
    monoflop_editor_ = new MonoflopEditor(*monoflop_, monoflops);
    auto *monoflop = new CenteredRow(panel);
    monoflop->add("Monoflop Value:", monoflop_editor_->values);
    monoflop->add("Monoflop Time [ms]:", monoflop_editor_->times);
    monoflop->add(monoflop_editor_->go);

    connect(selector_, qOverload<int>(&QComboBox::currentIndexChanged), this, &PinPanel::edit_selected);
    connect(direction_, qOverload<int>(&QComboBox::currentIndexChanged), this, &PinPanel::offer_values);
    edit_selected();

    connect(&tab_, &PluginBase::started, this, &PinPanel::read_all);
    using Answer = std::pair<int, std::vector<bool>>;
    tab_.poll([read = device.read_levels, written = written_save_] { return Answer{written->load(), read()}; },
              [this](const Answer &answer) { show_levels(answer.second, answer.first); }, 50);
}

Monoflop::Channel PinPanel::add_to_table(QGridLayout *table, int number) {
    const auto add_row = [table](int row, const std::array<QLabel *, 5> &cells) {
        for (size_t column = 0; column < cells.size(); ++column)
            table->addWidget(cells[column], row, int(column));
    };
    const int row = number % device_.pins_per_table;
    if (row == 0) {
        // With two tables, there is no room for this text in one line.
        const QString gap = device_.pins_per_table < device_.pins.size() ? "\n" : " ";
        add_row(0, {new QLabel(device_.pin_label), new QLabel("Value:"), new QLabel("Direction:"),
                    new QLabel(device_.configuration_label), new QLabel("Monoflop Time" + gap + "Remaining [ms]:")});
    }
    const auto add_cell = [number](const QString &name, const QStringList &texts) {
        auto *cell = named(new FixedSizeLabel(texts.first()), QString("%1 %2").arg(name).arg(number));
        cell->reserve(texts);
        return cell;
    };
    Pin pin{add_cell("Value", {"-", "High", "Low"}), add_cell("Direction", {"-", "Input", "Output"}),
            add_cell("Configuration", {"-", "Pull-Up", "Default"})};
    Monoflop::Channel monoflop = Monoflop::make_channel(number, device_.pins[number], "High", "Low");
    monoflop.time_remaining = add_cell("Time Remaining", {"0"});
    add_row(row + 1,
            {new QLabel(device_.pins[number]), pin.level, pin.direction, pin.configuration, monoflop.time_remaining});
    pins_.push_back(pin);
    return monoflop;
}

void PinPanel::read_all() {
    for (Pin &pin : pins_)
        pin.known.reset();
    offered_ = entered();          // discards unsaved edits
    if (device_.starts_with_level) // the editor needs the levels
        tab_.read_for(this, device_.read_levels,
                      [this, saves = saves_](const std::vector<bool> &levels) { show_levels(levels, saves); });
    for (size_t i = 0; i < pins_.size(); i += size_t(device_.pins_per_read))
        read(int(i));
}

void PinPanel::read(int pin) {
    const int first = pin - pin % device_.pins_per_read;
    Question &question = questions_.try_emplace(first, tab_).first->second;
    question.ask([read = device_.read_configurations, first] { return read(first); },
                 [this, first, save = saves_](const std::vector<PinDevice::Configuration> &configurations) {
                     for (size_t i = 0; i < configurations.size(); ++i) {
                         if (Pin &pin = pins_[size_t(first) + i]; pin.last_save <= save)
                             show(pin, configurations[i]);
                     }
                     if (!std::all_of(pins_.begin(), pins_.end(), [](const Pin &pin) { return pin.known.has_value(); }))
                         return;
                     if (selected().last_save <= save && entered() == offered_)
                         edit_selected();
                     else
                         offer_monoflop();
                 });
}

void PinPanel::show(Pin &pin, const PinDevice::Configuration &configuration) {
    pin.known = configuration;
    pin.direction->setText(configuration.input ? "Input" : "Output");
    pin.configuration->setText(!configuration.input ? "-" : configuration.value ? "Pull-Up" : "Default");
}

void PinPanel::show_level(Pin &pin, bool high) {
    pin.level->setText(high ? "High" : "Low");
    pin.high = high;
}

void PinPanel::show_levels(const std::vector<bool> &levels, int save) {
    for (size_t i = 0; i < std::min(levels.size(), pins_.size()); ++i) {
        if (pins_[i].last_save <= save)
            show_level(pins_[i], levels[i]);
    }
}

void PinPanel::edit_selected() {
    const Pin &pin = selected();
    direction_->setCurrentIndex(pin.known ? direction_->findData(pin.known->input) : -1);
    offer_values();
    offered_ = entered();
    offer_monoflop();
}

void PinPanel::offer_monoflop() {
    const Pin &pin = selected();
    monoflop_editor_->select(selector_->currentIndex(), pin.known && !pin.known->input);
}

void PinPanel::offer_values() {
    value_->clear();
    if (direction_->currentIndex() < 0)
        return;
    const bool input = direction_->currentData().toBool();
    value_label_->setText(input ? device_.configuration_label : "Value:");
    value_->addItem(input ? "Pull-Up" : "High", true);
    value_->addItem(input ? "Default" : "Low", false);
    const Pin &pin = selected();
    if (!pin.known)
        return;
    bool value = pin.known->value;
    if (device_.starts_with_level)
        value = input ? pin.known->input && value : pin.high;
    value_->setCurrentIndex(value_->findData(value));
}

void PinPanel::save() {
    if (direction_->currentIndex() < 0 || value_->currentIndex() < 0)
        return;
    const int pin = selector_->currentIndex();
    const PinDevice::Configuration configuration{direction_->currentData().toBool(), value_->currentData().toBool()};
    selected().last_save = ++saves_;
    tab_.queue(
        [write = device_.write, pin, configuration, written = written_save_, save = saves_] {
            const auto ended = qScopeGuard([&] { *written = save; });
            write(pin, configuration);
        },
        [this, pin, configuration] {
            if (!configuration.input && monoflop_->active(pin) && !device_.write_ends_monoflop())
                tab_.queue([switch_output = device_.switch_output, pin, high = configuration.value] {
                    switch_output(pin, high);
                });
        });
    offered_ = entered();
    if (!configuration.input)
        show_level(selected(), configuration.value);
    if (device_.starts_with_level) {
        // A read could return the level from before the write, so show the entered configuration instead.
        show(selected(), configuration);
        offer_monoflop();
    } else {
        read(pin);
    }
}
