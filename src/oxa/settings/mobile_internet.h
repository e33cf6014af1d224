#pragma once

#include <array>

#include "oxa/settings/script_poll.h"
#include "oxa/settings/settings_page.h"

class QComboBox;
class QFormLayout;
class QJsonObject;
class QLineEdit;
class QPushButton;
class QScrollArea;
class SecretRow;

namespace oxa {

// The page for the board's mobile internet connection. The configuration is stored on the board.
class OXATabSettingsMobileInternet final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsMobileInternet(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override { status_poll_.stop(); }

private:
    QWidget *make_status_box();
    QWidget *make_configuration_box();

    void show_status(const QString &answer);
    void refresh();
    void show_configuration(const QJsonObject &configuration);
    void connect_board();
    void show_result(const ScriptResult &result);
    QString find_problem() const; // error message; empty if the input is valid
    void choose_preset();

    QScrollArea *const content_;
    std::array<QLabel *, 7> status_;
    QComboBox *const modem_;
    QLineEdit *const dial_, *const apn_, *const username_;
    SecretRow *const password_, *const pin_;
    QPushButton *const button_presets_, *const button_refresh_, *const button_connect_;
    ScriptPoll status_poll_;
    bool is_status_readable_ = true;
};

} // namespace oxa
