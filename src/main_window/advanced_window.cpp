#include "main_window/advanced_window.h"

#include <algorithm>

#include <QSignalBlocker>

#include "bindings/ip_connection.h"
#include "core/async_call.h"
#include "core/exception_reporter.h"
#include "core/inventory.h"
#include "core/resources.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

static QLabel *make_explanation() {
    auto *explanation =
        new QLabel("The following calibration calibrates the Analog to Digital Converter of the choosen Quorb above. "
                   "To do this you need a Linear- or Rotary Poti Quorblet or simlar. See the <a href=\"" +
                   get_address("Documentation") +
                   "/adc_calibration\">documentation</a> for more details.<br><br>"
                   "<b>Warning:</b> If you accidentially miscalibrate the ADC and you don't have an appropriate "
                   "Quorblet to recalibrate, you have to reflash the Quorb to go back to default.");
    explanation->setOpenExternalLinks(true);
    explanation->setWordWrap(true);
    // The layout could otherwise shrink the wrapped text to nothing. This also limits the size of the window.
    const int width = 60 * explanation->fontMetrics().averageCharWidth();
    explanation->setMinimumSize(width, explanation->heightForWidth(width));
    return explanation;
}

AdvancedWindow::AdvancedWindow(QWidget *parent)
    : ToolWindow(parent), button_calibrate_(make_button("Calibrate", [this] { calibrate(); })) {
    setWindowTitle("Advanced Functions");
    auto *form = form_layout(this);
    add_row(form, "Quorb:", combo_quorb_);
    add_row(form, "Port:", combo_port_);
    form->addRow(make_explanation());
    form->addRow(named(check_enable_calibration_, "Enable Calibration"));
    form->addRow(button_calibrate_);
    add_row(form, "Offset:", label_offset_);
    add_row(form, "Gain:", label_gain_);
    form->addRow(make_button("Close", [this] { close(); }));

    connect(combo_quorb_, qOverload<int>(&QComboBox::currentIndexChanged), this, &AdvancedWindow::board_selected);
    connect(check_enable_calibration_, &QCheckBox::toggled, this, &AdvancedWindow::update_ui_state);
    follow_inventory();
    refresh();
}

void AdvancedWindow::refresh() {
    const QVariant uid = combo_quorb_->currentData(), port = combo_port_->currentData();
    {
        const QSignalBlocker silence(combo_quorb_);
        combo_quorb_->clear();
        for (const auto &info : inventory().get_quorb_infos())
            combo_quorb_->addItem(info->get_combo_item(), info->uid.get());
        if (combo_quorb_->count() == 0)
            combo_quorb_->addItem("No Quorb found");
        combo_quorb_->setCurrentIndex(std::max(0, combo_quorb_->findData(uid)));
    }
    if (combo_quorb_->currentData() == uid) {
        fill_ports(port);
        read_calibration();
    } else {
        board_selected();
    }
    // The next click must not calibrate a board or port that the user hasn't chosen.
    if (combo_quorb_->currentData() != uid || combo_port_->currentData() != port)
        check_enable_calibration_->setChecked(false);
}

void AdvancedWindow::set_ipcon_available(bool available) {
    ipcon_available_ = available;
    is_calibrating_ &= available; // callbacks of calls made before a disconnect never run
    update_ui_state();
    read_calibration();
}

void AdvancedWindow::showEvent(QShowEvent *event) {
    ToolWindow::showEvent(event);
    read_calibration();
}

PluginBase *AdvancedWindow::board() const {
    const auto info = inventory().get_device_info(combo_quorb_->currentData().toString());
    const bool has_device = info && info->plugin && info->plugin->api_device();
    return ipcon_available_ && has_device && combo_port_->count() > 0 ? info->plugin.data() : nullptr;
}

void AdvancedWindow::board_selected() {
    label_offset_->setText("-");
    label_gain_->setText("-");
    fill_ports({});
    read_calibration();
}

void AdvancedWindow::fill_ports(const QVariant &selected) {
    combo_port_->clear();
    if (const auto info = inventory().get_device_info(combo_quorb_->currentData().toString())) {
        for (const QChar port : info->quorblet_ports) {
            const auto devices = info->connections_get(port);
            // If there are several, only the last one is still connected.
            const QString device = devices.empty() ? QString() : ": " + devices.back()->get_combo_item();
            combo_port_->addItem(port.toUpper() + device, QString(port));
        }
    }
    combo_port_->setCurrentIndex(std::max(0, combo_port_->findData(selected)));
    if (combo_port_->count() == 0)
        check_enable_calibration_->setChecked(false);
    update_ui_state();
}

void AdvancedWindow::read_calibration() {
    const PluginBase *board = this->board();
    if (!board || !isVisible())
        return;
    async_call(
        this,
        [&ipcon = board->connection(), device = *board->api_device()] { return ipcon.get_adc_calibration(device); },
        [this, uid = board->device_info()->uid.get()](const IPConnection::ADCCalibration &calibration) {
            if (uid != combo_quorb_->currentData())
                return;
            label_offset_->setText(QString::number(calibration.offset));
            label_gain_->setText(QString::number(calibration.gain));
        },
        Ignore{});
}

void AdvancedWindow::calibrate() {
    const PluginBase *board = this->board();
    if (!board)
        return;
    const char port = combo_port_->currentData().toString().front().toLatin1();
    is_calibrating_ = true;
    update_ui_state();
    const auto end = [this] {
        is_calibrating_ = false;
        update_ui_state();
    };
    // Not in the board's queue: earlier calls could delay it until the user has turned the potentiometer again.
    async_call(
        this,
        [&ipcon = board->connection(), device = *board->api_device(), port] { ipcon.adc_calibrate(device, port); },
        [this, end] {
            end();
            read_calibration();
        },
        [end](const Failure &failure) {
            end();
            ExceptionReporter::report(failure);
        },
        {.queue = "calibration"});
}

void AdvancedWindow::update_ui_state() {
    // Must come first. When a control below is disabled, Qt moves its focus to the next one that is still enabled.
    enable_keeping_focus(button_calibrate_, board() && check_enable_calibration_->isChecked() && !is_calibrating_);
    const bool has_quorb = combo_quorb_->currentData().isValid();
    combo_quorb_->setEnabled(has_quorb && ipcon_available_);
    combo_port_->setEnabled(has_quorb && ipcon_available_);
    check_enable_calibration_->setEnabled(board());
}
