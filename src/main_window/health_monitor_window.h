#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>

#include <QHash>
#include <QStandardItemModel>
#include <QTimer>
#include <QTreeView>

#include "core/device_info.h"
#include "widgets/devices_proxy_model.h"
#include "widgets/tool_window.h"

// Shows the link errors of each device, and how often reading them has failed. Values that have just changed are bold.
class HealthMonitorWindow final : public ToolWindow {
public:
    using Clock = std::chrono::steady_clock;

    explicit HealthMonitorWindow(QWidget *parent, std::function<Clock::time_point()> now = Clock::now);

    void refresh() override;

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct Value {
        QString text;
        Clock::time_point changed;
    };
    // Also kept for devices that are disconnected, since they may come back.
    struct Health {
        int metric_errors = 0;
        std::map<int, Value> values; // by column
    };
    using Row = QList<QStandardItem *>;

    QStandardItem *append_device(QStandardItem *parent, const DeviceInfo &info);
    void resize_columns();

    void poll();
    void read_next(const std::shared_ptr<QStringList> &waiting);
    void take(const QString &uid, const QStringList &metrics);
    void show_health(const QString &uid);

    QByteArray make_csv_report() const;

    const std::function<Clock::time_point()> now_;
    QHash<QString, Health> health_; // by UID
    QHash<QString, Row> rows_;      // by UID

    QStandardItemModel model_;
    DevicesProxyModel proxy_;
    QTreeView *const tree_ = new QTreeView;
    bool has_metrics_ = false;  // at least one device counts link errors
    bool has_new_rows_ = false; // whose values haven't been read yet
    QTimer poll_timer_;
    std::weak_ptr<QStringList> round_; // UIDs of the devices still to be read; owned by the pending call
};
