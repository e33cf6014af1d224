#include "oxa/status/overview.h"

#include <algorithm>

#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QSortFilterProxyModel>
#include <QSpinBox>
#include <QTreeView>

#include "core/job.h"
#include "core/numbers.h"
#include "core/settings.h"

namespace oxa {

namespace {

constexpr int TICK_MS = 500, TICKS = 6; // between two updates
constexpr int CPU_COLUMN = 3, MEMORY_COLUMN = 4;
constexpr int NUMBER_ROLE = Qt::UserRole; // number that the item is sorted by
const QString COLLECTING = "Collecting data...";

class ProcessesProxyModel final : public QSortFilterProxyModel {
public:
    using QSortFilterProxyModel::QSortFilterProxyModel;

private:
    bool lessThan(const QModelIndex &left, const QModelIndex &right) const override {
        const QVariant left_number = left.data(NUMBER_ROLE), right_number = right.data(NUMBER_ROLE);
        if (left_number.isValid() && right_number.isValid())
            return left_number.toDouble() < right_number.toDouble();
        return QSortFilterProxyModel::lessThan(left, right);
    }
};

QStandardItem *make_number_item(double number, const QString &unit) {
    auto *item = new QStandardItem(fixed(number, 1) + unit);
    item->setData(number, NUMBER_ROLE);
    return item;
}

QString uptime_text(qint64 seconds) {
    const auto part = [](qint64 number, const QString &unit) {
        return QString("%1 %2%3").arg(number).arg(unit, number == 1 ? "" : "s");
    };
    QStringList parts;
    if (const qint64 days = seconds / 86400)
        parts += part(days, "day");
    if (const qint64 hours = seconds / 3600 % 24)
        parts += part(hours, "hour");
    parts += part(seconds / 60 % 60, "minute");
    return parts.join(' ');
}

} // namespace

OXATabOverview::OXATabOverview(const BoardContext &board)
    : OXATab(board),
      button_refresh_(new QPushButton(COLLECTING)),
      label_error_(new QLabel),
      uptime_(new QLabel(COLLECTING)),
      process_count_(new QSpinBox),
      based_on_(new QComboBox) {
    button_refresh_->setObjectName("button_refresh");
    button_refresh_->setMinimumWidth(150);
    button_refresh_->setEnabled(false);
    label_error_->setObjectName("label_error");
    label_error_->setWordWrap(true);
    label_error_->hide();

    auto *status = new QGroupBox("Status");
    auto *grid = new QGridLayout(status);
    uptime_->setObjectName("label_uptime_value");
    uptime_->setAlignment(Qt::AlignCenter);
    grid->addWidget(new QLabel("Uptime:"), 0, 0);
    grid->addWidget(uptime_, 0, 1);
    cpu_ = add_usage(grid, "CPU:", "cpu");
    memory_ = add_usage(grid, "Memory:", "memory");
    storage_ = add_usage(grid, "Storage:", "storage");

    auto *network = new QGroupBox("Network Interfaces");
    (new QVBoxLayout(network))->addWidget(add_table(&interfaces_, "tview_nic", {"Interface", "Download", "Upload"}, 1));

    auto *process = new QGroupBox("Processes");
    process_count_->setObjectName("sbox_number_of_process");
    process_count_->setRange(1, 9999);
    process_count_->setValue(5);
    based_on_->setObjectName("cbox_based_on");
    based_on_->addItems({"CPU", "Memory"});
    auto *choice = new QHBoxLayout;
    choice->addWidget(new QLabel("Top"));
    choice->addWidget(process_count_);
    choice->addWidget(new QLabel("processes based on"));
    choice->addWidget(based_on_);
    choice->addWidget(new QLabel("usage"));
    choice->addStretch();
    QTreeView *table = add_table(&processes_, "tview_process", {"Name", "PID", "User", "CPU", "Memory"}, CPU_COLUMN);
    auto *process_layout = new QVBoxLayout(process);
    process_layout->addLayout(choice);
    process_layout->addWidget(table);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(button_refresh_, 0, Qt::AlignHCenter);
    layout->addWidget(label_error_);
    layout->addWidget(status);
    layout->addWidget(network, 1);
    layout->addWidget(process, 2);

    timer_.setInterval(TICK_MS);
    connect(&timer_, &QTimer::timeout, this, &OXATabOverview::tick);
    connect(button_refresh_, &QPushButton::clicked, this, [this] {
        ticks_ = TICKS;
        tick();
    });
    connect(based_on_, qOverload<int>(&QComboBox::currentIndexChanged), table,
            [table](int index) { table->sortByColumn(index == 0 ? CPU_COLUMN : MEMORY_COLUMN, Qt::DescendingOrder); });
}

OXATabOverview::Usage OXATabOverview::add_usage(QGridLayout *grid, const QString &title, const QString &name) {
    const Usage usage{new QProgressBar, new QLabel};
    usage.bar->setObjectName("pbar_" + name);
    usage.bar->setRange(0, 100);
    usage.bar->setAlignment(Qt::AlignCenter);
    usage.bar->setFormat(COLLECTING);
    usage.label->setObjectName("label_pbar_" + name);
    usage.label->hide();
    const int row = grid->rowCount();
    grid->addWidget(new QLabel(title), row, 0);
    grid->addWidget(usage.bar, row, 1);
    grid->addWidget(usage.label, row, 2);
    return usage;
}

void OXATabOverview::Usage::show(double percent, const QString &text) const {
    bar->setValue(int(percent));
#ifdef Q_OS_MACOS
    if (!get_use_fusion_gui_style()) {
        label->setText(text);
        label->show();
        return;
    }
#endif
    bar->setFormat(text);
}

QTreeView *OXATabOverview::add_table(QStandardItemModel *model, const QString &name, const QStringList &header,
                                     int sort_column) {
    auto *proxy = new ProcessesProxyModel(this);
    proxy->setSourceModel(model);
    model->setHorizontalHeaderLabels(header);
    model->appendRow(new QStandardItem(COLLECTING));
    auto *table = new QTreeView;
    table->setObjectName(name);
    table->setModel(proxy);
    table->setMinimumHeight(60); // in a small window the tables scroll, not the whole tab
    table->setRootIsDecorated(false);
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table->setSelectionMode(QAbstractItemView::NoSelection);
    table->setSortingEnabled(true);
    table->sortByColumn(sort_column, Qt::DescendingOrder);
    for (int column = 0; column < header.size(); ++column)
        table->setColumnWidth(column, header.size() == 3 || column == 0 ? 210 : 105);
    return table;
}

void OXATabOverview::tab_on_focus() {
    traffic_.clear(); // rates are shown from the second update on
    interfaces_.removeRows(0, interfaces_.rowCount());
    interfaces_.appendRow(new QStandardItem(COLLECTING));
    collect({"0.1"}); // measures the CPU load for only 0.1 s, so that the first values appear quickly
}

void OXATabOverview::tab_off_focus() {
    collecting_.request_stop();
    timer_.stop();
}

void OXATabOverview::tick() {
    if (++ticks_ >= TICKS)
        return collect();
    button_refresh_->setEnabled(true);
    button_refresh_->setText("Refresh in " + fixed((TICKS - ticks_) / 2.0, 1) + "...");
}

void OXATabOverview::collect(const QStringList &arguments) {
    timer_.stop();
    button_refresh_->setEnabled(false);
    button_refresh_->setText(COLLECTING);
    const auto next = [this] {
        ticks_ = 0;
        timer_.start();
    };
    collecting_ = run_job(
        this, [scripts = board.scripts, arguments] { return scripts.run_packed("overview", arguments); },
        [this, next](const nlohmann::json &overview) {
            next();
            label_error_->hide();
            try {
                show_overview(overview);
            } catch (const nlohmann::json::exception &) { // unreadable output; the next may be fine
            }
        },
        [this, next](const Failure &failure) {
            next();
            label_error_->setText("<b>Error:</b> " + failure.text().toHtmlEscaped());
            // Hides failures to parse the output, since the next one may be readable.
            label_error_->setVisible(failure.is_error() || failure_as<BoardError>(failure) ||
                                     failure_as<ScriptError>(failure));
        });
}

void OXATabOverview::show_overview(const nlohmann::json &overview) {
    const auto show_share = [&](const Usage &usage, const char *name, double unit, const QString &unit_name) {
        const double used = overview.at(std::string(name) + "_used"), total = overview.at(std::string(name) + "_total");
        const double percent = total > 0 ? used / total * 100 : 0;
        usage.show(percent, QString("%1% [%2 of %3 %4]")
                                .arg(fixed(percent, 1), fixed(used / unit, 2), fixed(total / unit, 2), unit_name));
    };
    uptime_->setText(uptime_text(QString::fromStdString(overview.at("uptime")).toLongLong()));
    const auto &cpu_used = overview.at("cpu_used");
    cpu_.show(cpu_used, QString::fromStdString(cpu_used.dump()) + '%');
    show_share(memory_, "mem", 1 << 20, "MiB");
    show_share(storage_, "disk", 1 << 30, "GiB");
    show_interfaces(overview.at("ifaces"));
    show_processes(overview.at("processes"));
}

void OXATabOverview::show_interfaces(const nlohmann::json &interfaces) {
    const auto now = std::chrono::steady_clock::now();
    const double seconds = std::chrono::duration<double>(now - traffic_time_).count();
    traffic_time_ = now;
    std::map<QString, Traffic> traffic;
    interfaces_.removeRows(0, interfaces_.rowCount());
    for (const auto &[key, counters] : interfaces.items()) {
        const QString name = QString::fromStdString(key);
        const Traffic total = traffic[name] = {counters.at(0), counters.at(1)};
        const auto before = traffic_.find(name);
        const auto make_rate_item = [&](double bytes_before, double bytes) {
            return make_number_item((bytes - bytes_before) / seconds / 1024, " KiB/s");
        };
        if (before == traffic_.end())
            interfaces_.appendRow(
                {new QStandardItem(name), new QStandardItem(COLLECTING), new QStandardItem(COLLECTING)});
        else
            interfaces_.appendRow({new QStandardItem(name), make_rate_item(before->second.received, total.received),
                                   make_rate_item(before->second.sent, total.sent)});
    }
    traffic_ = traffic;
}

void OXATabOverview::show_processes(const nlohmann::json &processes) {
    const char *usage = based_on_->currentIndex() == 0 ? "cpu" : "mem";
    std::vector<nlohmann::json> busiest(processes.begin(), processes.end());
    std::ranges::stable_sort(busiest, std::greater<int>(),
                             [usage](const auto &process) { return process.at(usage).template get<int>(); });
    busiest.resize(std::min(busiest.size(), size_t(process_count_->value())));

    processes_.removeRows(0, processes_.rowCount());
    for (const auto &process : busiest) {
        const QString name = QString::fromStdString(process.at("name")),
                      command = QString::fromStdString(process.at("cmd"));
        auto *item = new QStandardItem(name);
        item->setToolTip(Qt::convertFromPlainText(command.isEmpty() ? name : command, Qt::WhiteSpaceNormal));
        processes_.appendRow({item, new QStandardItem(QString::number(process.at("pid").get<int>())),
                              new QStandardItem(QString::fromStdString(process.at("user"))),
                              make_number_item(process.at("cpu").get<int>() / 10.0, "%"),
                              make_number_item(process.at("mem").get<int>() / 10.0, "%")});
    }
}

} // namespace oxa
