#pragma once

#include <QComboBox>
#include <QPushButton>

#include "oxa/console/terminal_widget.h"
#include "oxa/oxa_tab.h"

namespace oxa {

// A terminal on the board's serial port, which exists while the board is connected to this computer by USB.
class OXATabConsole final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabConsole(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override {}

private:
    void refresh_ports();
    void connect_or_disconnect();
    void set_connected(bool connected);
    void show_connect_error(const Failure &failure);

    QComboBox *const combo_serial_port_;
    QPushButton *const refresh_button_;
    QPushButton *const connect_button_;
    TerminalWidget *const console_;
};

} // namespace oxa
