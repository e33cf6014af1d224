#include "bindings/quorb_master.h"

#include <algorithm>

#include <QHBoxLayout>
#include <QPushButton>
#include <QScrollArea>
#include <QTabWidget>
#include <QVBoxLayout>

#include "core/inventory.h"
#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/plugins/master/chibi.h"
#include "plugin_system/plugins/master/ethernet.h"
#include "plugin_system/plugins/master/extension_type.h"
#include "plugin_system/plugins/master/rs485.h"
#include "plugin_system/plugins/master/wifi.h"
#include "plugin_system/plugins/master/wifi2.h"
#include "plugin_system/tab_window.h"
#include "widgets/controls.h"
#include "widgets/utilities.h"

namespace master {

// A type of extension. Extensions connect a stack by network, radio or RS485 instead of USB.
struct ExtensionKind {
    int type;
    const char *name;
    Version firmware; // first one of the Master that supports the extension
    bool (QuorbMaster::*is_present)() const;
};

namespace {

// In the order of their pages.
const ExtensionKind EXTENSION_KINDS[] = {
    {QuorbMaster::EXTENSION_TYPE_CHIBI, "Chibi Extension", {}, &QuorbMaster::is_chibi_present},
    {QuorbMaster::EXTENSION_TYPE_RS485, "RS485 Extension", {}, &QuorbMaster::is_rs485_present},
    {QuorbMaster::EXTENSION_TYPE_WIFI, "WIFI Extension", {}, &QuorbMaster::is_wifi_present},
    {QuorbMaster::EXTENSION_TYPE_ETHERNET, "Ethernet Extension", {2, 1, 0}, &QuorbMaster::is_ethernet_present},
    {QuorbMaster::EXTENSION_TYPE_WIFI2, "WIFI Extension 2.0", {2, 4, 0}, &QuorbMaster::is_wifi2_present},
};

void set_page(QScrollArea *area, QWidget *page) {
    area->setWidget(page);
    page->setAutoFillBackground(false); // the tab widget has its own background
    page->show();
}

} // namespace

class Master final : public DeviceTab<QuorbMaster> {
public:
    Master(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

    void show_extension(int index) override { extension_pages_->setCurrentIndex(index); }

private:
    void start() override;
    void show_updates() override;

    void add_widgets();
    void discover_extensions();
    template <class G, class R> void ask_on_arrival(G getter, R on_answer, std::chrono::milliseconds delay = {});
    void add_extension(const ExtensionKind &kind);
    void read_wifi2_version(const std::shared_ptr<ExtensionInfo> &extension);
    void show_extension_page(const ExtensionKind &kind);
    void show_late_page(const ExtensionKind &kind);
    QWidget *make_page(int extension_type);
    QScrollArea *add_page(QWidget *page, const ExtensionKind &kind);
    void show_wifi2_page(const Version &firmware);
    void open_wifi2_update();

    std::vector<const ExtensionKind *> present_extensions_;
    bool started_before_ = false;
    QLabel *extensions_, *no_extension_;
    QTabWidget *extension_pages_;
    QScrollArea *wifi2_area_ = nullptr; // always the last page
    Wifi2 *wifi2_ = nullptr;            // null until its firmware version is known
    IconButton *wifi2_update_;          // on the page's tab
};

Master::Master(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : DeviceTab(ipcon, std::move(info), {QuorbMaster::DEVICE_DISPLAY_NAME, QuorbMaster::DEVICE_URL_PART, true}) {
    add_widgets();
    if (firmware_version() >= Version{2, 3, 2})
        add_status_led(*this, device);
    add_reset(*this, device);
    discover_extensions();
}

void Master::add_widgets() {
    auto *values = new QFormLayout;
    auto *voltage = add_row(values, "Stack Voltage:", new QLabel("0 V"));
    auto *current = add_row(values, "Stack Current:", new QLabel("0 mA"));
    extensions_ = named(new QLabel("None Present"), "Extensions:");
    auto *configure = make_dialog_button("Configure", [this] { return new ExtensionType(*this, device); });
    auto *extensions_row = new QHBoxLayout;
    extensions_row->addWidget(extensions_);
    extensions_row->addWidget(configure);
    extensions_row->addStretch();
    values->addRow("Extensions:", extensions_row);

    read_every(
        1000, [device = device] { return device.get_stack_voltage(); },
        [voltage](int millivolts) {
            const double volts = fixed(millivolts / 1000.0, 1).toDouble();
            voltage->setText(QString::number(volts) + " V");
        });
    read_every(
        1000, [device = device] { return device.get_stack_current(); },
        [current](int milliamperes) { current->setText(format_current(milliamperes / 1000.0)); });

    no_extension_ = new QLabel("Could not find any Master Extensions on Master Quorb stack.");
    no_extension_->setAlignment(Qt::AlignCenter);
    extension_pages_ = new QTabWidget;
    extension_pages_->setTabPosition(QTabWidget::West);
    extension_pages_->hide();
    wifi2_update_ = new IconButton(load_pixmap("update-icon-normal.png"), load_pixmap("update-icon-hover.png"), this);
    wifi2_update_->setToolTip("Update available");
    wifi2_update_->setAccessibleName("Update available");
    wifi2_update_->hide();
    connect(wifi2_update_, &IconButton::clicked, this, &Master::open_wifi2_update);

    auto *layout = new QVBoxLayout(this);
    layout->addLayout(values);
    layout->addWidget(no_extension_, 1);
    layout->addWidget(extension_pages_, 1);
}

// Reads a value once, when the board is connected. Retries after a failure, since otherwise an extension, or its page,
// would be missing until the board is connected again.
template <class G, class R> void Master::ask_on_arrival(G getter, R on_answer, std::chrono::milliseconds delay) {
    async_call(this, getter, on_answer, [this](const Failure &failure) { handle_failure(failure); },
               {.delay = delay, .retry = true, .queue = device_info()->uid, .can_wait = true});
}

void Master::discover_extensions() {
    for (const ExtensionKind &kind : EXTENSION_KINDS) {
        if (firmware_version() < kind.firmware)
            continue;
        ask_on_arrival([device = device, &kind] { return (device.*kind.is_present)(); },
                       [this, &kind](bool present) {
                           if (!present)
                               return;
                           add_extension(kind);
                           if (started_before_)
                               show_late_page(kind);
                       });
    }
    if (firmware_version() >= Version{2, 4, 0}) {
        ask_on_arrival([device = device] { return device.get_connection_type(); },
                       [this](int type) {
                           dynamic_cast<QuorbMasterInfo &>(*device_info()).connection_type = type;
                           inventory().sync();
                       });
    }
    // Runs after the reads above.
    read_for(
        this, [] {},
        [] {
            if (MainWindowServices *window = get_main_window())
                window->update_tree_view();
        });
}

void Master::add_extension(const ExtensionKind &kind) {
    present_extensions_.push_back(&kind);
    auto &places = device_info()->extensions;
    const auto slot = std::ranges::find(places, nullptr);
    if (slot == places.end())
        return;

    const auto extension = std::make_shared<ExtensionInfo>();
    extension->name = kind.name;
    extension->extension_type = kind.type;
    extension->position = "ext" + QString::number(slot - places.begin());
    extension->master_info = device_info();
    *slot = extension;
    if (kind.type == QuorbMaster::EXTENSION_TYPE_WIFI2) {
        auto *waiting = new QLabel("Waiting for WIFI Extension 2.0 firmware version...");
        waiting->setAlignment(Qt::AlignCenter);
        wifi2_area_ = add_page(waiting, kind);
        read_wifi2_version(extension);
    }
    inventory().sync();
}

// This is the only extension with its own firmware.
void Master::read_wifi2_version(const std::shared_ptr<ExtensionInfo> &extension) {
    extension->url_part = "wifi_v2";
    inventory().update_firmware_version_latest(*extension);
    ask_on_arrival([device = device] { return device.get_wifi2_firmware_version(); },
                   [this, extension](const std::array<uint8_t, 3> &version) {
                       extension->firmware_version_installed = Version{version[0], version[1], version[2]};
                       show_wifi2_page(extension->firmware_version_installed);
                       inventory().sync();
                   },
                   std::chrono::seconds(2)); // the extension may still be starting
}

void Master::start() {
    if (std::exchange(started_before_, true))
        return;
    for (const ExtensionKind *kind : present_extensions_)
        show_extension_page(*kind);
}

void Master::show_extension_page(const ExtensionKind &kind) {
    if (kind.type != QuorbMaster::EXTENSION_TYPE_WIFI2)
        add_page(make_page(kind.type), kind);
    extension_pages_->setCurrentIndex(0);
    extensions_->setText(QString::number(extension_pages_->count()) + " Present");
    no_extension_->hide();
    extension_pages_->show();
}

// For an extension found after the tab's first start. Restarts the tab, since the parts of a page wait for its start.
void Master::show_late_page(const ExtensionKind &kind) {
    const bool runs = plugin_state() == PLUGIN_STATE_RUNNING;
    if (runs)
        run_stop();
    show_extension_page(kind);
    if (runs)
        run_start();
}

QWidget *Master::make_page(int extension_type) {
    switch (extension_type) {
    case QuorbMaster::EXTENSION_TYPE_CHIBI:
        return new Chibi(*this, device);
    case QuorbMaster::EXTENSION_TYPE_RS485:
        return new RS485(*this, device);
    case QuorbMaster::EXTENSION_TYPE_WIFI:
        return new Wifi(*this, device);
    default:
        return new Ethernet(*this, device);
    }
}

QScrollArea *Master::add_page(QWidget *page, const ExtensionKind &kind) {
    auto *area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->viewport()->setAutoFillBackground(false);
    set_page(area, page);
    const int last = wifi2_area_ ? extension_pages_->indexOf(wifi2_area_) : extension_pages_->count();
    extension_pages_->insertTab(last, area, QString(kind.name).remove(" Extension"));
    return area;
}

void Master::show_wifi2_page(const Version &firmware) {
    wifi2_ = new Wifi2(*this, device, firmware);
    connect(wifi2_->update_button(), &QPushButton::clicked, this, &Master::open_wifi2_update);
    set_page(wifi2_area_, wifi2_);
    if (plugin_state() == PLUGIN_STATE_RUNNING)
        wifi2_->read();
}

void Master::show_updates() {
    DeviceTab::show_updates();
    const auto extension = device_info()->get_extension_info(QuorbMaster::EXTENSION_TYPE_WIFI2);
    const bool has_update = extension && extension->has_update();
    if (wifi2_) {
        extension_pages_->tabBar()->setTabButton(extension_pages_->indexOf(wifi2_area_), QTabBar::LeftSide,
                                                 has_update ? wifi2_update_ : nullptr);
        wifi2_update_->setVisible(has_update); // setTabButton() hides a button that was already on the tab
        wifi2_->update_button()->setVisible(has_update);
    }
    if (has_update)
        device_info()->tab_window->show_update_tab_button("WIFI Extension 2.0 Update available",
                                                          [this] { open_wifi2_update(); });
}

void Master::open_wifi2_update() {
    if (MainWindowServices *window = get_main_window())
        window->show_extension_update(device_info()->uid);
}

static const RegisterTab<Master> registered{"master"};

} // namespace master
