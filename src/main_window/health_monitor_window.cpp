#include "main_window/health_monitor_window.h"

#include <utility>

#include <QHBoxLayout>
#include <QHeaderView>
#include <QRegularExpression>
#include <QVBoxLayout>

#include "core/async_call.h"
#include "core/inventory.h"
#include "main_window/save_with_stamp.h"
#include "plugin_system/plugin_base.h"

namespace {

using namespace std::chrono_literals;

constexpr auto SETTLE_DURATION = 5s; // how long a changed value stays marked

const QStringList HEADER{"Name", "UID", "Position", "FW Version", "Metric Errors"};
constexpr int POSITION_COLUMN = 2, METRIC_ERRORS_COLUMN = 4;

void set_bold(QStandardItem *cell, bool bold) {
    QFont font = cell->font();
    font.setBold(bold);
    cell->setFont(font);
}

QString csv_record(QStringList fields) {
    for (QString &field : fields) {
        if (field.contains(QRegularExpression("[,\"\r\n]")))
            field = '"' + field.replace('"', "\"\"") + '"';
    }
    return fields.join(',') + "\r\n";
}

void append_csv_records(const QStandardItem &parent, int columns, const QString &indentation, QString &records) {
    for (int row = 0; row < parent.rowCount(); ++row) {
        QStringList fields;
        for (int column = 0; column < columns; ++column) {
            const QStandardItem *cell = parent.child(row, column);
            fields += cell ? cell->text() + (cell->font().bold() ? " <!>" : "") : "";
        }
        fields.first().prepend(indentation);
        records += csv_record(fields);
        append_csv_records(*parent.child(row), columns, indentation + "  ", records);
    }
}

} // namespace

HealthMonitorWindow::HealthMonitorWindow(QWidget *parent, std::function<Clock::time_point()> now)
    : ToolWindow(parent), now_(std::move(now)) {
    setWindowTitle("Health Monitor");
    resize(1150, 500);

    model_.setHorizontalHeaderLabels(HEADER); // the sort indicator needs its column
    proxy_.setSourceModel(&model_);
    tree_->setObjectName("tree_health");
    tree_->setAccessibleName("Device Health");
    tree_->setModel(&proxy_);
    tree_->setSortingEnabled(true);
    tree_->sortByColumn(POSITION_COLUMN, Qt::AscendingOrder);
    tree_->setEditTriggers(QTreeView::NoEditTriggers);
    tree_->header()->setStretchLastSection(false);

    auto *buttons = new QHBoxLayout;
    const QString save = "Save Report To CSV File";
    buttons->addWidget(make_button(save, [this, save] {
        save_with_stamp(this, save, "quorbv_health_report_%1.csv", make_csv_report(),
                        "Could not save report to CSV file:");
    }));
    buttons->addStretch();
    buttons->addWidget(make_button("Close", [this] { close(); }));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(tree_);
    layout->addLayout(buttons);

    connect(&poll_timer_, &QTimer::timeout, this, &HealthMonitorWindow::poll);
    poll_timer_.start(1s);
    follow_inventory();
    refresh();
}

void HealthMonitorWindow::refresh() {
    model_.removeRows(0, model_.rowCount());
    rows_.clear();
    has_metrics_ = false;
    inventory().walk_devices(model_.invisibleRootItem(),
                             [this](const auto &info, QStandardItem *parent) { return append_device(parent, *info); });
    const QStringList header = has_metrics_ ? HEADER + HEALTH_METRICS : HEADER;
    model_.setColumnCount(header.size());
    model_.setHorizontalHeaderLabels(header);
    tree_->expandAll();
    resize_columns();
    has_new_rows_ = true;
    poll();
}

void HealthMonitorWindow::showEvent(QShowEvent *event) {
    ToolWindow::showEvent(event);
    poll();
}

QStandardItem *HealthMonitorWindow::append_device(QStandardItem *parent, const DeviceInfo &info) {
    Row row;
    for (const QString &text : {info.name.get(), info.uid.get(), position_text(info.position),
                                get_version_string(info.firmware_version_installed, "?")})
        row.append(new QStandardItem(text));
    set_bold(row.last(), info.has_update());

    const bool has_metrics = info.plugin && info.plugin->health_reader();
    has_metrics_ |= has_metrics;
    row.append(new QStandardItem("0"));
    for (int i = 0; has_metrics && i < HEALTH_METRICS.size(); ++i)
        row.append(new QStandardItem("-"));
    parent->appendRow(row);
    rows_[info.uid] = row;
    show_health(info.uid);
    return row.first();
}

void HealthMonitorWindow::resize_columns() {
    for (int column = 0; column < model_.columnCount(); ++column)
        tree_->resizeColumnToContents(column);
}

void HealthMonitorWindow::poll() {
    if (!isVisible() || !round_.expired())
        return;
    const auto waiting = std::make_shared<QStringList>();
    inventory().walk_devices(0, [&](const auto &info, int) {
        waiting->append(info->uid);
        return 0;
    });
    round_ = waiting;
    read_next(waiting);
}

// Queues one read at a time, so that no device tab has to wait for a whole round.
void HealthMonitorWindow::read_next(const std::shared_ptr<QStringList> &waiting) {
    while (!waiting->isEmpty()) {
        const QString uid = waiting->takeFirst();
        const auto info = inventory().get_device_info(uid);
        const HealthReader read = info && info->plugin ? info->plugin->health_reader() : nullptr;
        if (!read)
            continue;
        async_call(
            this, read,
            [this, uid, waiting](const QStringList &metrics) {
                take(uid, metrics);
                read_next(waiting);
            },
            [this, uid, waiting] {
                ++health_[uid].metric_errors;
                take(uid, {});
                read_next(waiting);
            });
        return;
    }
    if (std::exchange(has_new_rows_, false))
        resize_columns();
    poll_timer_.start(); // the next round begins a second after this one has ended
}

void HealthMonitorWindow::take(const QString &uid, const QStringList &metrics) {
    Health &health = health_[uid];
    int column = METRIC_ERRORS_COLUMN;
    for (const QString &text : QStringList(QString::number(health.metric_errors)) + metrics) {
        Value &value = health.values[column++];
        if (value.text != text)
            value = {text, now_()};
    }
    show_health(uid);
}

void HealthMonitorWindow::show_health(const QString &uid) {
    const Row row = rows_.value(uid); // empty if the device has been removed meanwhile
    for (const auto &[column, value] : health_[uid].values) {
        if (column >= row.size())
            break;
        row[column]->setText(value.text);
        set_bold(row[column], now_() - value.changed < SETTLE_DURATION);
    }
}

QByteArray HealthMonitorWindow::make_csv_report() const {
    QStringList header;
    for (int column = 0; column < model_.columnCount(); ++column)
        header += model_.horizontalHeaderItem(column)->text();
    QString records = csv_record(header);
    append_csv_records(*model_.invisibleRootItem(), model_.columnCount(), "", records);
    return records.toLocal8Bit();
}
