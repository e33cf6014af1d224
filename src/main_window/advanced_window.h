#pragma once

#include <optional>

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

#include "bindings/device.h"
#include "core/device_info.h"
#include "widgets/tool_window.h"

// Calibrates the analog-to-digital converter of a main board, using a potentiometer at one of its ports.
class AdvancedWindow final : public ToolWindow {
public:
    explicit AdvancedWindow(QWidget *parent);

    void refresh() override;
    void set_ipcon_available(bool available) override;

protected:
    void showEvent(QShowEvent *event) override;

private:
    PluginBase *board() const; // null if no board can be calibrated
    void board_selected();
    void fill_ports(const QVariant &selected);
    void read_calibration();
    void calibrate();
    void update_ui_state();

    bool ipcon_available_ = false;
    bool is_calibrating_ = false;
    QComboBox *const combo_quorb_ = new QComboBox; // item data: UID
    QComboBox *const combo_port_ = new QComboBox;  // item data: port letter
    QCheckBox *const check_enable_calibration_ = new QCheckBox("Enable Calibration");
    QPushButton *const button_calibrate_;
    QLabel *const label_offset_ = new QLabel("-");
    QLabel *const label_gain_ = new QLabel("-");
};
