#include "data_logger/windows/setup_dialog.h"

#include <QDir>
#include <QPointer>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QVBoxLayout>

#include "core/job.h"
#include "data_logger/config.h"
#include "data_logger/data_logger.h"
#include "data_logger/event_logger.h"
#include "data_logger/windows/device_dialog.h"
#include "data_logger/windows/event_view.h"
#include "data_logger/windows/file_names.h"
#include "data_logger/windows/gui_queue.h"
#include "data_logger/windows/logged_devices.h"
#include "data_logger/windows/sample_table.h"
#include "data_logger/windows/sample_view.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"
#include "widgets/utilities.h"

using nlohmann::json;

namespace {

enum Tab { SETUP, DEVICES, DATA, DEBUG };

class GuiSink : public SampleSink {
public:
    explicit GuiSink(SampleTable *table)
        : queue_(table, [table](std::vector<CSVData> samples) { table->add(std::move(samples)); }) {}

    void write(const CSVData &sample) override { queue_.add(sample); }

private:
    GuiQueue<CSVData> queue_;
};

} // namespace

SetupDialog::SetupDialog(QWidget *parent, const std::vector<HostInfo> &host_infos)
    : ToolWindow(parent),
      settings_(new LoggerSettingsPage(host_infos)),
      devices_(new LoggedDevices),
      samples_(new SampleTable),
      events_(new EventView),
      tab_widget_(new QTabWidget) {
    setWindowTitle("Data Logger");
    resize(840, 600); // wide enough for most samples
    tab_widget_->setObjectName("tab_widget");
    tab_widget_->addTab(settings_, "Setup");
    tab_widget_->addTab(make_devices_tab(), "Devices");
    tab_widget_->addTab(make_data_tab(), "Data");
    tab_widget_->addTab(events_, "Debug");
    connect(events_, &EventView::warned, this, [this] { highlight_events(tab_widget_->currentIndex() != DEBUG); });
    connect(tab_widget_, &QTabWidget::currentChanged, this, [this](int index) {
        if (index == DEBUG)
            highlight_events(false);
    });

    auto *buttons = new QHBoxLayout;
    button_start_ = make_button("Start Logging", [this] { start_or_stop(); });
    ignore_double_clicks(button_start_);
    buttons->addWidget(button_start_);
    buttons->addStretch();
    buttons->addWidget(make_button("Load Config", [this] { load_config(); }));
    buttons->addWidget(make_button("Save Config", [this] { save_config(); }));
    buttons->addWidget(make_button("Close", [this] { hide(); }));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(tab_widget_);
    layout->addLayout(buttons);
    show_running(false);
}

SetupDialog::~SetupDialog() {
    job_.request_stop();
}

QWidget *SetupDialog::make_devices_tab() {
    auto *tab = new QWidget;
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(make_button("Add Device", [this] { show_device_dialog(); }));
    buttons->addWidget(make_button("Remove Device", [this] { devices_->remove_selected_devices(); }));
    buttons->addWidget(make_button("Remove All Devices", [this] { devices_->clear(); }));
    buttons->addStretch();
    auto *layout = new QVBoxLayout(tab);
    layout->addLayout(buttons);
    layout->addWidget(devices_);
    return tab;
}

QWidget *SetupDialog::make_data_tab() {
    auto *tab = new QWidget;
    samples_->setParent(this);
    auto *row = new QHBoxLayout;
    row->addWidget(new QLabel("Shows the latest 1000 data entries"));
    row->addStretch();
    row->addWidget(make_button("Clear", [this] { samples_->clear(); }));
    auto *layout = new QVBoxLayout(tab);
    layout->addLayout(row);
    layout->addWidget(new SampleView(samples_));
    return tab;
}

json SetupDialog::create_config() const {
    return {{"hosts", settings_->hosts()},
            {"data", settings_->data()},
            {"debug", settings_->debug()},
            {"devices", devices_->devices()}};
}

void SetupDialog::set_config(const json &config) {
    settings_->set_config(config);
    EventLogger::debug("Updating devices tab from config");
    devices_->clear();
    for (const json &device : config.at("devices"))
        devices_->add_device(device);
}

// Runs as a job, since starting and stopping wait for devices. A second click meanwhile isn't meant to undo the first.
void SetupDialog::start_or_stop() {
    if (std::exchange(is_changing_, true))
        return;
    setCursor(Qt::BusyCursor);
    for (const Tab tab : {SETUP, DEVICES})
        tab_widget_->widget(tab)->setEnabled(false);
    if (data_logger_)
        job_ = run_job(this, [logger = data_logger_] { logger->stop(); }, [this] { set_logger(nullptr); });
    else
        start_logging();
}

void SetupDialog::start_logging() {
    job_ = run_job(
        this,
        [config = create_config(), sink = GuiSink(samples_)] {
            std::shared_ptr<DataLogger> logger = start_logger(config, std::make_unique<GuiSink>(sink));
            check_job(); // if the job was stopped, throws and thereby ends the run
            return logger;
        },
        [this](const std::shared_ptr<DataLogger> &logger) {
            set_logger(logger); // null on failure; the Debug tab has the reasons
            if (logger)
                tab_widget_->setCurrentIndex(DATA);
        });
}

void SetupDialog::stop_logging() {
    job_.request_stop();
    if (data_logger_ && !is_changing_)
        data_logger_->stop();
    set_logger(nullptr);
}

void SetupDialog::set_logger(std::shared_ptr<DataLogger> logger) {
    data_logger_ = std::move(logger);
    is_changing_ = false;
    unsetCursor();
    for (const Tab tab : {SETUP, DEVICES})
        tab_widget_->widget(tab)->setEnabled(true);
    show_running(data_logger_ != nullptr);
}

void SetupDialog::show_running(bool running) {
    button_start_->setText(running ? "Stop Logging" : "Start Logging");
    button_start_->setIcon(load_pixmap(running ? "data_logger/stop-icon.png" : "data_logger/start-icon.png"));
    tab_widget_->setTabEnabled(SETUP, !running);
    tab_widget_->setTabEnabled(DEVICES, !running);
}

void SetupDialog::show_device_dialog() {
    if (!device_dialog_)
        device_dialog_ = new DeviceDialog(*this);
    bring_to_front(device_dialog_);
    device_dialog_->refresh();
}

void SetupDialog::load_config() {
    const QPointer<SetupDialog> self(this);
    const QString file_name =
        get_open_file_name(this, "Load Config", QDir::homePath(), "JSON Files(*.json);;All Files(*)");
    if (!self || file_name.isEmpty())
        return;
    if (const auto config = load_and_validate_config(file_name.toStdString()))
        set_config(*config);
    else
        show_warning("Load Config", "Could not load config from file! See Debug tab for details.", this);
}

void SetupDialog::save_config() {
    const QPointer<SetupDialog> self(this);
    const QString chosen = get_save_file_name(this, "Save Config", QDir::homePath(), "JSON Files(*.json)");
    if (!self || chosen.isEmpty())
        return;
    const QString file_name = with_extension(chosen, ".json");
    const auto save = [this, file_name] {
        if (!::save_config(create_config(), file_name.toStdString()))
            show_warning("Save Config", "Could not save config to file! See Debug tab for details.", this);
    };
    // The file dialog has asked about replacing a file only for the name without the extension.
    if (file_name != chosen && QFile::exists(file_name))
        ask(this, "Save Config", file_name + " already exists.\nDo you want to replace it?", save,
            QMessageBox::Yes | QMessageBox::No);
    else
        save();
}

void SetupDialog::highlight_events(bool highlight) {
    tab_widget_->setTabIcon(DEBUG, highlight ? QIcon(load_pixmap("warning-icon-16.png")) : QIcon());
    // An invalid colour restores that of the palette.
    tab_widget_->tabBar()->setTabTextColor(DEBUG, highlight ? readable_color(Qt::red, palette()) : QColor());
}
