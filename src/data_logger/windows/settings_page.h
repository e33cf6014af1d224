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

// Which host is logged from, and into which files. It is the configuration but for its devices.
class LoggerSettingsPage : public QWidget {
public:
    // The host entries of the main window are offered, each with its own port and secret.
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

    QSize minimumSizeHint() const override; // only its height may be too small

private:
    // A switch, and the name of a file that is written while it is on.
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
    QPersistentModelIndex last_host_; // each item keeps its port and secret as last edited

    QComboBox *combo_data_time_format_;
    QLineEdit *edit_strftime_;
    FileFields csv_;

    QComboBox *combo_debug_time_format_;
    FileFields log_;
    QComboBox *combo_log_level_;
};
