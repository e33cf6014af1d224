#pragma once

#include "oxa/settings/settings_page.h"

class QComboBox;
class QPlainTextEdit;
class QProgressBar;
class QPushButton;
class QStackedWidget;

namespace oxa {

// An editor for the configuration files of openHAB.
class OXATabSettingsOpenHAB final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsOpenHAB(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override {}

    struct File { // on the board
        QString name, path;
        bool deletable = true;
    };

private:
    struct ConfigFile {
        File file; // an empty name stands for a separator between two groups
        QWidget *page;
        QPlainTextEdit *edit = nullptr;
        std::optional<QString> content = {}; // as stored on the board; nullopt until it was read

        bool is_modified() const;
        QString get_combo_item() const;
    };

    void refresh_all_configs(const QString &select = {});
    void recreate_widgets(const std::vector<File> &files);
    void set_content(ConfigFile &config, const QString &content);
    void new_config();
    void create_config(const QString &name);
    void delete_config();
    void apply_changes();
    void log_error(const QString &text);

    ConfigFile *selected();
    void begin(const QString &step);
    void end();
    void update_ui_state();

    QWidget *const controls_;
    QComboBox *const combo_config_;
    QPushButton *const button_refresh_, *const button_new_, *const button_delete_;
    QLabel *const label_progress_;
    QProgressBar *const progress_;
    QPlainTextEdit *const edit_errors_;
    QStackedWidget *const stack_;
    QPushButton *const button_discard_, *const button_apply_;
    std::vector<ConfigFile> configs_; // in the order of combo_config_; each has a page in stack_
    bool action_in_progress_ = false;
};

// Returns the path for a file of this name, which depends on its suffix, or nullopt if openHAB doesn't know the suffix.
std::optional<QString> get_openhab_path(const QString &name, bool is_openhab2);

} // namespace oxa
