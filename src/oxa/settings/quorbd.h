#pragma once

#include "oxa/board/config_text.h"
#include "oxa/settings/settings_page.h"

class IpEdit;
class QComboBox;
class QLineEdit;
class QPushButton;
class QSpinBox;

namespace oxa {

// The settings of the Quorb Daemon on the board.
class OXATabSettingsQuorbd final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsQuorbd(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override { refresh(); }
    void tab_off_focus() override {}

private:
    // A key of the daemon's configuration file. show() and value() transfer its value, as text, to and from a widget.
    struct Field {
        QString key, fallback;
        std::function<void(const QString &)> show;
        std::function<QString()> value;
    };
    void add_spin(const QString &key, const QString &fallback, QSpinBox *spin);
    void add_choice(const QString &key, const QString &fallback, QComboBox *combo);
    void add_address(const QString &key, const QString &fallback, IpEdit *edit);

    void refresh();
    void update_quorbd_widget_data();
    void quorbd_settings_changed();
    void save();

    QLineEdit *const secret_;
    QPushButton *const button_refresh_;
    QPushButton *const button_save_;
    std::vector<Field> fields_;
    std::optional<KeyValues> config_; // needed for saving; nullopt until the file was read
    bool filling_ = false;
    std::stop_source refresh_;
    std::unique_ptr<MainWindowLock> lock_;
};

} // namespace oxa
