#include "oxa/settings/services.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "plugin_system/messages.h"

namespace oxa {

namespace {

const QString TITLE = "Settings | Services", SAVE = "Save and Reboot";

struct Service {
    const char *key, *check_box, *label;
    int minor_version; // of the first image 1.x that supports it
    bool ServiceState::*state;
    const char *short_label = nullptr; // replaces label next to the required version, if not null
};

const Service SERVICES[] = {
    {"gpu", "chkbox_gpu", "GPU", 4, &ServiceState::gpu},
    {"desktopenv", "chkbox_desktopenv", "Desktop Environment", 4, &ServiceState::desktopenv},
    {"webserver", "chkbox_webserver", "Web Server", 4, &ServiceState::webserver},
    {"splashscreen", "chkbox_splashscreen", "Splash Screen", 4, &ServiceState::splashscreen},
    {"ap", "chkbox_ap", "Access Point", 4, &ServiceState::ap},
    {"servermonitoring", "chkbox_server_monitoring", "Server Monitoring (enables Web Server and Nagios)", 6,
     &ServiceState::servermonitoring, "Server Monitoring"},
    {"openhab", "chkbox_openhab", "openHAB", 6, &ServiceState::openhab},
    {"mobileinternet", "chkbox_mobile_internet", "Mobile Internet", 7, &ServiceState::mobileinternet},
};

} // namespace

OXATabSettingsServices::OXATabSettingsServices(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services), button_save_(new QPushButton(SAVE)) {
    button_save_->setObjectName("pbutton_services_save");
    auto *info = new QLabel("Disabling services can make the system boot faster.");
    info->setObjectName("label_info");
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(info);
    for (size_t i = 0; i < switches_.size(); ++i) {
        const Service &service = SERVICES[i];
        auto *check = switches_[i] = new QCheckBox(service.label);
        check->setObjectName(service.check_box);
        if (!image_is_at_least(1, service.minor_version))
            check->setText(QString("%1 (Image Version >= 1.%2 required)")
                               .arg(service.short_label ? service.short_label : service.label)
                               .arg(service.minor_version));
        connect(check, &QCheckBox::clicked, this, [this] { button_save_->setEnabled(true); });
        layout->addWidget(check);
    }
    layout->addWidget(button_save_, 0, Qt::AlignLeft);
    layout->addStretch();
    connect(button_save_, &QPushButton::clicked, this, &OXATabSettingsServices::save);
}

void OXATabSettingsServices::tab_on_focus() {
    for (size_t i = 0; i < switches_.size(); ++i)
        switches_[i]->setChecked(services.*SERVICES[i].state);
    enable_supported();
    button_save_->setEnabled(false);
}

void OXATabSettingsServices::enable_supported() {
    for (size_t i = 0; i < switches_.size(); ++i)
        switches_[i]->setEnabled(image_is_at_least(1, SERVICES[i].minor_version));
    button_save_->setText(SAVE);
    button_save_->setEnabled(true);
}

void OXATabSettingsServices::save() {
    nlohmann::ordered_json wish;
    for (size_t i = 0; i < switches_.size(); ++i) {
        wish[SERVICES[i].key] = switches_[i]->isChecked();
        switches_[i]->setEnabled(false);
    }
    button_save_->setText("Saving...");
    button_save_->setEnabled(false);
    lock_ = std::make_unique<MainWindowLock>(this);
    // Enabling the access point turns the board's Wi-Fi off, which this connection may depend on.
    change_network(
        TITLE,
        [scripts = board.scripts, wish = QString::fromStdString(wish.dump())] {
            scripts.run("settings_services", {"APPLY", wish});
        },
        [this] {
            lock_ = nullptr;
            announce(TITLE, "Saved configuration successfully, will now reboot OXA Quorb.",
                     [this] { reboot_board(TITLE, [this] { enable_supported(); }); });
        },
        [this](const Failure &failure) {
            lock_ = nullptr;
            enable_supported();
            show_failure(board.session, TITLE, "Error saving services status:\n\n" + failure.text());
        });
}

} // namespace oxa
