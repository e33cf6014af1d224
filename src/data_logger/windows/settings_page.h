#pragma once

#include <chrono>
#include <vector>

#include <nlohmann/json.hpp>

#include <QPersistentModelIndex>
#include <QWidget>

#include "core/host_infos.h"

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLineEdit;
class QSpinBox;
class SecretRow;

// "Setup" tab. Edits the host and the output files, that is the configuration except for its devices.
class LoggerSettingsPage : public QWidget {
public:
    // Offers the hosts of the main window, each with its own port and secret.
    explicit LoggerSettingsPage(const std::vector<HostInfo> &host_infos);

    nlohmann::json hosts() const;
    nlohmann::json data() const;
    nlohmann::json debug() const;
    void set_config(const nlohmann::json &config);

    struct Host {
        QString name;
        int port;
        QString secret; // null without authentication
    };
    Host host() const;

    QSize minimumSizeHint() const override; // wide enough to need only vertical scrolling

private:
    // Check box that enables writing to a file, and the name of the file.
    struct FileFields {
        QCheckBox *check;
        QLineEdit *edit_file_name;
    };

    QWidget *make_host_group(const std::vector<HostInfo> &host_infos);
    QWidget *make_data_group();
    QWidget *make_debug_group();
    FileFields add_file_fields(QFormLayout *form, const QString &switch_text, const QString &label,
                               const QString &file_name, const QString &title, const QString &filter,
                               const QString &extension);
    void select_host(int index);
    void show_example();

    QWidget *const content_;
    const std::chrono::system_clock::time_point example_time_ = std::chrono::system_clock::now();

    QComboBox *combo_host_;
    QSpinBox *spin_port_;
    QCheckBox *check_authentication_;
    SecretRow *secret_;
    QPersistentModelIndex last_host_; // gets the edited port and secret when another host is selected

    QComboBox *combo_data_time_format_;
    QLineEdit *edit_strftime_;
    FileFields csv_;

    QComboBox *combo_debug_time_format_;
    FileFields log_;
    QComboBox *combo_log_level_;
};
