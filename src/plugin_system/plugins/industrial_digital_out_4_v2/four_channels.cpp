#include "plugin_system/plugins/industrial_digital_out_4_v2/four_channels.h"

#include <QGridLayout>

#include "plugin_system/parts/monoflop_editor.h"

FourChannels::FourChannels(ControlRows &panel, const QString &value_title) : grid_(new QGridLayout) {
    auto *table = new QWidget;
    auto *centered = new QHBoxLayout(table);
    centered->addStretch();
    centered->addLayout(grid_);
    centered->addStretch();
    grid_->setHorizontalSpacing(20);
    panel.add_row(table);
    add_row({new QLabel("Channel:"), new QLabel("Status:"), new QLabel(value_title), new QLabel("LED Configuration:")});
}

void FourChannels::add(QWidget *picture, QWidget *value, QWidget *led_config) {
    add_row({new QLabel(QString::number(rows_ - 1)), picture, value, led_config});
}

void FourChannels::add_row(const std::array<QWidget *, 4> &cells) {
    for (size_t column = 0; column < cells.size(); ++column)
        grid_->addWidget(cells[column], rows_, int(column));
    ++rows_;
}

void build_four_outputs(ControlRows &panel, const OutputDevice &device, const QString &value_title,
                        const StatePicture::Files &pictures, const std::array<QComboBox *, 4> &led_configs) {
    std::vector<SwitchedOutputs::Channel> channels;
    for (int channel = 0; channel < 4; ++channel)
        channels.push_back({channel, pictures, QString("Channel %1").arg(channel)});
    auto *switched = new SwitchedOutputs(panel.tab, device, channels);
    FourChannels table(panel, value_title);
    std::vector<Monoflop::Channel> monoflops;
    for (const SwitchedOutputs::Output &output : switched->outputs()) {
        table.add(output.picture, output.button, led_configs[monoflops.size()]);
        monoflops.push_back(output.monoflop);
    }
    QComboBox *channel = add_monoflop_row(panel, *new MonoflopEditor(switched->monoflop(), monoflops), "Value:");
    for (const Monoflop::Channel &monoflop : monoflops)
        channel->addItem(QString("Channel %1").arg(monoflop.number), monoflop.number);
}
