#include "oxa/settings/settings.h"

#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/settings/access_point.h"
#include "oxa/settings/date_time.h"
#include "oxa/settings/file_system.h"
#include "oxa/settings/mobile_internet.h"
#include "oxa/settings/network.h"
#include "oxa/settings/openhab.h"
#include "oxa/settings/quorbd.h"
#include "oxa/settings/server_monitoring.h"
#include "oxa/settings/services.h"

namespace oxa {

namespace {

template <class Page> SettingsPage *make_page(const BoardContext &board, const ServiceState &services) {
    return new Page(board, services);
}

struct PageKind {
    const char *title, *object_name;
    SettingsPage *(*make)(const BoardContext &board, const ServiceState &services);
};

const PageKind PAGES[] = {
    {"Network", "tab_network", make_page<OXATabSettingsNetwork>},
    {"Access Point", "tab_ap", make_page<OXATabSettingsAP>},
    {"Mobile Internet", "tab_mobile_internet", make_page<OXATabSettingsMobileInternet>},
    {"Server Monitoring", "tab_server_monitoring", make_page<OXATabSettingsServerMonitoring>},
    {"openHAB", "tab_openhab", make_page<OXATabSettingsOpenHAB>},
    {"Quorb Daemon", "tab_quorbd", make_page<OXATabSettingsQuorbd>},
    {"Date/Time", "tab_datetime", make_page<OXATabSettingsDateTime>},
    {"File System", "tab_filesystem", make_page<OXATabSettingsFileSystem>},
    {"Services", "tab_services", make_page<OXATabSettingsServices>},
};

// Throws json::exception if a service is missing.
ServiceState parse_services(const nlohmann::ordered_json &state) {
    return {state.at("gpu"), state.at("desktopenv"),       state.at("webserver"), state.at("splashscreen"),
            state.at("ap"),  state.at("servermonitoring"), state.at("openhab"),   state.at("mobileinternet")};
}

} // namespace

OXATabSettings::OXATabSettings(const BoardContext &board)
    : OXATab(board),
      discovering_(new QLabel("Discovering Services...")),
      pages_(new QTabWidget),
      focus_(new FocusRouter(pages_)) {
    discovering_->setObjectName("label_discovering");
    discovering_->setTextFormat(Qt::PlainText);
    discovering_->setAlignment(Qt::AlignCenter);
    discovering_->setWordWrap(true);
    pages_->setObjectName("tab_widget");
    reduce_tab_padding(pages_);
    pages_->hide();
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(discovering_);
    layout->addWidget(pages_);
}

void OXATabSettings::tab_on_focus() {
    focus_->set_focus(true);
    if (pages_->count() == 0)
        check_services();
}

void OXATabSettings::check_services() {
    if (std::exchange(checking_, true))
        return;
    run_job(
        this, [scripts = board.scripts] { return scripts.run_json("settings_services", {"CHECK"}); },
        [this](const nlohmann::ordered_json &answer) {
            checking_ = false;
            try {
                show_pages(parse_services(answer));
            } catch (const nlohmann::json::exception &) {
                discovering_->setText("Received incomplete current services status.");
            }
        },
        [this](const Failure &failure) {
            checking_ = false;
            discovering_->setText("Error getting current services status:\n\n" + failure.text());
        });
}

void OXATabSettings::show_pages(const ServiceState &answered) {
    ServiceState services = answered;
    if (board.image_version.number < std::pair(1, 4)) // images without a switch for the desktop
        services.desktopenv = board.image_version.flavor == "full";
    for (const PageKind &kind : PAGES) {
        SettingsPage *page = kind.make(board, services);
        page->setObjectName(kind.object_name);
        pages_->addTab(page, kind.title);
    }
    discovering_->hide();
    pages_->show();
}

} // namespace oxa
