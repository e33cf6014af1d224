#pragma once

#include <chrono>
#include <map>
#include <stop_token>

#include <QStandardItemModel>

#include "oxa/oxa_tab.h"

class QComboBox;
class QGridLayout;
class QLabel;
class QProgressBar;
class QPushButton;
class QSpinBox;
class QTreeView;

namespace oxa {

// Shows the board's current load: processors, memory, disk, network and processes.
class OXATabOverview final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabOverview(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override;

private:
    struct Usage { // a bar; the label shows its text on platforms whose bars can't
        QProgressBar *bar;
        QLabel *label;
        void show(double percent, const QString &text) const;
    };

    Usage add_usage(QGridLayout *grid, const QString &title, const QString &name);
    QTreeView *add_table(QStandardItemModel *model, const QString &name, const QStringList &header, int sort_column);
    void tick();
    void collect(const QStringList &arguments = {});
    void show_overview(const nlohmann::json &overview);
    void show_interfaces(const nlohmann::json &interfaces);
    void show_processes(const nlohmann::json &processes);

    QPushButton *const button_refresh_;
    QLabel *const label_error_;
    QLabel *const uptime_;
    Usage cpu_, memory_, storage_;
    QStandardItemModel interfaces_, processes_;
    QSpinBox *const process_count_;
    QComboBox *const based_on_;

    QTimer timer_;
    int ticks_ = 0;
    std::stop_source collecting_; // stopped when the page is hidden
    struct Traffic {
        double sent, received; // in bytes since the board was started
    };
    std::map<QString, Traffic> traffic_;
    std::chrono::steady_clock::time_point traffic_time_;
};

} // namespace oxa
